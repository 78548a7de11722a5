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

/** Additional text at the end of a card's title. */
export const TitleChip = ({ children }: { children: ReactNode }) => <span className={styles.fact}>{children}</span>;

/** Small label in the corner of a palace. */
export function CornerBadge({ text, colours }: { text: string; colours: BadgeColors }) {
  return (
    <span className={styles.badge} style={{ color: colours.text, background: colours.fill }}>
      {text}
    </span>
  );
}
