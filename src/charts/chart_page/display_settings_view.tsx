import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { DialogCard } from '../../app/shell/dialogs';
import { Page } from '../../app/shell/page';
import { Card } from '../../app/ui/card';
import { SwitchRow, ToggleGroup } from '../../app/ui/toggles';
import type { DisplaySettings, SettingRow, SettingsStore } from './display_settings';
import styles from './display_settings_view.module.css';

export const DisplaySettingsPage = ({ settings }: { settings: DisplaySettings }) => (
  <Page width="text">
    <DisplaySettingsView settings={settings} phone />
  </Page>
);

export const DisplaySettingsDialog = ({
  settings,
  title,
}: {
  settings: DisplaySettings;
  title: string;
}) => (
  <DialogCard title={title} closable width={480}>
    <DisplaySettingsView settings={settings} />
  </DialogCard>
);

/** Saves and applies changes immediately. */
const DisplaySettingsView = observer(function DisplaySettingsView(props: {
  settings: DisplaySettings;
  phone?: boolean;
}) {
  const { settings, phone } = props;
  const groups = settings.spec
    .map(({ title, rows }) => ({
      title,
      rows: rows.filter((row) => (phone || !row.phoneOnly) && row.shown?.(settings) !== false),
    }))
    .filter(({ rows }) => rows.length > 0)
    .map(({ title, rows }) => (
      <SettingsGroup key={title} title={title}>
        {rows.map((row) => (
          <SettingView key={row.key} row={row} settings={settings} />
        ))}
      </SettingsGroup>
    ));
  return (
    <>
      <OwnRulesNotice store={settings.store} />
      {groups}
    </>
  );
});

/** Explains that changing a rule here doesn't affect other charts. */
export const OwnRulesNotice = ({ store }: { store: SettingsStore }) =>
  store.hasOwnRules && (
    <p className={styles.ownRules}>此盘有自己的排盘规则，在此更改规则不影响其他命盘。</p>
  );

interface SettingsGroupProps {
  title: string;
  /** Shown at the right end of the title. */
  actions?: ReactNode;
  children: ReactNode;
}

export const SettingsGroup = ({ title, actions, children }: SettingsGroupProps) => (
  <section className={styles.section}>
    <h3>
      {title}
      {actions && <span className={styles.actions}>{actions}</span>}
    </h3>
    <Card flush className={styles.card}>
      {children}
    </Card>
  </section>
);

interface LabeledRowProps {
  label: string;
  hint?: string;
  /** The control that sets the value. */
  children: ReactNode;
}

/** A setting with its label on the left, or above if both don't fit. */
export const LabeledRow = ({ label, hint, children }: LabeledRowProps) => (
  <div className={styles.choice}>
    <span>
      {label}
      {hint && <small>{hint}</small>}
    </span>
    {children}
  </div>
);

const SettingView = observer(function SettingView({
  row,
  settings,
}: {
  row: SettingRow;
  settings: DisplaySettings;
}) {
  const { key, label, options, Row } = row;
  if (Row) return <Row settings={settings} />;
  const hint = typeof row.hint === 'function' ? row.hint(settings) : row.hint;
  if (!options) {
    return (
      <SwitchRow
        label={label}
        hint={hint}
        checked={settings.isOn(key)}
        onChange={(on) => settings.set(key, on)}
      />
    );
  }
  return (
    <LabeledRow label={label} hint={hint}>
      <ToggleGroup
        label={label}
        options={options}
        value={settings.choice(key)}
        onChange={(value) => settings.set(key, value)}
      />
    </LabeledRow>
  );
});
