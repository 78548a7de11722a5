import { reaction } from 'mobx';
import { Lifetime } from '../app/lifetime';
import { observe } from '../app/observe';
import { pages } from '../app/shell/pages';
import { session } from '../app/stores/session_store';
import type { AuthorRef } from '../community/content/author';
import { UserState } from '../community/users/user_state';
import { todaysReading } from '../home/today/daily_reading';

/**
 * The signed-in user's own page. Shows the stored profile at once and updates it from the server.
 */
export class MePageState {
  readonly life = new Lifetime();
  /** The public profile of the user. */
  readonly user = new UserState(this.self);

  constructor() {
    observe(this);
  }

  get self(): AuthorRef {
    return { id: session.userId ?? '', nickname: this.name };
  }

  get name(): string {
    return session.profile?.nickname || session.userId || '';
  }

  get bio(): string {
    return session.profile?.bio ?? '';
  }

  start() {
    this.life.onEnd(todaysReading.subscribe());
    this.life.onEnd(() => this.user.life.end());
    this.user.start();
    const isVisible = () => pages.section === 'me';
    this.life.onEnd(
      reaction(isVisible, (isShown) => {
        if (isShown) this.user.revalidate();
      }),
    );
  }
}
