import { observable, runInAction } from 'mobx';
import { showErrorMessage } from './error_text';

/**
 * Runs one request per key at a time. Ignores repeated taps while it is pending, and reports errors
 * through `onError`.
 */
export class PendingRequests {
  private readonly pending = observable.set<string>();

  isPending = (key: string) => this.pending.has(key);

  /** Resolves to true if the task succeeded. */
  async run(
    key: string,
    task: () => Promise<unknown>,
    onError: (error: unknown) => void = showErrorMessage,
  ): Promise<boolean> {
    if (this.pending.has(key)) return false;
    runInAction(() => this.pending.add(key));
    try {
      await task();
      return true;
    } catch (error) {
      onError(error);
      return false;
    } finally {
      runInAction(() => this.pending.delete(key));
    }
  }
}
