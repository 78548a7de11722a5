import { expect, test, vi } from 'vitest';
import { ToastService } from '../../app/ui/toast';
import { WebBridge } from './web_bridge';

test.each([
  ['{"action":"closeWebView"}', 'closed'],
  ['{"action":"showToast","params":{"message":"已收藏","type":"success"}}', 'success 已收藏'],
  ['{"action":"showToast","params":{"message":"已收藏"}}', 'info 已收藏'],
  ['{"action":"navigate","params":{"route":"toString"}}', 'warning 未找到路由: toString'],
  [
    '{"action":"navigate","params":{"route":"product","arguments":{"price":"199"}}}',
    'error 消息解析失败: 价格',
  ],
  ['{"action":"open"}', 'warning 未知的操作: open'],
  ['{"action":["navigate"]}', 'error 消息解析失败: 不是文本'],
])('responds to the message %s of a web page: %s', (message, expected) => {
  const effects: string[] = [];
  for (const type of ['success', 'info', 'warning', 'error'] as const) {
    vi.spyOn(ToastService, type).mockImplementation(
      (text: string) => void effects.push(`${type} ${text}`),
    );
  }
  const product = ({ price }: { price?: unknown }) => {
    if (typeof price !== 'number') throw new Error('价格');
    return price;
  };
  new WebBridge({ product }, () => effects.push('closed')).onMessage(message);
  expect(effects).toEqual([expected]);
});
