import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { useClose } from '../app/shell/layers';
import { openPage } from '../app/shell/open';
import { loadOwnProfile } from '../app/shell/session_flow';
import { session } from '../app/stores/session_store';
import { Choice } from '../app/ui/choice';
import { ToastService } from '../app/ui/toast';
import { useScreen } from '../app/ui/use_screen';
import { askForCaptcha } from './captcha_dialog';
import { SendCodeButton } from './code_request';
import { CredentialFields, CredentialPage } from './credential_page';
import { BoundPhone, CodeField, PasswordField, PhoneField } from './form_fields';
import { type AccountProof, NewPasswordState } from './new_password_state';

export const openForgotPassword = () => openPage(<ForgotPasswordPage />, { title: '忘记密码' });
export const openResetPassword = () => openPage(<ResetPasswordPage />, { title: '重置密码' });

/** For somebody who can't sign in: the number, a code sent to it and the new password. */
const ForgotPasswordPage = observer(function ForgotPasswordPage() {
  const state = useScreen(() => new NewPasswordState(askForCaptcha));
  useEffect(() => state.form.set('phone', session.typedPhone), [state]);
  return <NewPasswordForm state={state} done="密码已重置，请使用新密码登录" />;
});

const PROOFS: { value: AccountProof; label: string }[] = [
  { value: 'code', label: '忘记密码' },
  { value: 'old', label: '更改密码' },
];

const ResetPasswordPage = observer(function ResetPasswordPage() {
  const state = useScreen(() => new NewPasswordState(askForCaptcha, session.phone));
  const choose = (proof: AccountProof) => {
    const isFirst = session.profile?.passwordSet === false;
    if (proof === 'old' && isFirst) ToastService.info('您还没有密码，请用验证码设置');
    else state.setProof(proof);
  };
  return (
    <NewPasswordForm state={state} done={state.proof === 'code' ? '密码重置成功' : '密码修改成功'}>
      <Choice label="验证方式" options={PROOFS} value={state.proof} onChange={choose} />
    </NewPasswordForm>
  );
});

interface NewPasswordFormProps {
  state: NewPasswordState;
  /** What a success is told with. */
  done: string;
  children?: ReactNode;
}

const NewPasswordForm = observer(function NewPasswordForm({ state, done, children }: NewPasswordFormProps) {
  const { form, proof } = state;
  const close = useClose();
  const submit = async () => {
    if (!(await state.submit())) return;
    ToastService.success(done);
    if (session.isSignedIn) void loadOwnProfile(); // which tells whether there is a password
    close();
  };
  return (
    <CredentialPage submit={proof === 'code' ? '重置密码' : '更改密码'} busy={form.submitting} onSubmit={submit}>
      {children}
      <CredentialFields>
        {proof === 'code' ? (
          <>
            {state.boundPhone ? <BoundPhone phone={state.boundPhone} /> : <PhoneField {...form.field('phone')} />}
            <CodeField
              {...form.field('code')}
              after={<SendCodeButton request={state.request} onClick={state.sendCode} />}
            />
          </>
        ) : (
          <PasswordField {...form.field('oldPassword')} label="旧密码" autoComplete="current-password" />
        )}
        <PasswordField {...form.field('password')} label="新密码" autoComplete="new-password" />
        <PasswordField {...form.field('confirmation')} label="确认新密码" autoComplete="new-password" />
      </CredentialFields>
    </CredentialPage>
  );
});
