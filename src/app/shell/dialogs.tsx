import { type FormEvent, type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { Button, IconButton } from '../ui/button';
import { Row } from '../ui/card';
import { SwitchRow } from '../ui/toggles';
import styles from './dialogs.module.css';
import { useClose } from './layers';
import { openDialog, openSheet } from './open';
import { pages } from './pages';

interface DialogCardProps {
  title?: ReactNode;
  /** Buttons of equal width in a row at the end. */
  buttons?: ReactNode;
  /** Shows a button that closes without an answer. */
  closable?: boolean;
  /** At the right end of the title. */
  actions?: ReactNode;
  width?: number;
  /** Makes it a form: taken by Enter and by its button of the type "submit". */
  onSubmit?: () => unknown;
  children?: ReactNode;
}

/** The inside of a dialog or sheet: title, content that scrolls, buttons that stay. */
export function DialogCard({ title, buttons, closable, actions, width = 400, onSubmit, children }: DialogCardProps) {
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
        <header className={styles.head}>
          <h2>{title}</h2>
          {actions}
          {closable && <IconButton icon="close" label="关闭" size={20} onClick={() => close()} />}
        </header>
      )}
      <div className={styles.body}>{children}</div>
      {buttons && <footer className={styles.buttons}>{buttons}</footer>}
    </Frame>
  );
}

interface DialogFormProps extends Omit<DialogCardProps, 'buttons' | 'closable'> {
  onSubmit: () => unknown;
  /** Names the deed. */
  submit?: string;
  busy?: boolean;
  disabled?: boolean;
}

/** A dialog to fill in, with a button to give up and one that sends it. */
export function DialogForm({ submit = '确定', busy, disabled, ...card }: DialogFormProps) {
  const close = useClose();
  const cancel = () => (busy ? pages.back() : close()); // nobody who says so is asked whether to save
  return (
    <DialogCard
      {...card}
      buttons={
        <>
          <Button onClick={cancel}>取消</Button>
          <Button kind="primary" type="submit" busy={busy} disabled={disabled}>
            {submit}
          </Button>
        </>
      }
    />
  );
}

/** Rows to choose from in a dialog; their texts stand below the title. The arrow keys begin at the chosen one. */
export function DialogRows({ children }: { children: ReactNode }) {
  const rows = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (rows.current?.closest('[role="dialog"]')?.querySelector('input:focus')) return;
    const chosen = rows.current?.querySelector<HTMLElement>('[aria-pressed="true"]');
    if (!chosen) return rows.current?.querySelector('button')?.focus();
    chosen.focus({ preventScroll: true });
    chosen.scrollIntoView({ block: 'center' });
  }, []);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the rows inside
    <div ref={rows} className={styles.rows} onKeyDown={moveFocus}>
      {children}
    </div>
  );
}

function moveFocus(event: KeyboardEvent) {
  const row = event.target as HTMLElement;
  const next = { ArrowDown: row.nextElementSibling, ArrowUp: row.previousElementSibling }[event.key];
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

/** Asks before a step that matters. True only when the user agreed. */
export async function confirmDialog(question: ConfirmOptions): Promise<boolean> {
  return (await openDialog<boolean>(<ConfirmCard {...question} />, { label: question.title })) === true;
}

interface ConfirmWithSwitchOptions extends Omit<ConfirmOptions, 'text'> {
  /** What the switch adds to the step; there is none where nothing can be added. */
  option?: string;
  text: (on: boolean) => ReactNode;
}

/** Asks before a step that a switch can widen. Completes with the switch, or nothing when the user disagreed. */
export const confirmWithSwitch = (question: ConfirmWithSwitchOptions) =>
  openDialog<boolean>(<ConfirmWithSwitchCard {...question} />, { label: question.title });

function ConfirmWithSwitchCard({ option, text, ...question }: ConfirmWithSwitchOptions) {
  const [on, setOn] = useState(false);
  return (
    <ConfirmCard {...question} text={text(on)} answer={on}>
      {option && (
        <DialogRows>
          <SwitchRow label={option} checked={on} onChange={setOn} />
        </DialogRows>
      )}
    </ConfirmCard>
  );
}

interface ConfirmCardProps extends ConfirmOptions {
  /** What it closes with when the user agrees. */
  answer?: boolean;
  children?: ReactNode;
}

function ConfirmCard(props: ConfirmCardProps) {
  const { title, text, confirmLabel = '确定', cancelLabel = '取消', danger, answer = true, children } = props;
  const close = useClose();
  return (
    <DialogCard
      title={title}
      buttons={
        <>
          <Button onClick={() => close()}>{cancelLabel}</Button>
          <Button kind={danger ? 'danger' : 'primary'} onClick={() => close(answer)}>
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

export interface PickOption<T> {
  value: T;
  label: ReactNode;
  hint?: ReactNode;
}

/** Lets the user take one of a list; completes with its value, or nothing. */
export function pickOption<T>(title: string, options: readonly PickOption<T>[], current?: T): Promise<T | undefined> {
  return openSheet<T>(<OptionList title={title} options={options} current={current} />, { label: title });
}

function OptionList<T>({ title, options, current }: { title: string; options: readonly PickOption<T>[]; current?: T }) {
  const close = useClose();
  return (
    <DialogCard title={title} closable width={640}>
      <DialogRows>
        {options.map(({ value, label, hint }, i) => (
          <Row key={i} label={label} hint={hint} selected={value === current} onClick={() => close(value)} />
        ))}
      </DialogRows>
    </DialogCard>
  );
}
