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

export const loginPage = <ComingSoonPage title="登录" />;

export const legalPages: LegalPages = {
  terms: <ComingSoonPage title="用户协议" />,
  privacy: <ComingSoonPage title="隐私政策" />,
};
