import { type PointerEvent, useRef } from 'react';
import { useClose } from '../app/shell/layers';
import styles from './picker.module.css';

const CLOSE_DISTANCE_PX = 100;
const CLOSE_SPEED_PX_PER_MS = 0.5;

/** The handle at the upper edge of a sheet: pulled far or fast enough, the sheet closes without an answer. */
export function SheetHandle() {
  const close = useClose();
  const from = useRef<{ y: number; at: number }>(undefined);

  const place = (event: PointerEvent, transform: string, held: boolean) => {
    const { style } = event.currentTarget.closest<HTMLElement>('[role="dialog"]')!;
    style.transition = held ? 'none' : '';
    style.transform = transform;
  };
  const pulled = (event: PointerEvent) => Math.max(0, event.clientY - from.current!.y);

  return (
    <div
      className={styles.handle}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId);
        from.current = { y: event.clientY, at: event.timeStamp };
      }}
      onPointerMove={(event) => from.current && place(event, `translateY(${pulled(event)}px)`, true)}
      onLostPointerCapture={(event) => {
        if (!from.current) return; // the second of two fingers
        const distance = pulled(event);
        const leaves =
          distance > CLOSE_DISTANCE_PX || distance / (event.timeStamp - from.current.at) > CLOSE_SPEED_PX_PER_MS;
        from.current = undefined;
        place(event, leaves ? 'translateY(100%)' : '', false);
        if (leaves) close();
      }}
    />
  );
}
