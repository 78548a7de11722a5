import { type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { isWide, useLayout } from '../../app/ui/use_layout';
import styles from './chart_panes.module.css';
import { scrollBoardIntoView, scrollDetailsIntoView } from './scroll_into_view';

interface ChartPanesProps {
  /** Time, owner and matter of the chart. */
  head?: ReactNode;
  board: ReactNode;
  /** More content below the board. */
  below?: ReactNode;
  /** Texts beside the board. */
  text?: ReactNode;
  /** Details on the selected part of the board. Scrolled into view by a tap on it. */
  details?: ReactNode;
  /** Ratio of the board to the text in wide windows. */
  split?: readonly [board: number, text: number];
  /** Whether the board is square, and never taller than the window. */
  square?: boolean;
}

/**
 * One column, or two panes in wide windows, where the board stays visible on the left while the
 * texts scroll.
 */
export function ChartPanes({
  head,
  board,
  below,
  text,
  details,
  split = [11, 7],
  square,
}: ChartPanesProps) {
  const share = { '--board-share': split[0], '--text-share': split[1] };
  const boardRef = useRef<HTMLDivElement>(null);
  const detailsRef = useRef<HTMLDivElement>(null);
  const wide = isWide(useLayout());
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls again when a phone is rotated
  useLayoutEffect(() => scrollBoardIntoView(boardRef.current!), [wide]);
  const onBoardClick = ({ target }: MouseEvent) => {
    if (!(target as Element).closest('button')) return;
    requestAnimationFrame(
      () => detailsRef.current && scrollDetailsIntoView(boardRef.current!, detailsRef.current),
    );
  };
  return (
    <div className={styles.panes} style={share} data-square={square || undefined}>
      {head && <div className={styles.head}>{head}</div>}
      <div className={styles.board}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: handles taps on the controls inside */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above, keys click them, too */}
        <div ref={boardRef} onClick={onBoardClick}>
          {board}
        </div>
        {below}
      </div>
      {(text || details) && (
        <div className={styles.text}>
          {text}
          {details && (
            <div ref={detailsRef} className={styles.details}>
              {details}
            </div>
          )}
        </div>
      )}
    </div>
  );
}
