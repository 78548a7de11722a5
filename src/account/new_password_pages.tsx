import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { useClose } from '../app/shell/layers';
import { openPage } from '../app/shell/open';
import { refreshOwnProfile } from '../app/shell/session_flow';
import { session } from '../app/stores/session_store';
import { ToastService } from '../app/ui/toast';
import { ToggleGroup } from '../app/ui/toggles';
import { useScreen } from '../app/ui/use_screen';
import { askForCaptcha } from './captcha_dialog';
import { CredentialPage, FieldGroup } from './credential_page';
import { PasswordField, PhoneField, ReadOnlyPhoneField, SmsCodeField } from './form_fields';
import { NewPasswordState, type VerificationMethod } from './new_password_state';
import { SendCodeButton } from './sms_code_request';

export const openForgotPassword = () => openPage(<ForgotPasswordPage />, { title: '忘记密码' });
export const openResetPassword = () => openPage(<ResetPasswordPage />, { title: '重置密码' });

/** Resets the password of a signed-out user: phone number, SMS code and new password. */
const ForgotPasswordPage = observer(function ForgotPasswordPage() {
  const state = useScreen(() => new NewPasswordState(askForCaptcha));
  useEffect(() => state.form.setValue('phone', session.typedPhone), [state]);
  return <NewPasswordForm state={state} successMessage="密码已重置，请使用新密码登录" />;
});

const VERIFICATION_METHODS: { value: VerificationMethod; label: string }[] = [
  { value: 'code', label: '忘记密码' },
  { value: 'old', label: '更改密码' },
];

const ResetPasswordPage = observer(function ResetPasswordPage() {
  const state = useScreen(() => new NewPasswordState(askForCaptcha, session.phone));
  const choose = (method: VerificationMethod) => {
    const hasNoPassword = session.profile?.passwordSet === false;
    if (method === 'old' && hasNoPassword) ToastService.info('您还没有密码，请用验证码设置');
    else state.setVerificationMethod(method);
  };
  return (
    <NewPasswordForm
      state={state}
      successMessage={state.verificationMethod === 'code' ? '密码重置成功' : '密码修改成功'}
    >
      <ToggleGroup
        label="验证方式"
        options={VERIFICATION_METHODS}
        value={state.verificationMethod}
        onChange={choose}
      />
    </NewPasswordForm>
  );
});

interface NewPasswordFormProps {
  state: NewPasswordState;
  successMessage: string;
  children?: ReactNode;
}

const NewPasswordForm = observer(function NewPasswordForm({
  state,
  successMessage,
  children,
}: NewPasswordFormProps) {
  const { form, verificationMethod } = state;
  const close = useClose();
  const submit = async () => {
    if (!(await state.submit())) return;
    ToastService.success(successMessage);
    if (session.isSignedIn) void refreshOwnProfile(); // updates `passwordSet`
    close();
  };
  return (
    <CredentialPage
      submit={verificationMethod === 'code' ? '重置密码' : '更改密码'}
      busy={form.submitting}
      onSubmit={submit}
    >
      {children}
      <FieldGroup>
        {verificationMethod === 'code' ? (
          <>
            {state.boundPhone ? (
              <ReadOnlyPhoneField phone={state.boundPhone} />
            ) : (
              <PhoneField {...form.fieldProps('phone')} />
            )}
            <SmsCodeField
              {...form.fieldProps('code')}
              after={<SendCodeButton request={state.codeRequest} onClick={state.sendCode} />}
            />
          </>
        ) : (
          <PasswordField
            {...form.fieldProps('oldPassword')}
            label="旧密码"
            autoComplete="current-password"
          />
        )}
        <PasswordField
          {...form.fieldProps('password')}
          label="新密码"
          autoComplete="new-password"
        />
        <PasswordField
          {...form.fieldProps('confirmation')}
          label="确认新密码"
          autoComplete="new-password"
        />
      </FieldGroup>
    </CredentialPage>
  );
});
