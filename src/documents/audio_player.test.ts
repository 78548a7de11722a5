import { beforeEach, expect, test, vi } from 'vitest';
import { ToastService } from '../app/ui/toast';
import { AudioPlayer, formatMinutesSeconds } from './audio_player';

let elements: FakeAudio[];

class FakeAudio extends EventTarget {
  paused = true;
  currentTime = 0;
  duration = Number.POSITIVE_INFINITY; // as for some recordings until they are played

  constructor() {
    super();
    elements.push(this);
  }

  async play() {
    this.paused = false;
    this.fire('play');
  }

  pause() {
    this.paused = true;
    this.fire('pause');
  }

  fire(type: string, changes = {}) {
    Object.assign(this, changes).dispatchEvent(new Event(type));
  }
}

beforeEach(() => {
  elements = [];
  vi.stubGlobal('Audio', FakeAudio);
});

test('pauses on a second press, even while the recording is still loading, and when its page is closed', async () => {
  const player = new AudioPlayer({ id: 'a', kind: 'audio', url: 'https://example.org/a.mp3' });
  await Promise.all([player.togglePlayback(), player.togglePlayback()]);
  expect([elements.length, player.playing]).toEqual([1, false]);
  await player.togglePlayback();
  expect(player.playing).toBe(true);
  player.life.end();
  expect(elements[0].paused).toBe(true);
});

test('shows the progress of a recording, starts it over at its end, and can retry one that did not load', async () => {
  const error = vi.spyOn(ToastService, 'error').mockImplementation(() => {});
  const player = new AudioPlayer({
    id: 'a',
    kind: 'audio',
    url: 'https://example.org/a.mp3',
    duration: 60,
  });
  const shown = () => [player.playing, player.position, player.total, player.progress];
  vi.spyOn(FakeAudio.prototype, 'play').mockRejectedValueOnce(new Error('network'));
  await player.togglePlayback();
  expect([shown(), error.mock.calls]).toEqual([[false, 0, 60, 0], [['无法播放这段音频']]]);

  await player.togglePlayback();
  const [, audio] = elements;
  audio.fire('durationchange');
  audio.fire('timeupdate', { currentTime: 30 });
  expect(shown()).toEqual([true, 30, 60, 0.5]);
  audio.fire('durationchange', { duration: 40 });
  expect(shown()).toEqual([true, 30, 40, 0.75]);
  audio.fire('ended');
  expect([shown(), audio.currentTime]).toEqual([[false, 0, 40, 0], 0]);
  expect([0, 59.9, 61, 3725].map(formatMinutesSeconds)).toEqual([
    '00:00',
    '00:59',
    '01:01',
    '02:05',
  ]);
});
