import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { pages } from '../app/shell/pages';
import { Icon, type IconName } from '../app/ui/icon';
import { openAgreement } from '../home/information/open_agreement';
import styles from './login.module.css';
import type { LoginConsent } from './login_consent';

const WIDE_MEDIA_QUERY = '(min-width: 1024px), (min-width: 600px) and (orientation: landscape)';

export const isWideLogin = () => matchMedia(WIDE_MEDIA_QUERY).matches;

export const useIsWideLogin = () => useSyncExternalStore(subscribeToMediaQuery, isWideLogin);

function subscribeToMediaQuery(onChange: () => void) {
  const media = matchMedia(WIDE_MEDIA_QUERY);
  media.addEventListener('change', onChange);
  return () => media.removeEventListener('change', onChange);
}

interface LoginFrameProps {
  /** Only shown in the narrow layout. */
  title: string;
  back?: ReactNode;
  onSubmit: () => void;
  children: ReactNode;
}

/** A login form: alone in a narrow window, beside the welcome panel in a wide one. */
export function LoginFrame({ title, back, onSubmit, children }: LoginFrameProps) {
  const wide = useIsWideLogin();
  return (
    <div className={styles.frame} data-form={wide ? 'wide' : 'narrow'}>
      {wide && <LoginWelcomePanel />}
      <main className={styles.panel}>
        {!wide && (
          <header className={styles.bar}>
            {back}
            <h1>{title}</h1>
          </header>
        )}
        <form
          className={styles.form}
          noValidate
          onSubmit={(event) => {
            event.preventDefault();
            onSubmit();
          }}
        >
          {children}
        </form>
      </main>
    </div>
  );
}

export const LoginGreeting = observer(function LoginGreeting() {
  return (
    <div className={styles.greeting}>
      <strong>你好,</strong>
      <span>欢迎登录Lumivar</span>
      {pages.userId && <small>登录后可以继续刚才的内容</small>}
    </div>
  );
});

const FEATURES: [IconName, string][] = [
  ['calendar', '万年历与节气'],
  ['compass', '命理术数推算'],
  ['chat', '社区交流分享'],
];

function LoginWelcomePanel() {
  const [hasIcon, setHasIcon] = useState(true);
  return (
    <aside className={styles.welcome}>
      <div className={styles.appIcon}>
        {hasIcon ? (
          <img src="/icons/app.svg" alt="" onError={() => setHasIcon(false)} />
        ) : (
          <Icon name="taiji" size={48} />
        )}
      </div>
      <h2>Lumivar</h2>
      <p>探索命理之奥秘</p>
      <ul>
        {FEATURES.map(([icon, text]) => (
          <li key={text}>
            <Icon name={icon} size={18} />
            {text}
          </li>
        ))}
      </ul>
    </aside>
  );
}

/** The consent checkbox, with links to both documents. */
export const AgreementRow = observer(function AgreementRow({ consent }: { consent: LoginConsent }) {
  const row = useRef<HTMLDivElement>(null);
  const { highlightCount } = consent;

  // biome-ignore lint/correctness/useExhaustiveDependencies: shakes again if the user submits again meanwhile
  useEffect(() => {
    for (const animation of row.current!.getAnimations()) animation.currentTime = 0;
  }, [highlightCount]);

  return (
    <div ref={row} className={styles.agreement} data-alert={consent.isHighlighted || undefined}>
      <label>
        <input
          type="checkbox"
          checked={consent.agreed}
          onChange={(event) => consent.setAgreed(event.target.checked)}
          aria-invalid={consent.isHighlighted || undefined}
        />
        已阅读并同意
      </label>
      <button type="button" onClick={() => openAgreement('用户协议')}>
        《用户协议》
      </button>
      和
      <button type="button" onClick={() => openAgreement('隐私政策')}>
        《隐私政策》
      </button>
    </div>
  );
});
