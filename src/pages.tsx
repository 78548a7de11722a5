import { PrivacyPolicyPage, UserAgreementPage } from './account/agreement_pages';
import { LoginPage } from './account/login_page';
import type { RootPages } from './app/shell/main_shell';
import type { LegalPages } from './app/shell/privacy_dialog';
import { NotBuiltYetPage } from './app/ui/coming_soon_page';

/** The pages that the shell shows in its sections. */
export const rootPages: RootPages = {
  home: <NotBuiltYetPage title="首页" />,
  community: <NotBuiltYetPage title="社区" />,
  tools: <NotBuiltYetPage title="工具" />,
  me: <NotBuiltYetPage title="我的" />,
  settings: <NotBuiltYetPage title="设置" />,
};

export const loginPage = <LoginPage />;

export const legalPages: LegalPages = {
  terms: <UserAgreementPage />,
  privacy: <PrivacyPolicyPage />,
};
