import { observe } from '../app/observe';
import { Lifetime } from '../app/ui/lifetime';
import { AuthService } from './auth_service';
import type { AskForCaptcha } from './captcha_dialog';
import { CodeRequest } from './code_request';
import { CredentialForm } from './credential_form';
import { codeProblem, newPasswordProblem, phoneProblem, repetitionProblem } from './form_checks';

/** How the user proves that the account is theirs: an SMS code, or the password they have. */
export type AccountProof = 'code' | 'old';

/** Gives an account a new password. */
export class NewPasswordState {
  proof: AccountProof = 'code';
  readonly life = new Lifetime();
  readonly form = new CredentialForm(this.life);
  readonly request = new CodeRequest(this.life);

  /** `boundPhone` is the number of the signed-in user, which can't be changed here. */
  constructor(
    private readonly askForCaptcha: AskForCaptcha,
    readonly boundPhone = '',
  ) {
    this.form.set('phone', boundPhone);
    observe(this);
  }

  setProof(proof: AccountProof) {
    this.proof = proof;
  }

  async sendCode() {
    const { phone } = this.form.values;
    if (!this.request.isReady || !this.form.check({ phone: phoneProblem(phone) })) return;
    const send = async () => {
      const answer = await this.askForCaptcha();
      return answer ? AuthService.sendForgotPasswordCode(phone, answer.captchaId, answer.code) : false;
    };
    await this.request.ask(send, '验证码已发送，请注意查收', (error) => this.form.refuse(error, null));
  }

  /** True when the new password holds. */
  async submit(): Promise<boolean> {
    const { phone, code, oldPassword, password, confirmation } = this.form.values;
    const byCode = this.proof === 'code';
    const proofProblems = byCode
      ? { phone: phoneProblem(phone), code: codeProblem(code) }
      : { oldPassword: oldPassword.length < 6 ? '请输入正确的旧密码' : '' };
    const isReady = this.form.check({
      ...proofProblems,
      password: newPasswordProblem(password),
      confirmation: repetitionProblem(password, confirmation),
    });
    if (!isReady) return false;
    return this.form.submit(() =>
      byCode
        ? AuthService.resetForgottenPassword(phone, code, password, confirmation)
        : AuthService.changePassword(oldPassword, password, confirmation),
    );
  }
}
