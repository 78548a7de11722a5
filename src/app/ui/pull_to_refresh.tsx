import { type ReactNode, type TouchEvent, useRef, useState } from 'react';
import { Icon } from './icon';
import styles from './pull_to_refresh.module.css';

interface TaiJiRefreshViewProps {
  onRefresh: () => Promise<unknown>;
  children: ReactNode;
}

const MAX_PULL = 1.5;

/**
 * A list that reloads when the user pulls it down. The TaiJi icon opens with the pull and rotates
 * while loading.
 */
export function TaiJiRefreshView({ onRefresh, children }: TaiJiRefreshViewProps) {
  const list = useRef<HTMLDivElement>(null);
  const startY = useRef<number>(undefined);
  const [pull, setPull] = useState(0); // 1 is the distance at which releasing starts the refresh
  const [loading, setLoading] = useState(false);

  /** A touch that begins further down starts to pull when it has scrolled the list to its top. */
  const startAtTop = (event: TouchEvent) => {
    if (list.current!.scrollTop <= 0 && !loading) startY.current ??= event.touches[0].clientY;
  };
  const begin = (event: TouchEvent) => {
    startY.current = undefined;
    startAtTop(event);
  };
  const pullTo = ({ clientY }: { clientY: number }) => {
    const distance = clientY - startY.current!;
    return Math.max(0, Math.min(MAX_PULL, distance / (list.current!.clientHeight / 6)));
  };
  const move = (event: TouchEvent) => {
    startAtTop(event);
    if (startY.current !== undefined) setPull(pullTo(event.touches[0]));
  };
  const release = async (event: TouchEvent) => {
    if (startY.current === undefined) return;
    // A busy phone may not have shown the last moves yet.
    const isFarEnough = pullTo(event.changedTouches[0]) >= 1;
    startY.current = undefined;
    if (!isFarEnough) return setPull(0);
    setPull(1);
    setLoading(true);
    try {
      await onRefresh();
    } finally {
      setLoading(false);
      setPull(0);
    }
  };

  const opened = Math.min(pull, 1);
  return (
    <div
      ref={list}
      className={styles.list}
      aria-busy={loading}
      data-moving={(pull > 0 && !loading) || undefined}
      onTouchStart={begin}
      onTouchMove={move}
      onTouchEnd={release}
      onTouchCancel={() => {
        if (!loading) setPull(0);
      }}
    >
      <div className={styles.place} style={{ height: pull * 80 }}>
        <span
          className={styles.badge}
          data-loading={loading || undefined}
          style={{
            opacity: opened,
            rotate: `${opened * 180}deg`,
            scale: String(0.4 + 0.6 * opened),
          }}
        >
          <Icon name="taiji" size={48} />
        </span>
      </div>
      {children}
    </div>
  );
}
