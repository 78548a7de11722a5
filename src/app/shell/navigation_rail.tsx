import { observer } from 'mobx-react-lite';
import { session } from '../stores/session_store';
import { Avatar } from '../ui/avatar';
import { Icon } from '../ui/icon';
import { ThemeModeButton } from '../ui/theme_mode_button';
import styles from './navigation_rail.module.css';
import { pages } from './pages';
import { selectSection } from './select_section';
import { TABS, TabIcon } from './tab_icons';

export const NavigationRail = observer(function NavigationRail() {
  const { section } = pages;
  return (
    <nav className={styles.rail} aria-label="主导航">
      <UserHeader />
      <div className={styles.tabs}>
        {TABS.map((tab) => (
          <button
            key={tab.section}
            type="button"
            className={styles.item}
            aria-current={tab.section === section ? 'page' : undefined}
            onClick={() => selectSection(tab.section)}
          >
            <TabIcon tab={tab} variant={tab.section === section ? 'filled' : 'plain'} />
            {tab.label}
          </button>
        ))}
      </div>
      <div className={styles.end}>
        <ThemeModeButton />
        <button
          type="button"
          className={styles.item}
          aria-current={section === 'settings' ? 'page' : undefined}
          onClick={() => pages.selectSection('settings')}
        >
          <Icon name="settings" />
          设置
        </button>
      </div>
    </nav>
  );
});

const UserHeader = observer(function UserHeader() {
  return (
    <button type="button" className={styles.user} onClick={() => pages.selectSection('me')}>
      <Avatar src={session.avatar} size={44} />
      <span className={styles.name}>{session.profile?.nickname || 'Lumivar'}</span>
    </button>
  );
});
