import {
  type InputHTMLAttributes,
  type ReactNode,
  type TextareaHTMLAttributes,
  useId,
  useState,
} from 'react';
import { IconButton } from './button';
import styles from './field.module.css';
import { Icon, type IconName } from './icon';

interface FieldProps {
  label?: string;
  /** Why the value is invalid. Shown below the field. */
  error?: string;
  /** Describes valid input. Hidden while there is an error. */
  hint?: string;
  icon?: IconName;
  /** A button or text at the right end of the field. */
  after?: ReactNode;
  value: string;
  onChange: (value: string) => void;
}

type TextFieldProps = FieldProps & Omit<InputHTMLAttributes<HTMLInputElement>, keyof FieldProps>;

export function TextField({
  label,
  error,
  hint,
  icon,
  after,
  value,
  onChange,
  ...input
}: TextFieldProps) {
  const id = useId();
  return (
    <FieldFrame id={id} label={label} error={error} hint={hint}>
      {icon && <Icon name={icon} size={20} />}
      <input
        id={id}
        {...input}
        {...ariaPropsOf(id, error, hint)}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
      {after}
    </FieldFrame>
  );
}

type TextAreaProps = Omit<FieldProps, 'icon' | 'after'> &
  Omit<TextareaHTMLAttributes<HTMLTextAreaElement>, keyof FieldProps>;

export function TextArea({ label, error, hint, value, onChange, ...input }: TextAreaProps) {
  const id = useId();
  return (
    <FieldFrame id={id} label={label} error={error} hint={hint}>
      <textarea
        id={id}
        rows={4}
        {...input}
        {...ariaPropsOf(id, error, hint)}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </FieldFrame>
  );
}

interface FieldFrameProps extends Pick<FieldProps, 'label' | 'error' | 'hint'> {
  id: string;
  children: ReactNode;
}

/** The label above an input, and the error or hint below it. */
function FieldFrame({ id, label, error, hint, children }: FieldFrameProps) {
  return (
    <div className={styles.field}>
      {label && (
        <label className={styles.label} htmlFor={id}>
          {label}
        </label>
      )}
      <div className={styles.box} data-wrong={error ? true : undefined}>
        {children}
      </div>
      {(error || hint) && (
        <p className={error ? styles.error : styles.hint} id={`${id}-note`}>
          {error || hint}
        </p>
      )}
    </div>
  );
}

const ariaPropsOf = (id: string, error?: string, hint?: string) => ({
  'aria-invalid': Boolean(error) || undefined,
  'aria-describedby': error || hint ? `${id}-note` : undefined,
});

interface PickerFieldProps {
  label?: string;
  /** Label for screen readers, if the visible one isn't part of the field. */
  name?: string;
  icon?: IconName;
  /** The picked value. Without it, the placeholder is shown in gray. */
  value?: string;
  placeholder: string;
  hint?: string | false;
  onClick: () => void;
}

/** A button that looks like a field and opens a picker. */
export function PickerField({
  label,
  name = label,
  icon,
  value,
  placeholder,
  hint,
  onClick,
}: PickerFieldProps) {
  return (
    <div className={styles.field}>
      {label && (
        <span className={styles.label} aria-hidden>
          {label}
        </span>
      )}
      <button
        type="button"
        className={styles.box}
        aria-label={name && [name, value || placeholder, hint].filter(Boolean).join(' ')}
        onClick={onClick}
      >
        {icon && <Icon name={icon} size={20} />}
        <span className={styles.picked} data-empty={value ? undefined : true}>
          {value || placeholder}
          {hint && <small>{hint}</small>}
        </span>
        <Icon name="forward" size={16} style={{ flex: 'none', marginInlineEnd: 8 }} />
      </button>
    </div>
  );
}

interface SearchFieldProps {
  value: string;
  /** Called with composed characters only, not with their spelling during an IME composition. */
  onChange: (value: string) => void;
  placeholder?: string;
  autoFocus?: boolean;
}

export function SearchField({
  value,
  onChange,
  placeholder = '搜索',
  autoFocus,
}: SearchFieldProps) {
  // Content of the field during an IME composition.
  const [composedText, setComposedText] = useState<string>();
  return (
    <TextField
      type="search"
      icon="search"
      value={composedText ?? value}
      onChange={(text) => (composedText === undefined ? onChange(text) : setComposedText(text))}
      onCompositionStart={() => setComposedText(value)}
      onCompositionEnd={({ currentTarget }) => {
        setComposedText(undefined);
        onChange(currentTarget.value);
      }}
      placeholder={placeholder}
      aria-label={placeholder}
      autoFocus={autoFocus}
      after={
        value && <IconButton icon="close" label="清空" size={18} onClick={() => onChange('')} />
      }
    />
  );
}
