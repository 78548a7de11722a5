import { Icon, type IconName } from '../app/ui/icon';
import styles from './person_badges.module.css';

const GENDER_COLORS: Record<string, string> = {
  男: 'var(--link)',
  女: 'light-dark(#e91e63, #f06292)',
};

/** Sets the custom property `--tone` to the color of a gender. */
export const genderStyle = (gender: string) => ({
  '--tone': GENDER_COLORS[gender] ?? 'var(--gray)',
});

export const genderIcon = (gender: string): IconName => (gender === '男' ? 'male' : 'female');

export function GenderAvatar({ gender, size }: { gender: string; size: number }) {
  return (
    <span className={styles.mark} style={{ ...genderStyle(gender), width: size, height: size }}>
      <Icon name={genderIcon(gender)} size={size * 0.55} />
    </span>
  );
}

export function GenderBadge({ gender }: { gender: string }) {
  return (
    <span className={styles.badge} style={genderStyle(gender)}>
      {gender}
    </span>
  );
}

export function GroupBadge({ name }: { name: string }) {
  return <span className={styles.badge}>{name}</span>;
}
