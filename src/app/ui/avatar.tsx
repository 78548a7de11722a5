import { useState } from 'react';
import styles from './avatar.module.css';
import { Icon } from './icon';

/** The round picture of a user; a person where there is none, or where it can't be loaded. */
export function Avatar({ src, size }: { src?: string; size: number }) {
  const [failed, setFailed] = useState<string>();
  return (
    <span className={styles.avatar} style={{ width: size, height: size }}>
      {src && src !== failed ? (
        <img src={src} alt="" onError={() => setFailed(src)} />
      ) : (
        <Icon name="person" size={size / 2} />
      )}
    </span>
  );
}
