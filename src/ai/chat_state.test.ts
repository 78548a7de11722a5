import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AiChatPageState } from './chat_state';
import { UserConversations } from './conversation';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('document', { hidden: false });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const eventOf = (words: string) => `data: ${JSON.stringify({ choices: [{ delta: { content: words } }] })}\n\n`;

/** Streams a response per request. The connection is lost after an answer without an end marker. */
function answerWith(...answers: string[][]) {
  const fetch = vi.fn(async () => {
    const chunks = answers.shift()!;
    const pull = (control: ReadableStreamDefaultController) => {
      const chunk = chunks.shift();
      if (chunk) control.enqueue(new TextEncoder().encode(chunk));
      else control.error(new TypeError('network error'));
    };
    return new Response(new ReadableStream({ pull }), { headers: { 'Content-Type': 'text/event-stream' } });
  });
  vi.stubGlobal('fetch', fetch);
  return fetch;
}

test('retries a question after a lost connection, unless part of the answer has arrived or the user stops it', async () => {
  const state = new AiChatPageState(new UserConversations());
  const outcome = () => [state.conversation.messages.at(-1)!.text, state.conversation.error];
  answerWith([], [eventOf('宜静'), 'data: [DONE]\n\n']);
  void state.send('一');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(outcome()).toEqual(['宜静', undefined]);

  answerWith([eventOf('宜')], [eventOf('不宜'), 'data: [DONE]\n\n']);
  void state.send('二');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(outcome()).toEqual(['宜', '回答中断了，请重试']);

  const fetch = answerWith([], [eventOf('宜动'), 'data: [DONE]\n\n']);
  void state.send('三');
  await vi.advanceTimersByTimeAsync(500);
  state.stop();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([...outcome(), fetch.mock.calls.length]).toEqual(['三', '已停止回答', 1]);
});
