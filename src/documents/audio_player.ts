import { runInAction } from 'mobx';
import { Lifetime } from '../app/lifetime';
import { log } from '../app/log';
import { observe } from '../app/observe';
import { ToastService } from '../app/ui/toast';
import { twoDigits } from '../calendar_core/core/numbers';
import type { AudioBlock } from './blocks';
import { resolveMediaUrl } from './media_url';

/** Plays an audio block. The file is loaded on the first play. */
export class AudioPlayer {
  playing = false;
  /** In seconds, like `total`. */
  position = 0;
  total: number;
  readonly life = new Lifetime();
  private player?: Promise<HTMLAudioElement>;

  constructor(private readonly block: AudioBlock) {
    this.total = block.duration && block.duration > 0 ? block.duration : 0;
    observe(this);
  }

  get progress() {
    return Math.min(1, this.position / Math.max(1, this.total));
  }

  async togglePlayback() {
    try {
      this.player ??= this.load();
      const player = await this.player;
      if (!player.paused) player.pause();
      else if (!this.life.ended) await player.play();
    } catch (error) {
      if ((error as Error).name === 'AbortError') return; // paused before playback began
      this.player = undefined;
      runInAction(() => (this.playing = false));
      log.warn('播放音频失败', error);
      ToastService.error('无法播放这段音频');
    }
  }

  private async load(): Promise<HTMLAudioElement> {
    const url = await resolveMediaUrl(this.block.url);
    if (!url) throw new Error('audio file not found');
    const player = new Audio(url);
    const on = (type: string, handler: () => void) =>
      this.life.listen(player, type, () => runInAction(handler));
    on('play', () => (this.playing = true));
    on('pause', () => (this.playing = false));
    on('timeupdate', () => (this.position = player.currentTime));
    on('durationchange', () => {
      if (Number.isFinite(player.duration)) this.total = player.duration;
    });
    on('ended', () => {
      this.playing = false;
      this.position = 0;
      player.currentTime = 0;
    });
    this.life.onEnd(() => player.pause());
    return player;
  }
}

/** Formats minutes and seconds, without hours. */
export function formatMinutesSeconds(seconds: number): string {
  const minutes = Math.floor(seconds / 60) % 60;
  return `${twoDigits(minutes)}:${twoDigits(Math.floor(seconds) % 60)}`;
}
