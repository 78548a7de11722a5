import { fetchRawResponse, parseEnvelope } from '../app/net/fetch_raw_response';
import { withIdempotencyKey } from './auth_service';

const BIND_PATHS = [
  '/user/wechat/bind',
  '/wechat/bind',
  '/user/wechat/bind-account',
  '/wechat/bind-account',
];
const ORIGIN_PATHS = ['/user/wechat/rebind/send-origin-code', '/wechat/rebind/send-origin-code'];
const CONFIRM_PATHS = ['/user/wechat/rebind/confirm', '/wechat/rebind/confirm'];

const apiPathVariants = (path: string) => [path, `/api${path}`];

/** Binds accounts to WeChat users. */
export const WechatBindService = {
  bind(
    code: string,
    provider: 'phone_to_wechat' | 'wechat_to_phone',
    phone?: string,
    smsCode?: string,
  ) {
    const body = { code, wechat_code: code, provider, phone, sms_code: smsCode };
    return post('绑定', BIND_PATHS.flatMap(apiPathVariants), body);
  },

  sendRebindOriginCode(originPhone: string) {
    const paths = ORIGIN_PATHS.flatMap(apiPathVariants).flatMap((path) => [
      path,
      path.replace('send-origin-code', 'send_origin_code'),
    ]);
    return post('发送原机验证码', paths, { origin_phone: originPhone });
  },

  confirmRebind(originCode: string, originPhone: string, code: string) {
    const body = {
      origin_code: originCode,
      origin_phone: originPhone || undefined,
      code,
      wechat_code: code,
    };
    const paths = CONFIRM_PATHS.flatMap(apiPathVariants);
    return withIdempotencyKey((attempt) => post('确认换绑', paths, { ...body, attempt }));
  },
};

const post = async (action: string, paths: string[], body: object) =>
  parseEnvelope(
    await fetchRawResponse('POST', paths, { body, retryable: true }),
    () => undefined,
    action,
  );
