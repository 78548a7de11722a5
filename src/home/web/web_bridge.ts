import type { ReactNode } from 'react';
import { type JsonObject, requireObject } from '../../app/json';
import { openPage } from '../../app/shell/open';
import { ToastService } from '../../app/ui/toast';

/**
 * Renders the pages that an embedded web page may open, by route name. The functions throw on
 * invalid parameters.
 */
export type WebRoutes = Record<string, (params: JsonObject) => ReactNode>;

/** Handles messages from an embedded web page: it may open a page, show a toast or close itself. */
export class WebBridge {
  constructor(
    private readonly routes: WebRoutes,
    private readonly closePage: () => void,
  ) {}

  onMessage(text: string) {
    try {
      const { action = '', params = {} } = requireObject(JSON.parse(text));
      this.handleAction(requireString(action), requireObject(params));
    } catch (error) {
      ToastService.error(`消息解析失败: ${(error as Error).message}`);
    }
  }

  private handleAction(action: string, params: JsonObject) {
    switch (action) {
      case 'navigate':
        return this.navigate(
          requireString(params.route ?? ''),
          requireObject(params.arguments ?? {}),
        );
      case 'showToast':
        return this.showToast(
          requireString(params.message ?? ''),
          requireString(params.type ?? 'info'),
        );
      case 'closeWebView':
        return this.closePage();
      default:
        ToastService.warning(`未知的操作: ${action}`);
    }
  }

  private navigate(route: string, params: JsonObject) {
    const renderPage = Object.hasOwn(this.routes, route) && this.routes[route];
    if (!renderPage) return ToastService.warning(`未找到路由: ${route}`);
    void openPage(renderPage(params));
    // The page title stays visible.
    ToastService.show('正在跳转...', { type: 'success', position: 'center' });
  }

  private showToast(message: string, type: string) {
    if (type === 'success' || type === 'error' || type === 'warning') ToastService[type](message);
    else ToastService.info(message);
  }
}

function requireString(value: unknown): string {
  if (typeof value !== 'string') throw new Error('不是文本');
  return value;
}
