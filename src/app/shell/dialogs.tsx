import {
  type FormEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react';
import { Button, IconButton } from '../ui/button';
import { Row } from '../ui/card';
import { SwitchRow } from '../ui/toggles';
import styles from './dialogs.module.css';
import { useClose } from './layers';
import { openDialog, openSheet } from './open';
import { pages } from './pages';

interface DialogCardProps {
  title?: ReactNode;
  /** Buttons of equal width in a row at the bottom. */
  buttons?: ReactNode;
  /** Shows a button that closes without a value. */
  closable?: boolean;
  /** At the right end of the title. */
  actions?: ReactNode;
  width?: number;
  /** Makes the card a form, which Enter or its button of type "submit" submits. */
  onSubmit?: () => unknown;
  children?: ReactNode;
}

/** Content of a dialog or sheet: a title, a scrollable body and fixed buttons. */
export function DialogCard({
  title,
  buttons,
  closable,
  actions,
  width = 400,
  onSubmit,
  children,
}: DialogCardProps) {
  const close = useClose();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit?.();
  };
  const Frame = onSubmit ? 'form' : 'div';
  return (
    <Frame
      className={styles.card}
      style={{ '--width': `${width}px` }}
      {...(onSubmit && { noValidate: true, onSubmit: submit })}
    >
      {(title || closable || actions) && (
        <div className={styles.head}>
          <h2>{title}</h2>
          {actions}
          {closable && <IconButton icon="close" label="关闭" size={20} onClick={() => close()} />}
        </div>
      )}
      <div className={styles.body}>{children}</div>
      {buttons && <div className={styles.buttons}>{buttons}</div>}
    </Frame>
  );
}

interface DialogFormProps extends Omit<DialogCardProps, 'buttons' | 'closable'> {
  onSubmit: () => unknown;
  /** Label of the submit button. */
  submit?: string;
  busy?: boolean;
  disabled?: boolean;
}

/** A form in a dialog, with buttons to cancel and to submit. */
export function DialogForm({ submit = '确定', busy, disabled, ...card }: DialogFormProps) {
  const close = useClose();
  const cancel = () => (busy ? pages.back() : close()); // canceling doesn't ask whether to save
  return (
    <DialogCard
      {...card}
      buttons={
        <>
          <Button onClick={cancel}>取消</Button>
          <Button variant="primary" type="submit" busy={busy} disabled={disabled}>
            {submit}
          </Button>
        </>
      }
    />
  );
}

/**
 * Rows to choose from in a dialog, with their texts aligned to the title. The arrow keys start at
 * the selected row.
 */
export function DialogRows({ children }: { children: ReactNode }) {
  const rows = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (rows.current?.closest('[role="dialog"]')?.querySelector('input:focus')) return;
    const selected = rows.current?.querySelector<HTMLElement>('[aria-pressed="true"]');
    if (!selected) return rows.current?.querySelector('button')?.focus();
    selected.focus({ preventScroll: true });
    selected.scrollIntoView({ block: 'center' });
  }, []);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: handles the keys of the rows inside
    <div ref={rows} className={styles.rows} onKeyDown={moveFocus}>
      {children}
    </div>
  );
}

function moveFocus(event: KeyboardEvent) {
  const row = event.target as HTMLElement;
  const next = { ArrowDown: row.nextElementSibling, ArrowUp: row.previousElementSibling }[
    event.key
  ];
  if (!(next instanceof HTMLElement)) return;
  event.preventDefault();
  next.focus();
}

interface ConfirmOptions {
  title: string;
  text?: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  danger?: boolean;
}

/** Asks the user to confirm an action. Resolves to true only if they agreed. */
export async function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  return (
    (await openDialog<boolean>(<ConfirmCard {...options} />, { label: options.title })) === true
  );
}

interface ConfirmWithSwitchOptions extends Omit<ConfirmOptions, 'text'> {
  /** Label of a switch that extends the action. No switch is shown without it. */
  option?: string;
  text: (on: boolean) => ReactNode;
}

/**
 * Asks the user to confirm an action that a switch can extend. Resolves to the switch's state, or
 * undefined if declined.
 */
export const confirmWithSwitch = (options: ConfirmWithSwitchOptions) =>
  openDialog<boolean>(<ConfirmWithSwitchCard {...options} />, { label: options.title });

function ConfirmWithSwitchCard({ option, text, ...options }: ConfirmWithSwitchOptions) {
  const [on, setOn] = useState(false);
  return (
    <ConfirmCard {...options} text={text(on)} confirmedValue={on}>
      {option && (
        <DialogRows>
          <SwitchRow label={option} checked={on} onChange={setOn} />
        </DialogRows>
      )}
    </ConfirmCard>
  );
}

interface ConfirmCardProps extends ConfirmOptions {
  /** What the dialog closes with when the user agrees. */
  confirmedValue?: boolean;
  children?: ReactNode;
}

function ConfirmCard(props: ConfirmCardProps) {
  const {
    title,
    text,
    confirmLabel = '确定',
    cancelLabel = '取消',
    danger,
    confirmedValue = true,
    children,
  } = props;
  const close = useClose();
  return (
    <DialogCard
      title={title}
      buttons={
        <>
          <Button onClick={() => close()}>{cancelLabel}</Button>
          <Button variant={danger ? 'danger' : 'primary'} onClick={() => close(confirmedValue)}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      {text && <p className={styles.text}>{text}</p>}
      {children}
    </DialogCard>
  );
}

interface PickOption<T> {
  value: T;
  label: ReactNode;
  hint?: ReactNode;
}

/** Lets the user choose an option. Resolves to its value, or undefined if they cancel. */
export function pickOption<T>(
  title: string,
  options: readonly PickOption<T>[],
  current?: T,
): Promise<T | undefined> {
  return openSheet<T>(<OptionList title={title} options={options} current={current} />, {
    label: title,
  });
}

function OptionList<T>({
  title,
  options,
  current,
}: {
  title: string;
  options: readonly PickOption<T>[];
  current?: T;
}) {
  const close = useClose();
  return (
    <DialogCard title={title} closable width={640}>
      <DialogRows>
        {options.map(({ value, label, hint }, i) => (
          <Row
            key={i}
            label={label}
            hint={hint}
            selected={current === undefined ? null : value === current}
            onClick={() => close(value)}
          />
        ))}
      </DialogRows>
    </DialogCard>
  );
}
