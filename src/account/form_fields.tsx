import { type KeyboardEvent, type ReactNode, useState } from 'react';
import { Button, IconButton } from '../app/ui/button';
import { TextField } from '../app/ui/field';
import { Icon } from '../app/ui/icon';
import { isComposing } from '../app/ui/is_composing';
import styles from './login.module.css';

interface FieldProps {
  value: string;
  onChange: (text: string) => void;
  error: string;
}

export function PhoneField({ label = '手机号', ...props }: FieldProps & { label?: string }) {
  return (
    <TextField
      {...props}
      label={label}
      icon="phone"
      placeholder="11位手机号"
      type="tel"
      inputMode="numeric"
      autoComplete="tel-national"
      onKeyDown={focusEmptyNextField}
    />
  );
}

/** Shows the account's phone number. */
export const ReadOnlyPhoneField = ({
  label = '手机号',
  phone,
}: {
  label?: string;
  phone: string;
}) => (
  <TextField
    label={label}
    icon="phone"
    value={phone}
    onChange={() => {}}
    readOnly
    after={
      phone && <Icon name="check" size={20} style={{ flex: 'none', color: 'var(--success)' }} />
    }
  />
);

/** A field for an SMS code, with the button that requests it. */
export function SmsCodeField({
  label = '验证码',
  ...props
}: FieldProps & { label?: string; after: ReactNode }) {
  return (
    <TextField
      {...props}
      label={label}
      icon="chat"
      placeholder="6位数字"
      inputMode="numeric"
      autoComplete="one-time-code"
      enterKeyHint="go"
      onKeyDown={focusEmptyNextField}
    />
  );
}

interface PasswordFieldProps extends FieldProps {
  label?: string;
  placeholder?: string;
  hint?: string;
  autoComplete: 'current-password' | 'new-password';
}

export function PasswordField({ label = '密码', ...props }: PasswordFieldProps) {
  const [visible, setVisible] = useState(false);
  return (
    <TextField
      {...props}
      label={label}
      icon="lock"
      type={visible ? 'text' : 'password'}
      onKeyDown={focusEmptyNextField}
      after={
        <IconButton
          icon={visible ? 'eye' : 'eye-off'}
          label={visible ? '隐藏密码' : '显示密码'}
          size={20}
          onClick={() => setVisible(!visible)}
        />
      }
    />
  );
}

export function SubmitButton({
  busy,
  children = '立即登录',
}: {
  busy: boolean;
  children?: string;
}) {
  return (
    <Button variant="primary" type="submit" className={styles.submit} busy={busy}>
      {children}
    </Button>
  );
}

/** Enter in a field leads to the next one while that is empty. Otherwise it submits the form. */
function focusEmptyNextField(event: KeyboardEvent<HTMLInputElement>) {
  if (event.key !== 'Enter' || isComposing(event)) return;
  const field = event.currentTarget;
  const fields = [...field.form!.querySelectorAll('input')];
  const next = fields[fields.indexOf(field) + 1];
  if (!next || next.value) return;
  event.preventDefault();
  next.focus();
}
