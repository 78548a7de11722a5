/** What WeChat answers when the user was asked to let this application know who they are. */
export interface WechatAuthResponse {
  /** 0 when the user agreed, -2 when they didn't want to. */
  errCode: number;
  errStr?: string;
  code?: string;
}

/** Stands for the WeChat application in tests: `localStorage.wechat = 'anna'` makes its user Anna. */
const testUser = () => localStorage.getItem('wechat');

/** A browser cannot reach the WeChat application beside it. */
export const isWechatInstalled = async () => !!testUser();

/** Asks WeChat who its user is; `state` names what for. */
export async function authorizeWechat(_state: string): Promise<WechatAuthResponse> {
  return { errCode: 0, code: `test-${testUser()}` };
}
