import type { ReactNode } from 'react';
import styles from './palace_board.module.css';

/** A short text at the edge of a palace; without a colour it has that of the text. */
interface PalaceTag {
  text: string;
  colour?: string;
}

interface PalaceCellProps {
  /** Written above the palace; it is heard before the name. */
  place?: string;
  name: string;
  colour?: string;
  /** Stands behind the name. */
  mark?: string;
  /** Top left, top right, bottom left, bottom right. */
  corners: readonly (PalaceTag | undefined)[];
  /** Upright at the left and the right edge. */
  sides?: readonly (PalaceTag | undefined)[];
  /** The colour of the palace while it is selected. */
  tint?: string;
  selected?: boolean;
  /** Without it the palace only shows. */
  onPress?: () => void;
}

/** Palaces in rows of three. */
export const PalaceBoard = ({ name, children }: { name: string; children: ReactNode }) => (
  <section className={styles.board} aria-label={name}>
    {children}
  </section>
);

export function PalaceCell({ place, name, colour, mark, corners, sides, tint, selected, onPress }: PalaceCellProps) {
  const content = (
    <>
      <span className={styles.name} style={{ color: colour }}>
        {name}
        {mark && <small className={styles.mark}>{mark}</small>}
      </span>
      {corners.map((tag, i) => tag?.text && <Tag key={i} {...tag} place={CORNERS[i]} />)}
      {sides?.map((tag, i) => tag && <Tag key={i} {...tag} place={i ? 'right' : 'left'} isUpright />)}
    </>
  );
  if (!onPress) return <div className={styles.cell}>{content}</div>;
  return (
    <button
      type="button"
      className={styles.cell}
      style={{ '--tint': tint }}
      aria-pressed={selected}
      aria-label={[place, name, mark, ...[...corners, ...(sides ?? [])].map((tag) => tag?.text)]
        .filter(Boolean)
        .join(' ')}
      onClick={onPress}
    >
      {content}
    </button>
  );
}

const CORNERS = ['top left', 'top right', 'bottom left', 'bottom right'];

/** In an upright one the first character names the realm, the others its star. */
const Tag = ({ text, colour, place, isUpright }: PalaceTag & { place: string; isUpright?: boolean }) => (
  <small className={styles.tag} data-place={place} style={{ '--tag': colour }}>
    {isUpright && <span>{text[0]}</span>}
    {isUpright ? text.slice(1) : text}
  </small>
);
