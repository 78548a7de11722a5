import { type ReactNode, useEffect, useRef } from 'react';
import { PanZoom, type Zoomable } from './pan_zoom';
import styles from './zoom_frame.module.css';

interface ZoomFrameProps {
  /** Stores the position of the board. */
  target: Zoomable;
  /** Called before the board handles a tap, which may be the first of a double tap. */
  onTap?: () => void;
  /** Reverts the first tap of a double tap, which the board has handled as a single one. */
  onDoubleTap?: () => void;
  /** Fills the frame. Put controls that are tapped quickly into an element with `data-steady`. */
  children: ReactNode;
}

/**
 * Zooms a board up to three times by pinching, pans it with one finger, and zooms or resets it on a
 * double tap.
 */
export function ZoomFrame({ target, onTap, onDoubleTap, children }: ZoomFrameProps) {
  const frame = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const zoom = new PanZoom(frame.current!, content.current!, target, onDoubleTap, onTap);
    return () => zoom.life.end();
  }, [target, onDoubleTap, onTap]);
  return (
    <div ref={frame} className={styles.frame}>
      <div ref={content} className={styles.content}>
        {children}
      </div>
    </div>
  );
}
