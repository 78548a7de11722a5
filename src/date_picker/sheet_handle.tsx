import { type PointerEvent, useRef } from 'react';
import { useClose } from '../app/shell/layers';
import styles from './picker.module.css';

const CLOSE_DISTANCE_PX = 100;
const CLOSE_SPEED_PX_PER_MS = 0.5;

/** Handle at the top of a sheet. Pulling it far or fast enough cancels the sheet. */
export function SheetHandle() {
  const close = useClose();
  const start = useRef<{ y: number; at: number }>(undefined);

  const move = (event: PointerEvent, transform: string, isDragging: boolean) => {
    const { style } = event.currentTarget.closest<HTMLElement>('[role="dialog"]')!;
    style.transition = isDragging ? 'none' : '';
    style.transform = transform;
  };
  const distanceOf = (event: PointerEvent) => Math.max(0, event.clientY - start.current!.y);

  return (
    <div
      className={styles.handle}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId);
        start.current = { y: event.clientY, at: event.timeStamp };
      }}
      onPointerMove={(event) =>
        start.current && move(event, `translateY(${distanceOf(event)}px)`, true)
      }
      onLostPointerCapture={(event) => {
        if (!start.current) return; // a second finger
        const distance = distanceOf(event);
        const shouldClose =
          distance > CLOSE_DISTANCE_PX ||
          distance / (event.timeStamp - start.current.at) > CLOSE_SPEED_PX_PER_MS;
        start.current = undefined;
        move(event, shouldClose ? 'translateY(100%)' : '', false);
        if (shouldClose) close();
      }}
    />
  );
}
