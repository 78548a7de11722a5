import { Lifetime } from '../app/lifetime';
import { observe } from '../app/observe';
import { AuthService } from './auth_service';
import type { AskForCaptcha } from './captcha_dialog';
import { CredentialForm } from './credential_form';
import { codeError, confirmationError, newPasswordError, phoneError } from './form_validation';
import { SmsCodeRequest } from './sms_code_request';

/** How users prove that the account is theirs: by an SMS code, or by the old password. */
export type VerificationMethod = 'code' | 'old';

/** Sets a new password for an account. */
export class NewPasswordState {
  verificationMethod: VerificationMethod = 'code';
  readonly life = new Lifetime();
  readonly form = new CredentialForm(this.life);
  readonly codeRequest = new SmsCodeRequest(this.life);

  /** `boundPhone` is the signed-in user's number, which can't be edited here. */
  constructor(
    private readonly askForCaptcha: AskForCaptcha,
    readonly boundPhone = '',
  ) {
    this.form.setValue('phone', boundPhone);
    observe(this);
  }

  setVerificationMethod(method: VerificationMethod) {
    this.verificationMethod = method;
  }

  async sendCode() {
    const { phone } = this.form.values;
    if (!this.codeRequest.isReady || !this.form.reportValidity({ phone: phoneError(phone) })) {
      return;
    }
    const send = async () => {
      const answer = await this.askForCaptcha();
      return answer
        ? AuthService.sendForgotPasswordCode(phone, answer.captchaId, answer.code)
        : false;
    };
    await this.codeRequest.send(send, '验证码已发送，请注意查收', (error) =>
      this.form.showError(error, null),
    );
  }

  /** Returns whether the new password was set. */
  async submit(): Promise<boolean> {
    const { phone, code, oldPassword, password, confirmation } = this.form.values;
    const byCode = this.verificationMethod === 'code';
    const verificationErrors = byCode
      ? { phone: phoneError(phone), code: codeError(code) }
      : { oldPassword: oldPassword.length < 6 ? '请输入正确的旧密码' : '' };
    const isReady = this.form.reportValidity({
      ...verificationErrors,
      password: newPasswordError(password),
      confirmation: confirmationError(password, confirmation),
    });
    if (!isReady) return false;
    return this.form.submit(() =>
      byCode
        ? AuthService.resetForgottenPassword(phone, code, password, confirmation)
        : AuthService.changePassword(oldPassword, password, confirmation),
    );
  }
}
