import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ERROR_CODES } from '../app/net/error_codes';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import type { ChartAttachment } from '../charts/chart_page/chart_navigation';
import { ChartRecord } from '../charts/records/chart_record';
import { ShuShuType } from '../charts/records/shu_shu_type';
import { AiChatPageState } from './chat_state';
import { UserConversations } from './conversation';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false }));
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const eventOf = (words: string) =>
  `data: ${JSON.stringify({ choices: [{ delta: { content: words } }] })}\n\n`;

const END = 'data: [DONE]\n\n';
/** At this point of an answer, the service thinks until it is aborted. */
const PAUSE = '';

/** Streams a response per request. The connection is lost after an answer without an end marker. */
function answerWith(...answers: string[][]) {
  const fetch = vi.fn(async (_url: string, { signal }: RequestInit) => {
    const chunks = answers.shift()!;
    const pull = (control: ReadableStreamDefaultController) => {
      const chunk = chunks.shift();
      if (chunk === PAUSE) {
        return new Promise<void>((_, reject) => signal!.addEventListener('abort', reject));
      }
      if (chunk) control.enqueue(new TextEncoder().encode(chunk));
      else control.error(new TypeError('network error'));
      return undefined;
    };
    return new Response(new ReadableStream({ pull }), {
      headers: { 'Content-Type': 'text/event-stream' },
    });
  });
  vi.stubGlobal('fetch', fetch);
  return fetch;
}

test('retries a question after a lost connection, unless part of the answer has arrived or the user stops it', async () => {
  const state = new AiChatPageState(new UserConversations());
  const outcome = () => {
    expect([state.busy, state.isThinking]).toEqual([false, false]);
    return [state.conversation.messages.at(-1)!.text, state.conversation.error];
  };
  answerWith([], [eventOf('宜静'), END]);
  void state.send('一');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(outcome()).toEqual(['宜静', undefined]);

  answerWith([eventOf('宜')], [eventOf('不宜'), END]);
  void state.send('二');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(outcome()).toEqual(['宜', '回答中断了，请重试']);

  const fetch = answerWith([], [eventOf('宜动'), END]);
  void state.send('三');
  await vi.advanceTimersByTimeAsync(500);
  state.stop();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([...outcome(), fetch.mock.calls.length]).toEqual(['三', '已停止回答', 1]);
});

test('stops an answer when another conversation is opened, and deletes only the given one', async () => {
  const state = new AiChatPageState(new UserConversations());
  const send = (text: string) => {
    expect([state.busy, state.canSend]).toEqual([false, false]);
    state.setText(text);
    expect(state.canSend).toBe(true);
    for (let tap = 0; tap < 2; tap++) void state.send(text);
    return vi.advanceTimersByTimeAsync(100);
  };
  answerWith([eventOf('宜'), PAUSE], [eventOf('静'), PAUSE]);
  await send('一');
  const first = state.conversation;
  expect([state.busy, state.isThinking, state.text, first.messages.at(-1)!.text]).toEqual([
    true,
    false,
    '',
    '宜',
  ]);
  state.startNewConversation();
  await send('二');
  expect([state.busy, first.error, first.messages.length]).toEqual([true, '已停止回答', 2]);
  const second = state.conversation;
  expect(second.messages.map(({ text }) => text)).toEqual(['二', '静']);

  state.deleteConversation(first);
  expect([state.busy, state.conversation, state.conversations]).toEqual([true, second, [second]]);
  state.deleteConversation(second);
  expect([state.busy, state.conversation.messages, state.conversations]).toEqual([false, [], []]);
});

const CHART_FIELDS = {
  shuShuType: ShuShuType.liuYao,
  qiGuaTime: LocalDateTime.of(2024, 5, 1),
  paiPanParams: {},
};

test('sends a chart once, and carries it over to a new conversation if the old one is too long', async () => {
  const chart = { record: new ChartRecord(CHART_FIELDS), prompt: '主卦：泰' };
  const state = new AiChatPageState(new UserConversations());
  state.setAttachedChart(chart);
  expect(state.canSend).toBe(true); // even without a question
  answerWith([eventOf('宜'), eventOf('静'), END], [END]);
  await state.send();
  const first = state.conversation;
  const { messages, error } = first;
  expect([state.attachedChart, messages.map(({ text }) => text), error]).toEqual([
    undefined,
    ['', '宜静'],
    undefined,
  ]);
  await state.send('再问');
  expect(first.error).toBe('抱歉，我遇到了问题，请稍后再试。'); // an empty answer
  vi.stubGlobal('fetch', async () =>
    Response.json({ code: 400, message: '对话太长，请开始新对话' }),
  );
  await state.send('何时？');
  state.startNewConversation();
  expect([state.text, state.attachedChart, state.conversation.messages]).toEqual([
    '何时？',
    chart,
    [],
  ]);
  state.loadConversation(first);
  expect([state.conversation, state.conversations]).toEqual([first, [first]]);
});

