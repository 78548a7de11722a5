import type { Reporter, TestCase, TestModule, Vitest } from 'vitest/node';

/** No test takes as long, also on a busy machine. */
const HANG_TIMEOUT_MS = 3 * 60_000;

/** Says which test hangs while it does: one that never pauses is ended by no limit of time. */
export default class HangingTestReporter implements Reporter {
  /** What was last heard of the files that run. */
  private readonly files = new Map<TestModule, { at: number; place: string }>();

  onInit(vitest: Vitest) {
    setInterval(() => this.report((line) => vitest.logger.log(line)), HANG_TIMEOUT_MS / 6).unref();
  }

  onTestModuleStart = (file: TestModule) => this.recordProgress(file, 'its start');
  onTestCaseReady = (test: TestCase) => this.recordProgress(test.module, test.fullName);
  onTestCaseResult = this.onTestCaseReady;

  onTestModuleEnd(file: TestModule) {
    this.files.delete(file);
  }

  private recordProgress(file: TestModule, place: string) {
    this.files.set(file, { at: Date.now(), place });
  }

  private report(say: (line: string) => void) {
    for (const [{ relativeModuleId }, { at, place }] of this.files) {
      const silence = Date.now() - at;
      if (silence > HANG_TIMEOUT_MS)
        say(`Silent for ${Math.floor(silence / 60_000)} minutes: ${relativeModuleId}, at ${place}`);
    }
  }
}
