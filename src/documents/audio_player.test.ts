import { expect, test, vi } from 'vitest';
import { AudioPlayer } from './audio_player';

test('pauses on a second press, even while the recording is still loading, and when its page is closed', async () => {
  const players: FakeAudio[] = [];
  class FakeAudio extends EventTarget {
    paused = true;
    constructor() {
      super();
      players.push(this);
    }
    async play() {
      this.paused = false;
      this.dispatchEvent(new Event('play'));
    }
    pause() {
      this.paused = true;
      this.dispatchEvent(new Event('pause'));
    }
  }
  vi.stubGlobal('Audio', FakeAudio);
  const player = new AudioPlayer({ id: 'a', kind: 'audio', url: 'https://example.org/a.mp3' });
  await Promise.all([player.togglePlayback(), player.togglePlayback()]);
  expect([players.length, player.playing]).toEqual([1, false]);
  await player.togglePlayback();
  expect(player.playing).toBe(true);
  player.life.end();
  expect(players[0].paused).toBe(true);
});
