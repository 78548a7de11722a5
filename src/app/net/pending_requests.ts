import { observable, runInAction } from 'mobx';
import { showErrorMessage } from './error_text';

/** Steps that send something. A second tap while one is under way does nothing; a failure is told, by `onError` if need be. */
export class PendingRequests {
  private readonly pending = observable.set<string>();

  isPending = (key: string) => this.pending.has(key);

  /** True when the step has succeeded. */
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
