import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AiChatPageState } from './chat_state';
import { ChatHistory } from './conversation';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('document', { hidden: false });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const said = (words: string) => `data: ${JSON.stringify({ choices: [{ delta: { content: words } }] })}\n\n`;

/** Answers one after the other, each in pieces; the line breaks behind one that doesn't end. */
function answerWith(...answers: string[][]) {
  const fetch = vi.fn(async () => {
    const pieces = answers.shift()!;
    const pull = (control: ReadableStreamDefaultController) => {
      const piece = pieces.shift();
      if (piece) control.enqueue(new TextEncoder().encode(piece));
      else control.error(new TypeError('network error'));
    };
    return new Response(new ReadableStream({ pull }), { headers: { 'Content-Type': 'text/event-stream' } });
  });
  vi.stubGlobal('fetch', fetch);
  return fetch;
}

test('a question whose line broke is asked again, unless words have come or the user has stopped it', async () => {
  const state = new AiChatPageState(new ChatHistory());
  const outcome = () => [state.conversation.messages.at(-1)!.text, state.conversation.error];
  answerWith([], [said('宜静'), 'data: [DONE]\n\n']);
  void state.send('一');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(outcome()).toEqual(['宜静', undefined]);

  answerWith([said('宜')], [said('不宜'), 'data: [DONE]\n\n']);
  void state.send('二');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(outcome()).toEqual(['宜', '回答中断了，请重试']);

  const asked = answerWith([], [said('宜动'), 'data: [DONE]\n\n']);
  void state.send('三');
  await vi.advanceTimersByTimeAsync(500);
  state.stop();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([...outcome(), asked.mock.calls.length]).toEqual(['三', '已停止回答', 1]);
});
