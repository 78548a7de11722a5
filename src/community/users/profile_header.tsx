import { DialogCard } from '../../app/shell/dialogs';
import { openDialog } from '../../app/shell/open';
import { Avatar } from '../../app/ui/avatar';
import { Card } from '../../app/ui/card';
import styles from './profile_header.module.css';
import type { FollowStats } from './user_state';

interface ProfileHeaderProps {
  name: string;
  avatar?: string;
  bio?: string;
  stats: Partial<FollowStats>;
  /** Actions for the user's own profile. Undefined for other users. */
  own?: { openSettings: () => unknown; addBio: () => unknown };
}

/** The avatar, name, bio and follow counts of a user. */
export function ProfileHeader({ name, avatar, bio, stats, own }: ProfileHeaderProps) {
  const image = <Avatar src={avatar} size={88} />;
  const bioTitle = own ? '我的简介' : `${name} 的简介`;
  return (
    <div className={styles.place}>
      <Card className={styles.profile}>
        {own ? (
          <button
            type="button"
            className={styles.avatar}
            aria-label="打开设置"
            onClick={own.openSettings}
          >
            {image}
          </button>
        ) : (
          image
        )}
        <strong>{name}</strong>
        <button
          type="button"
          className={styles.bio}
          onClick={!bio && own ? own.addBio : () => showBio(bioTitle, bio)}
        >
          {bio || (own ? '点击添加简介' : '未设置简介')}
        </button>
        <dl className={styles.counts}>
          <Count label="关注" value={stats.following} />
          <Count label="粉丝" value={stats.followers} />
        </dl>
      </Card>
    </div>
  );
}

const Count = ({ label, value }: { label: string; value?: number }) => (
  <div>
    <dt>{label}</dt>
    <dd>{value ?? '–'}</dd>
  </div>
);

const showBio = (title: string, bio?: string) =>
  openDialog(
    <DialogCard title={title} closable>
      <p className={styles.bioText}>{bio || '未设置简介'}</p>
    </DialogCard>,
    { label: '简介', transition: 'zoom' },
  );
