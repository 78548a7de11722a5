import { observer } from 'mobx-react-lite';
import { Icon } from '../app/ui/icon';
import { useScreen } from '../app/ui/use_screen';
import styles from './audio_block.module.css';
import { AudioPlayer, formatMinutesSeconds } from './audio_player';
import type { AudioBlock } from './blocks';

export const AudioBlockPlayer = observer(function AudioBlockPlayer({
  block,
}: {
  block: AudioBlock;
}) {
  const player = useScreen(() => new AudioPlayer(block));
  return (
    <div className={styles.card}>
      <button
        type="button"
        className={styles.play}
        aria-label={player.playing ? '暂停' : '播放'}
        onClick={player.togglePlayback}
      >
        <Icon name={player.playing ? 'pause' : 'play'} size={22} />
      </button>
      <div className={styles.text}>
        {block.caption && <p>{block.caption}</p>}
        <div className={styles.track}>
          <i style={{ width: `${player.progress * 100}%` }} />
        </div>
        <small>
          <span>{formatMinutesSeconds(player.position)}</span>
          <span>{formatMinutesSeconds(player.total)}</span>
        </small>
      </div>
    </div>
  );
});
