import { firstCharacters } from '../truncate';
import styles from './avatar.module.css';
import { Icon } from './icon';
import { useImageError } from './use_image_error';

interface AvatarProps {
  src?: string;
  size: number;
  /** If set, its first character is shown instead of an icon. */
  name?: string;
}

/** A user's round avatar. Falls back to an icon if there is none, or if it can't be loaded. */
export function Avatar({ src, size, name }: AvatarProps) {
  const [isBroken, onError] = useImageError(src);
  return (
    <span className={styles.avatar} style={{ width: size, height: size }}>
      {src && !isBroken ? (
        <img src={src} alt="" loading="lazy" onError={onError} />
      ) : name ? (
        <b aria-hidden style={{ fontSize: Math.max(12, size * 0.4) }}>
          {firstCharacters(name, 1).toUpperCase()}
        </b>
      ) : (
        <Icon name="person" size={size / 2} />
      )}
    </span>
  );
}
