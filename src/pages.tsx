import { PrivacyPolicyPage, UserAgreementPage } from './account/agreement_pages';
import { LoginPage } from './account/login_page';
import type { RootPages } from './app/shell/main_shell';
import type { LegalPages } from './app/shell/privacy_dialog';
import { ComingSoonPage } from './app/ui/coming_soon_page';

/** The pages that the shell shows in its sections. */
export const rootPages: RootPages = {
  home: <ComingSoonPage title="首页" />,
  community: <ComingSoonPage title="社区" />,
  tools: <ComingSoonPage title="工具" />,
  me: <ComingSoonPage title="我的" />,
  settings: <ComingSoonPage title="设置" />,
};

export const loginPage = <LoginPage />;

export const legalPages: LegalPages = {
  terms: <UserAgreementPage />,
  privacy: <PrivacyPolicyPage />,
};
