import { type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { isWide, useLayout } from '../../app/ui/use_layout';
import styles from './chart_panes.module.css';
import { scrollBoardIntoView, scrollDetailsIntoView } from './scroll_into_view';

interface ChartPanesProps {
  /** When, for whom and about what. */
  head?: ReactNode;
  board: ReactNode;
  /** More to look at, below the board. */
  below?: ReactNode;
  /** Everything that is read beside the board. */
  text?: ReactNode;
  /** What a tap on the board tells; it comes into sight then. */
  details?: ReactNode;
  /** How board and text share a wide window. */
  split?: readonly [board: number, text: number];
  /** The board is as high as it is wide and never higher than the window. */
  square?: boolean;
}

/** One column, or two panes in a wide window: the board stays in sight at the left while the texts scroll. */
export function ChartPanes({ head, board, below, text, details, split = [11, 7], square }: ChartPanesProps) {
  const share = { '--board-share': split[0], '--text-share': split[1] };
  const shape = useRef<HTMLDivElement>(null);
  const words = useRef<HTMLDivElement>(null);
  const wide = isWide(useLayout());
  // biome-ignore lint/correctness/useExhaustiveDependencies: a phone that is turned shows it anew
  useLayoutEffect(() => scrollBoardIntoView(shape.current!), [wide]);
  const follow = ({ target }: MouseEvent) => {
    if (!(target as Element).closest('button')) return;
    requestAnimationFrame(() => words.current && scrollDetailsIntoView(shape.current!, words.current));
  };
  return (
    <div className={styles.panes} style={share} data-square={square || undefined}>
      {head && <div className={styles.head}>{head}</div>}
      <div className={styles.board}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears of taps on the controls inside */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above, keys click them too */}
        <div ref={shape} onClick={follow}>
          {board}
        </div>
        {below}
      </div>
      {(text || details) && (
        <div className={styles.text}>
          {text}
          {details && (
            <div ref={words} className={styles.answer}>
              {details}
            </div>
          )}
        </div>
      )}
    </div>
  );
}
