import type { ReactNode } from 'react';
import type { BadgeColors } from './badge_colors';
import styles from './badges.module.css';

export function AttributeChip({ label, value }: { label: string; value: string }) {
  return (
    <span className={styles.chip}>
      <small>{label}</small>
      {value}
    </span>
  );
}

/** Additional text at the end of the title row of a card. */
export const CardHeaderChip = ({ children }: { children: ReactNode }) => (
  <span className={styles.titleChip}>{children}</span>
);

/** Small label in the corner of a palace. */
export function CornerBadge({ text, colors }: { text: string; colors: BadgeColors }) {
  return (
    <span className={styles.badge} style={{ color: colors.text, background: colors.fill }}>
      {text}
    </span>
  );
}
