import styles from './avatar.module.css';
import { Icon } from './icon';
import { useImageError } from './use_image_error';

/** A user's round avatar. Falls back to an icon if there is none, or if it can't be loaded. */
export function Avatar({ src, size }: { src?: string; size: number }) {
  const [isBroken, onError] = useImageError(src);
  return (
    <span className={styles.avatar} style={{ width: size, height: size }}>
      {src && !isBroken ? (
        <img src={src} alt="" loading="lazy" onError={onError} />
      ) : (
        <Icon name="person" size={size / 2} />
      )}
    </span>
  );
}
