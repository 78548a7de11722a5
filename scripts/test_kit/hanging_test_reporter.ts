import type { Reporter, TestCase, TestModule, Vitest } from 'vitest/node';

/** Longer than any test takes, even on a busy machine. */
const HANG_TIMEOUT_MS = 3 * 60_000;

/** Reports a hanging test while it runs: no timeout ends a test that blocks the event loop. */
export default class HangingTestReporter implements Reporter {
  /** The latest progress of each running test file. */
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

  private report(log: (line: string) => void) {
    for (const [{ relativeModuleId }, { at, place }] of this.files) {
      const idleTime = Date.now() - at;
      if (idleTime > HANG_TIMEOUT_MS) {
        log(
          `No progress for ${Math.floor(idleTime / 60_000)} minutes: ${relativeModuleId}, at ${place}`,
        );
      }
    }
  }
}
