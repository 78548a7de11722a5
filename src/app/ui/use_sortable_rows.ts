import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { Lifetime } from '../lifetime';
import { haptic } from '../platform/haptic';
import { preventScrollWhileDragging } from './drag';
import { scrollParentOf } from './scroll_parent';

const LONG_PRESS_MS = 400;
/** Moving farther before the long press is over scrolls the list instead. */
const MOVE_TOLERANCE_PX = 8;
/** Distance from the edge at which a dragged row scrolls the list. */
const AUTO_SCROLL_EDGE_PX = 64;

interface DraggedRow {
  row: number;
  height: number;
  /** Distance that the row was dragged, within the list. */
  by: number;
}

/**
 * Lets the user drag the rows of a list, all of one height: at once by mouse or by a button marked
 * `data-grip`, by touch after a long press. `onDrop` gets the row and how many places it moves
 * down, or up if negative.
 */
export function useSortableRows(
  list: RefObject<HTMLElement | null>,
  onDrop: (row: number, by: number) => void,
) {
  const [dragged, setDragged] = useState<DraggedRow>();
  const isDragging = useRef(false);

  useEffect(() => preventScrollWhileDragging(list.current!, () => isDragging.current), [list]);

  const start = (press: PointerEvent, row: number) => {
    const control = (press.target as Element).closest('button');
    const isGrip = control?.matches('[data-grip]');
    if (press.button !== 0 || isDragging.current || (control && !isGrip)) return;
    const rows = list.current!;
    const scroller = scrollParentOf(rows);
    const height = rows.clientHeight / rows.childElementCount;
    const startTop = rows.getBoundingClientRect().top;
    const life = new Lifetime();
    let y = press.clientY;
    let by = 0;

    const onFrame = () => {
      if (life.ended) return;
      scroller.scrollBy(0, autoScrollSpeed(y, scroller.getBoundingClientRect()));
      const distance = y - press.clientY + startTop - rows.getBoundingClientRect().top;
      by = Math.min(Math.max(distance, -row * height), (rows.childElementCount - 1 - row) * height);
      setDragged((before) => (before?.by === by ? before : { row, height, by }));
      requestAnimationFrame(onFrame);
    };
    const startDragging = () => {
      isDragging.current = true;
      haptic('medium');
      life.listen(window, 'contextmenu', preventContextMenu);
      onFrame();
    };
    const finish = () => {
      life.end();
      if (isDragging.current) onDrop(row, rowsMoved({ row, height, by }));
      isDragging.current = false;
      setDragged(undefined);
    };
    const move = (event: globalThis.PointerEvent) => {
      y = event.clientY;
      if (
        !isDragging.current &&
        Math.hypot(event.clientX - press.clientX, y - press.clientY) > MOVE_TOLERANCE_PX
      ) {
        finish();
      }
    };
    if (isGrip || press.pointerType === 'mouse') startDragging();
    else life.after(LONG_PRESS_MS, startDragging);
    life.listen(window, 'pointermove', move);
    for (const name of ['pointerup', 'pointercancel']) life.listen(window, name, finish);
  };

  /** Returns the current offset of a row from its place. */
  const shiftOf = (row: number) => {
    if (!dragged) return 0;
    if (row === dragged.row) return dragged.by;
    const target = dragged.row + rowsMoved(dragged);
    if (row > dragged.row) return row <= target ? -dragged.height : 0;
    return row >= target ? dragged.height : 0;
  };

  return { start, shiftOf, draggedRow: dragged?.row };
}

/** A long press also opens the browser's context menu. */
const preventContextMenu = (event: Event) => event.preventDefault();

const rowsMoved = ({ height, by }: DraggedRow) => Math.round(by / height);

/** In pixels per frame, higher the closer it is to the edge. */
function autoScrollSpeed(y: number, { top, bottom }: DOMRect): number {
  if (y < top + AUTO_SCROLL_EDGE_PX) return (y - top - AUTO_SCROLL_EDGE_PX) / 4;
  return y > bottom - AUTO_SCROLL_EDGE_PX ? (y - bottom + AUTO_SCROLL_EDGE_PX) / 4 : 0;
}