test('restores a question with its chart after the tab was closed, whether it was not sent or not answered', async () => {
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  const open = async (chart?: ChartAttachment) => {
    const state = new AiChatPageState(new UserConversations(), chart);
    void state.start();
    await vi.advanceTimersByTimeAsync(1000);
    return state;
  };
  const close = async ({ life }: AiChatPageState) => {
    life.end();
    await vi.advanceTimersByTimeAsync(100);
  };
  const entered = ({ text, attachedChart }: AiChatPageState) => [
    text,
    attachedChart?.prompt,
    attachedChart?.record.qiGuaTime,
  ];
  const expected = ['何时可以？', '主卦：泰', CHART_FIELDS.qiGuaTime];
  const first = await open({ record: new ChartRecord(CHART_FIELDS), prompt: '主卦：泰' });
  first.setText('何时可以？');
  await close(first);
  const anotherChart = new ChartRecord({ ...CHART_FIELDS, id: 'another' });
  const aboutAnother = await open({ record: anotherChart, prompt: '主卦：否' });
  expect(entered(aboutAnother)[0]).toBe('');
  await close(aboutAnother);
  const second = await open();
  expect(entered(second)).toEqual(expected);
  void second.send();
  await vi.advanceTimersByTimeAsync(1000);
  await close(second);
  const third = await open();
  expect(entered(third)).toEqual(expected);

  answerWith([eventOf('宜'), END]);
  void third.send();
  await vi.advanceTimersByTimeAsync(1000);
  await close(third);
  const last = await open();
  expect(entered(last)).toEqual(['', undefined, undefined]);
  await close(last);
});

const rejectWith =
  (message: string, code = 500) =>
  () =>
    Response.json({ code, message });

test.each([
  [
    'the network fails',
    () => Promise.reject(new TypeError()),
    '发生了网络错误，请检查网络连接。',
    true,
  ],
  [
    'the session has expired',
    rejectWith('expired', ERROR_CODES.sessionExpired),
    '登录已失效，问题没有送达',
    true,
  ],
  ['the service is busy', rejectWith('AI 服务正忙，请稍后再试'), 'AI 服务正忙，请稍后再试', true],
  ['the service fails', rejectWith('Bad gateway'), '抱歉，我遇到了问题，请稍后再试。', true],
  [
    'the conversation is too long',
    rejectWith('对话太长，请开始新对话'),
    '对话太长，请开始新对话',
    false,
  ],
])(
  'when %s in the background, reports it and retries only if that can help',
  async (_, respond, error, isRetried) => {
    const state = new AiChatPageState(new UserConversations());
    vi.stubGlobal('fetch', async () => respond());
    void state.start();
    void state.send('一');
    const setHidden = (hidden: boolean) =>
      Object.assign(document, { hidden }).dispatchEvent(new Event('visibilitychange'));
    setHidden(true);
    await vi.advanceTimersByTimeAsync(10_000);
    expect([state.conversation.error, state.isThinking]).toEqual([error, false]);
    setHidden(false);
    expect([state.conversation.error, state.isThinking]).toEqual(
      isRetried ? [undefined, true] : [error, false],
    );
    await vi.advanceTimersByTimeAsync(10_000);
    setHidden(false);
    expect(state.isThinking).toBe(false); // a second failure is left to the user
    state.life.end();
  },
);

test.each([
  ['has no chat service', () => Response.json({ ready: false }), true],
  ['has one', () => Response.json({ ready: true }), false],
  ['is unreachable', () => Promise.reject(new TypeError('Failed to fetch')), false],
])(
  'accepts questions unless the server has no chat service: it %s',
  async (_name, respond, isUnavailable) => {
    vi.stubGlobal('fetch', async () => respond());
    const state = new AiChatPageState(new UserConversations());
    void state.start();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(state.isUnavailable).toBe(isUnavailable);
    state.life.end();
  },
);
