import { afterEach, expect, test, vi } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { copyText } from './copy_text';
import { currentPosition, lastKnownPosition } from './geolocation';
import { openExternalUrl } from './open_external_url';
import { heldLocks, holdLock, withTabLock } from './tab_locks';
import { chinaTimeLabel, timeStandardLabel } from './time_standard_label';
import { authorizeWechat, isWechatInstalled } from './wechat';

afterEach(() => vi.unstubAllGlobals());

test('finds WeChat only where a test simulates it', async () => {
  const storage = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: (key: string) => storage.get(key) ?? null });
  expect(await isWechatInstalled()).toBe(false);
  storage.set('wechat', 'anna');
  expect([await isWechatInstalled(), await authorizeWechat('login')]).toEqual([
    true,
    { errCode: 0, code: 'test-anna' },
  ]);
});

interface Circumstances {
  isSecure?: boolean;
  permission?: string;
  error?: number;
}

test.each<[reason: string | undefined, Circumstances]>([
  ['insecure', { isSecure: false }],
  ['blocked', { permission: 'denied' }],
  ['denied', { error: 1 }],
  ['unavailable', { error: 2 }],
  ['timeout', { error: 3 }],
  [undefined, { permission: 'prompt' }],
])(
  'reports why there is no position: %s',
  async (reason, { isSecure = true, permission = 'granted', error = 0 }) => {
    const coords = { latitude: 31, longitude: 121, accuracy: 5 };
    const position = { latitude: 31, longitude: 121 };
    vi.stubGlobal('isSecureContext', isSecure);
    vi.stubGlobal('navigator', {
      permissions: { query: async () => ({ state: permission }) },
      geolocation: {
        getCurrentPosition: (
          onSuccess: (found: object) => void,
          onError: (found: object) => void,
        ) => (error ? onError({ code: error }) : onSuccess({ coords })),
      },
    });
    const found = await currentPosition(1000).catch((failure) => failure.reason);
    expect([found, await lastKnownPosition()]).toEqual([
      reason ?? position,
      error ? undefined : position,
    ]);
  },
);

test('copies a text by the clipboard, or reports that the browser prevents it', async () => {
  const writeText = vi
    .fn()
    .mockResolvedValueOnce(undefined)
    .mockRejectedValueOnce(new Error('denied'));
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  expect([await copyText('甲'), await copyText('乙'), writeText.mock.calls]).toEqual([
    true,
    false,
    [['甲'], ['乙']],
  ]);
});

test('opens only web pages outside the application, which can not access it', () => {
  const open = vi.fn();
  vi.stubGlobal('window', { open });
  const urls = ['https://a.b/c', 'http://a.b', 'javascript:alert(1)', 'file:///a', 'a.b'];
  expect(urls.map(openExternalUrl)).toEqual([true, true, false, false, false]);
  expect(open.mock.calls.map(([url, , features]) => `${url} ${features}`)).toEqual([
    'https://a.b/c noopener',
    'http://a.b/ noopener',
  ]);
});

test('labels times in China where the clock of the device shows others', () => {
  const clock = LocalDateTime.parse('2024-05-01 10:00');
  const solarTime = LocalDateTime.parse('2024-05-01 09:50').asSolarTimeAt(clock);
  const labels = [-480, -540].map((offset) => {
    vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(offset);
    return [chinaTimeLabel(), timeStandardLabel(clock), timeStandardLabel(solarTime)];
  });
  vi.restoreAllMocks();
  expect(labels).toEqual([
    ['', '', '真太阳时'],
    ['北京时间', '北京时间', '真太阳时'],
  ]);
});

test('knows the locks of other tabs, and releases its own', async () => {
  const held = new Set(['other tab']);
  const request = vi.fn(async (name: string, task: () => Promise<unknown>) => {
    held.add(name);
    return task().finally(() => held.delete(name));
  });
  const query = async () => ({ held: [...held].map((name) => ({ name })) });
  vi.stubGlobal('navigator', { locks: { request, query } });
  const release = holdLock('draft');
  expect(new Set(await heldLocks())).toEqual(new Set(['draft', 'other tab']));
  release();
  await Promise.resolve();
  expect(await withTabLock('tokens', async () => [...held])).toEqual(['other tab', 'tokens']);
  expect(await heldLocks()).toEqual(['other tab']);
});
