import { lazyPage } from '../../app/shell/lazy_page';
import { openPage } from '../../app/shell/open';
import { session } from '../../app/stores/session_store';
import type { AuthorRef } from '../content/author';

const UserPage = lazyPage(async () => (await import('./user_page')).UserPage);

/** Opens the signed-in user's public profile. */
export const openOwnProfile = () =>
  openUserProfile({ id: session.userId ?? '', nickname: session.profile?.nickname ?? '' });

/** Opens the page of a user. */
export function openUserProfile(author: AuthorRef) {
  const title = author.id === session.userId ? '我的主页' : '别人的主页';
  return author.id ? openPage(<UserPage author={author} />, { title }) : undefined;
}
