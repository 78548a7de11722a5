import { setTimeout as pause } from 'node:timers/promises';
import { Recent } from './recent';

const MOST_OF_A_CLIENT = 100;
const FREE_TRIES = 20;
const LONGEST_PAUSE = 5000;

/**
 * Stops who guesses a secret. A client may be wrong a few times about one account, and more often in all. An account
 * that many clients guess at is only answered more slowly, so that nobody can lock its owner out.
 */
export class Guesses {
  private readonly wrong;

  constructor(
    private readonly mostPerAccount: number,
    span: number,
    now = Date.now,
  ) {
    this.wrong = new Recent(span, now);
  }

  allows(client: string, account: string): boolean {
    return (
      this.wrong.count(`${client} ${account}`) < this.mostPerAccount && this.wrong.count(client) < MOST_OF_A_CLIENT
    );
  }

  /** How often anybody was wrong about an account. */
  wrongAbout = (account: string) => this.wrong.count(account);

  /** Counts a try before it is checked, so that many sent at once count too. */
  async begin(client: string, account: string) {
    for (const key of [`${client} ${account}`, client, account]) this.wrong.add(key);
    const extra = this.wrong.count(account) - FREE_TRIES;
    if (extra > 0) await pause(Math.min(LONGEST_PAUSE, extra * 100));
  }

  right(client: string, account: string) {
    this.wrong.forget(`${client} ${account}`);
    for (const key of [client, account]) this.wrong.takeBack(key);
  }
}
