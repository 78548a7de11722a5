import { observer } from 'mobx-react-lite';
import { pickOption } from '../../app/shell/dialogs';
import { Page } from '../../app/shell/page';
import { pages } from '../../app/shell/pages';
import { IconButton } from '../../app/ui/button';
import { useScreen } from '../../app/ui/use_screen';
import { openReport } from '../../feedback/report';
import type { AuthorRef } from '../content/author';
import { PostGrid } from '../feed/post_grid';
import { ProfileHeader } from './profile_header';
import styles from './user_page.module.css';
import { UserState } from './user_state';

/** The public page of a user, with their posts. */
export const UserPage = observer(function UserPage({ author }: { author: AuthorRef }) {
  const state = useScreen(() => new UserState(author));
  const openMenu = async () => {
    const chosen = await pickOption(state.nickname, [{ value: 'report', label: '举报该用户' }]);
    if (chosen) await openReport({ kind: 'user', id: author.id });
  };
  const action = state.isOwn ? (
    <IconButton icon="settings" label="设置" onClick={() => pages.selectSection('settings')} />
  ) : (
    <IconButton icon="more" label="更多" onClick={openMenu} />
  );
  return (
    <Page actions={action} slideIn>
      <ProfileHeader
        name={state.nickname}
        avatar={state.avatar}
        bio={state.profile?.bio}
        stats={state.stats}
      />
      <div className={styles.posts}>
        <PostGrid feed={state.posts} />
      </div>
    </Page>
  );
});
