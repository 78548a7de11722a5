import styles from './avatar.module.css';
import { Icon } from './icon';
import { useImageError } from './use_image_error';

/** The round picture of a user; a person where there is none, or where it can't be loaded. */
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
