import type { ReactNode } from 'react';
import styles from './chart_panes.module.css';

interface ChartPanesProps {
  /** When, for whom and about what. */
  head?: ReactNode;
  board: ReactNode;
  /** Everything that is read beside the board. */
  text?: ReactNode;
  /** How board and text share a wide window. */
  split?: readonly [board: number, text: number];
  /** The board is as high as it is wide and never higher than the window. */
  square?: boolean;
}

/** One column, or two panes in a wide window: the board stays in sight at the left while the texts scroll. */
export function ChartPanes({ head, board, text, split = [11, 7], square }: ChartPanesProps) {
  const share = { '--board-share': split[0], '--text-share': split[1] } as React.CSSProperties;
  return (
    <div className={styles.panes} style={share} data-square={square || undefined}>
      {head && <div className={styles.head}>{head}</div>}
      <div className={styles.board}>{board}</div>
      {text && <div className={styles.text}>{text}</div>}
    </div>
  );
}
