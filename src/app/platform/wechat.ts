/** WeChat's response when the user was asked to share their identity with this application. */
interface WechatAuthResponse {
  /** 0 if the user agreed, -2 if they declined. */
  errCode: number;
  errStr?: string;
  code?: string;
}

/**
 * Simulates the WeChat application in tests: `localStorage.wechat = 'anna'` makes its user Anna.
 */
const testUser = () => localStorage.getItem('wechat');

/** A browser can't access the WeChat application on the device. */
export const isWechatInstalled = async () => !!testUser();

/** `_state` names the purpose. */
export async function authorizeWechat(_state: string): Promise<WechatAuthResponse> {
  return { errCode: 0, code: `test-${testUser()}` };
}
