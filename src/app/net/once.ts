import { observable, runInAction } from 'mobx';
import { showStepError } from './error_text';

/** Steps that send something. A second tap while one is under way does nothing; a failure is told, by `tell` if need be. */
export class Once {
  private readonly running = observable.set<string>();

  isRunning = (key: string) => this.running.has(key);

  /** True when the step has succeeded. */
  async run(
    key: string,
    task: () => Promise<unknown>,
    tell: (error: unknown) => void = showStepError,
  ): Promise<boolean> {
    if (this.running.has(key)) return false;
    runInAction(() => this.running.add(key));
    try {
      await task();
      return true;
    } catch (error) {
      tell(error);
      return false;
    } finally {
      runInAction(() => this.running.delete(key));
    }
  }
}
