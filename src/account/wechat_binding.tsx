import { observer } from 'mobx-react-lite';
import { Lifetime } from '../app/lifetime';
import { ApiException } from '../app/net/api_response';
import { ERROR_CODES } from '../app/net/error_codes';
import { observe } from '../app/observe';
import { authorizeWechat, isWechatInstalled } from '../app/platform/wechat';
import { pickOption } from '../app/shell/dialogs';
import { useClose } from '../app/shell/layers';
import { openPage } from '../app/shell/open';
import { refreshOwnProfile } from '../app/shell/session_flow';
import { session } from '../app/stores/session_store';
import { Button } from '../app/ui/button';
import { Card, Row } from '../app/ui/card';
import { ToastService } from '../app/ui/toast';
import { useScreen } from '../app/ui/use_screen';
import { CredentialForm } from './credential_form';
import { CredentialPage, FieldGroup } from './credential_page';
import { PhoneField, SmsCodeField } from './form_fields';
import { phoneError } from './form_validation';
import { SendCodeButton, SmsCodeRequest } from './sms_code_request';
import { WechatBindService } from './wechat_service';

const ALREADY_BOUND = `该微信账号已被其他账号绑定

可能原因：
1. 您之前用此微信创建过账号
2. 换绑手机号后旧账号仍占用此微信

建议：请直接使用微信登录`;

/** Binds the account to a WeChat user, or replaces the one it is bound to. */
export class WechatBindingState {
  authCode = '';
  readonly life = new Lifetime();
  readonly form = new CredentialForm(this.life);
  readonly codeRequest = new SmsCodeRequest(this.life);

  constructor(readonly isRebinding: boolean) {
    this.form.setValue('phone', session.phone ?? '');
    observe(this);
  }

  get authorizationLabel() {
    return this.isRebinding ? '新微信授权' : '微信授权';
  }

  async authorize() {
    if (!(await isWechatInstalled())) return ToastService.error('未安装微信客户端');
    const { errCode, code } = await authorizeWechat(
      this.isRebinding ? 'lumivar_change_bind' : 'lumivar_bind',
    );
    if (errCode === -2) ToastService.info('已取消微信授权');
    else if (errCode === 0 && code) this.saveAuthCode(code);
    else ToastService.error('微信授权失败');
  }

  async sendCode() {
    const { phone } = this.form.values;
    if (!this.form.reportValidity({ phone: phoneError(phone) })) return;
    await this.codeRequest.send(
      () => WechatBindService.sendRebindOriginCode(phone),
      '验证码已发送到原手机号',
    );
  }

  /** Returns whether the account was bound. */
  async submit(): Promise<boolean> {
    const { phone, code } = this.form.values;
    if (this.isRebinding && !this.form.reportValidity({ code: code ? '' : '请输入原机验证码' })) {
      return false;
    }
    if (!this.authCode) ToastService.error(`请先获取${this.authorizationLabel}`, 'short');
    return this.authCode !== '' && this.form.submit(() => this.bind(phone, code));
  }

  private async bind(phone: string, code: string) {
    if (this.isRebinding) return WechatBindService.confirmRebind(code, phone, this.authCode);
    try {
      return await WechatBindService.bind(this.authCode, 'phone_to_wechat');
    } catch (error) {
      const isTaken =
        error instanceof ApiException &&
        (error.code === ERROR_CODES.wechatTaken || /已绑定|已被其他用户绑定/.test(error.message));
      throw isTaken ? new ApiException(ERROR_CODES.wechatTaken, ALREADY_BOUND) : error;
    }
  }

  private saveAuthCode(code: string) {
    this.authCode = code;
    ToastService.success(`已获取${this.authorizationLabel}`);
  }
}

/** Binds a WeChat user, or offers to replace the bound one. */
export async function openWechatBinding() {
  if (!session.profile?.wechatBound) return openPage(<WechatBindingPage />, { title: '绑定微信' });
  const choice = await pickOption('微信', [{ value: 'rebind', label: '换绑微信' }]);
  return choice && openPage(<WechatBindingPage isRebinding />, { title: '换绑微信' });
}

const WechatBindingPage = observer(function WechatBindingPage({
  isRebinding = false,
}: {
  isRebinding?: boolean;
}) {
  const state = useScreen(() => new WechatBindingState(isRebinding));
  const { form, codeRequest, authCode, authorizationLabel } = state;
  const close = useClose();
  const submit = async () => {
    if (!(await state.submit())) return;
    ToastService.success(isRebinding ? '换绑成功' : '绑定成功');
    close();
    await refreshOwnProfile();
  };
  return (
    <CredentialPage
      submit={isRebinding ? '确认换绑' : '绑定'}
      busy={form.submitting}
      onSubmit={submit}
    >
      <Card flush>
        <Row
          icon={authCode ? 'check' : 'chat'}
          label={`${authCode ? '已' : '未'}获取${authorizationLabel}`}
          value={
            <Button variant="text" onClick={state.authorize}>
              获取授权
            </Button>
          }
        />
      </Card>
      {isRebinding && (
        <FieldGroup>
          <PhoneField label="原绑定手机号" {...form.fieldProps('phone')} />
          <SmsCodeField
            label="原机验证码"
            {...form.fieldProps('code')}
            after={
              <SendCodeButton request={codeRequest} onClick={state.sendCode}>
                发送验证码
              </SendCodeButton>
            }
          />
        </FieldGroup>
      )}
    </CredentialPage>
  );
});
