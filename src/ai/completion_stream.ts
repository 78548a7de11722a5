import { isObject } from '../app/json';

/** Services send keep-alive data while they are thinking. */
export const ANSWER_INACTIVITY_TIMEOUT_MS = 90_000;

/** Error message for a conversation that exceeds the context length of the model. */
export const CONTEXT_LENGTH_EXCEEDED = '对话太长，请开始新对话';
const ANSWER_TRUNCATED = '回答太长，没有写完。可以发送“继续”';
const CONTENT_FILTERED = 'AI 服务中止了这个回答，请换个问法';
export const SERVICE_BUSY = 'AI 服务正忙，请稍后再试';
export const SERVICE_ERROR = 'AI 服务出错，请稍后再试';

/** Errors that would occur again on a retry. */
export const NON_RETRYABLE_ERRORS: readonly string[] = [
  CONTEXT_LENGTH_EXCEEDED,
  ANSWER_TRUNCATED,
  CONTENT_FILTERED,
];

/**
 * Finish reasons of a complete answer: stop, end_turn, eos_token. Unknown ones mean that the
 * service is overloaded.
 */
const NORMAL_FINISH_REASON = /^(stop|end|eos|complete|normal)/i;
const ERRORS_BY_FINISH_REASON = [
  [/length|max_tokens/i, ANSWER_TRUNCATED],
  [/filter|safety|sensitive/i, CONTENT_FILTERED],
] as const;

/** Services word errors differently. Our server already replaced some with the messages above. */
const ERRORS_BY_MESSAGE = [
  [/context.?(length|window|size)|(is|are) too long|input length/i, CONTEXT_LENGTH_EXCEEDED],
  [/inappropriate|content.?(filter|policy|exists risk)|sensitive/i, CONTENT_FILTERED],
  [/overload|rate.?limit|too many requests|busy/i, SERVICE_BUSY],
] as const;

export const serviceErrorText = (message: string): string =>
  ERRORS_BY_MESSAGE.find(
    ([pattern, error]) => pattern.test(message) || message.includes(error),
  )?.[1] ?? SERVICE_ERROR;

/** Some models write their reasoning first, between tags of their own. */
const REASONING = /^\s*(<think>.*?(<\/think>\s*|$))?/s;
export const stripReasoning = (answer: string) => answer.replace(REASONING, '');

/**
 * Shortens the text before an answer, since searching all of it for each chunk takes minutes. Of
 * the reasoning, only the end is needed: it may contain the end tag and the start of the answer.
 */
const shortenOpening = (opening: string) =>
  opening.replace(/\s+/g, ' ').replace(/^( ?<think>).*(.{16})$/s, '$1$2');

/** Decodes the stream of a chat-completion service, however it is split into chunks. */
export class CompletionStreamDecoder {
  /** Whether the service has finished. If the answer is incomplete, `error` is set. */
  isDone = false;
  /** Error message if the answer is incomplete. */
  error?: string;
  // An invalid byte affects one character, not the answer.
  private readonly textDecoder = new TextDecoder();
  private buffer = '';
  /** Text received so far, until the answer itself starts. */
  private opening?: string = '';

  constructor(private readonly onInvalidEvent: (error: unknown) => void = () => {}) {}

  /** Returns the text in the next bytes or, without any, what is left at the end of the stream. */
  decode(bytes?: Uint8Array): string {
    const text = bytes
      ? this.textDecoder.decode(bytes, { stream: true })
      : `${this.textDecoder.decode()}\n`;
    const lines = (this.buffer + text).split(/[\r\n]/);
    this.buffer = lines.pop()!;
    return lines.map((line) => this.decodeLine(line)).join('');
  }

  /** Some services send a complete answer or an error as JSON, but declare it as a stream. */
  private decodeLine(line: string): string {
    const data = /^(?:data: ?|(?={))(.*)/s.exec(line)?.[1];
    if (!data || this.isDone || this.error) return '';
    if (data === '[DONE]') this.isDone = true;
    else {
      try {
        return this.decodeEvent(JSON.parse(data));
      } catch (error) {
        this.onInvalidEvent(error);
      }
    }
    return '';
  }

  private decodeEvent(event: unknown): string {
    if (!isObject(event)) return '';
    if (event.error) this.error = serviceErrorText(JSON.stringify(event.error));
    const choice = Array.isArray(event.choices) ? event.choices[0] : undefined;
    const text = (choice?.delta ?? choice?.message)?.content;
    const reason = choice?.finish_reason;
    // Some services send null as a string.
    if (reason && reason !== 'null') this.finish(String(reason));
    return typeof text === 'string' ? this.skipReasoning(text) : '';
  }

  private finish(reason: string) {
    const error = ERRORS_BY_FINISH_REASON.find(([pattern]) => pattern.test(reason))?.[1];
    this.isDone = NORMAL_FINISH_REASON.test(reason) || error !== undefined;
    if (!NORMAL_FINISH_REASON.test(reason)) this.error = error ?? 'AI 服务没有写完这个回答，请重试';
  }

  private skipReasoning(text: string): string {
    if (this.opening === undefined) return text;
    this.opening += text;
    const answer = stripReasoning(this.opening);
    const isOpening = '<think>'.startsWith(answer); // empty, or possibly the start of the reasoning
    this.opening = isOpening ? shortenOpening(this.opening) : undefined;
    return isOpening ? '' : answer;
  }
}
