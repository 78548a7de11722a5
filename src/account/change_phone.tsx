import { observer } from 'mobx-react-lite';
import { Lifetime } from '../app/lifetime';
import { observe } from '../app/observe';
import { DialogCard } from '../app/shell/dialogs';
import { useClose } from '../app/shell/layers';
import { openSheet } from '../app/shell/open';
import { refreshOwnProfile } from '../app/shell/session_flow';
import { session } from '../app/stores/session_store';
import { Button } from '../app/ui/button';
import { ToastService } from '../app/ui/toast';
import { useScreen } from '../app/ui/use_screen';
import { AuthService } from './auth_service';
import styles from './change_phone.module.css';
import { CredentialForm } from './credential_form';
import { PhoneField, ReadOnlyPhoneField, SmsCodeField } from './form_fields';
import { SendCodeButton, SmsCodeRequest } from './sms_code_request';

const lengthError = (text: string, length: number, error: string) =>
  text.length === length ? '' : error;

/**
 * Changes the phone number of an account: verifies the old number by SMS code, then the new one.
 */
class ChangePhoneState {
  readonly life = new Lifetime();
  readonly form = new CredentialForm(this.life);
  readonly originCodeRequest = new SmsCodeRequest(this.life);
  readonly codeRequest = new SmsCodeRequest(this.life);

  constructor(readonly originPhone: string) {
    observe(this);
  }

  async sendOriginCode() {
    if (this.originPhone.length !== 11) {
      return ToastService.error('当前账户未设置有效手机号', 'short');
    }
    await this.originCodeRequest.send(
      () => AuthService.sendPhoneRebindOriginCode(this.originPhone),
      '验证码已发送到原手机号',
      (error) => this.form.showError(error, null),
    );
  }

  async sendCode() {
    const { originCode, phone } = this.form.values;
    const isReady = this.form.reportValidity({
      originCode: lengthError(originCode, 6, '请输入6位原机验证码'),
      phone: lengthError(phone, 11, '请输入11位新手机号'),
    });
    if (!isReady) return;
    await this.codeRequest.send(
      () => AuthService.sendPhoneRebindTargetCode(this.originPhone, originCode, phone),
      '验证码已发送到新手机号',
      (error) => this.form.showError(error, 'originCode'),
    );
  }

  /** Returns whether the number was changed. */
  async submit(): Promise<boolean> {
    const { phone, code } = this.form.values;
    const isReady = this.form.reportValidity({
      phone: lengthError(phone, 11, '请输入11位新手机号'),
      code: lengthError(code, 6, '请输入6位新机验证码'),
    });
    return isReady && this.form.submit(() => AuthService.confirmPhoneRebind(phone, code));
  }
}

export const changePhone = () => openSheet(<ChangePhoneSheet />, { label: '换绑手机号' });

const ChangePhoneSheet = observer(function ChangePhoneSheet() {
  const state = useScreen(() => new ChangePhoneState(session.phone ?? ''));
  const { form } = state;
  const close = useClose();
  const submit = async () => {
    if (!(await state.submit())) return;
    ToastService.success('手机号换绑成功');
    close();
    await refreshOwnProfile();
  };
  return (
    <DialogCard
      onSubmit={submit}
      title="换绑手机号"
      width={640}
      closable
      buttons={
        <Button variant="primary" type="submit" busy={form.submitting}>
          {form.submitting ? '提交中...' : '确认换绑'}
        </Button>
      }
    >
      <div className={styles.steps}>
        <h3>步骤一：验证原手机号</h3>
        <ReadOnlyPhoneField label="原手机号" phone={state.originPhone} />
        <SmsCodeField
          label="原机验证码"
          {...form.fieldProps('originCode')}
          after={
            <SendCodeButton request={state.originCodeRequest} onClick={state.sendOriginCode}>
              发送验证码
            </SendCodeButton>
          }
        />
        <h3>步骤二：验证并发送新机验证码</h3>
        <PhoneField label="新手机号" {...form.fieldProps('phone')} />
        <SmsCodeField
          label="新机验证码"
          {...form.fieldProps('code')}
          after={
            <SendCodeButton request={state.codeRequest} onClick={state.sendCode}>
              发送新机验证码
            </SendCodeButton>
          }
        />
      </div>
    </DialogCard>
  );
});
