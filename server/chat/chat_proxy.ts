import { text as readText } from 'node:stream/consumers';
import { type Context, Hono } from 'hono';
import { createMiddleware } from 'hono/factory';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import {
  ANSWER_INACTIVITY_TIMEOUT_MS,
  CONTEXT_LENGTH_EXCEEDED,
  CompletionStreamDecoder,
  SERVICE_BUSY,
  serviceErrorText,
} from '../../src/ai/completion_stream';
import { isObject, type JsonObject, requireObject } from '../../src/app/json';
import { ApiResponse } from '../../src/app/net/api_response';
import { ApiError, toServerError } from '../errors';
import { limitBytes } from '../http/multipart_form';
import { limitBody, readBody } from '../http/requests';
import { parseUntrustedJson } from '../http/safe_json';
import { limitLargeBodies } from '../limits/large_bodies';
import type { RateLimiter } from '../limits/rate_limiter';
import { describeError, log } from '../log';
import type { ChatService } from '../settings';
import { answerToEventStream, relayAnswer } from './answer_stream';

const MAX_BODY_BYTES = 1_000_000; // a long conversation with a chart
const MAX_VALUES = 10_000; // two for each message, and a day of conversation has some hundreds
// Endless responses would exhaust the memory.
const MAX_ANSWER_BYTES = 10_000_000;
const MAX_PROFILE_BYTES = 1_000_000;

/** Options that are forwarded with a question. Model and key come from the settings. */
const FORWARDED_OPTIONS = ['stream', 'temperature', 'max_tokens'];

/**
 * Once the service has sent nothing for this long, the page times out or is about to. A request
 * that is aborted then counts as an error of the service, not as stopped by the user.
 */
const SERVICE_TIMEOUT_MS = ANSWER_INACTIVITY_TIMEOUT_MS - 10_000;

/**
 * Maximum length of the daily suggestion in tokens, and of its request in characters of JSON.
 * Requests within both don't count as questions.
 */
const SHORT_ANSWER_TOKENS = 50;
const SHORT_QUESTION_LENGTH = 1000;

/** Requests the user's profile from the built-in or a forwarded back end. */
type FetchProfile = (c: Context) => Promise<Response>;

/**
 * Forwards questions of signed-in users to the chat-completion service. Speaks the service's own
 * protocol, so that any client of it works here with an access token as its key. Relays the answer
 * chunk by chunk, and aborts the request to the service when the client disconnects.
 */
export function chatProxy(
  service: ChatService | undefined,
  fetchProfile: FetchProfile,
  rateLimiter: RateLimiter,
) {
  const routes = new Hono<{ Variables: { user: string } }>();
  routes.get('/', (c) => c.json({ ready: service !== undefined }));

  /**
   * Authenticates before the body is read: slow bodies of unauthenticated clients would delay other
   * requests.
   */
  const requireUser = createMiddleware<{ Variables: { user: string } }>(async (c, next) => {
    const profileText = await readResponse(await fetchProfile(c), MAX_PROFILE_BYTES);
    const body = requireObject(parseUntrustedJson(profileText));
    const { isSuccess, code, message, data } = ApiResponse.fromJson(body, (value) =>
      isObject(value) ? value : {},
    );
    if (!isSuccess) throw new ApiError(code, message);
    // The format depends on the back end.
    const profile = [data?.user_profile, data?.profile, data].find(isObject) ?? {};
    c.set('user', identifyUser(profile));
    await next();
  });
  const limitBodies = limitLargeBodies((c) => c.get('user'));

  routes.post(
    '/chat/completions',
    requireUser,
    limitBodies,
    limitBody(MAX_BODY_BYTES, CONTEXT_LENGTH_EXCEEDED),
    async (c) => {
      if (!service) throw new ApiError(503, 'AI 助手暂未开通');
      const question = parseQuestion(await readBody(c, MAX_VALUES));
      const subject = { user: c.get('user') };
      const isShort =
        isLengthUpTo(SHORT_ANSWER_TOKENS, question.max_tokens) &&
        JSON.stringify(question.messages).length <= SHORT_QUESTION_LENGTH;
      const action = isShort ? 'askShortQuestion' : 'askConsultant';
      await rateLimiter.consume(action, subject, 1, isShort ? undefined : service.questionsPerHour);
      return forwardQuestion(c, service, question, async () => {
        if (await rateLimiter.tryConsume('refundQuestion', subject)) {
          await rateLimiter.refund(action, subject);
        }
      });
    },
  );
  routes.all('*', (c) => errorResponse(c, { code: 404, message: '地址不存在' }));
  routes.onError((error, c) =>
    errorResponse(c, error instanceof ApiError ? error : toServerError(c, error)),
  );
  return routes;
}

/** Reports an error in the format of our own back end and in that of the protocol. */
function errorResponse(c: Context, { code, message }: Pick<ApiError, 'code' | 'message'>) {
  const status = code >= 400 && code < 600 ? code : 401; // other codes are about the session
  const body = { code, msg: message, error: { message, code: String(code) } };
  return c.json(body, status as ContentfulStatusCode, { 'Cache-Control': 'no-store' });
}

/**
 * Returns the key for the rate limits of a user: the phone number, if the back end sends it.
 * Counting by id would miss questions sent while an account is being deleted, so registering again
 * would reset the limit.
 */
const identifyUser = ({ phone, id, user_id }: JsonObject) =>
  String(/^\d{11}$/.test(String(phone)) ? phone : (id ?? user_id));

/**
 * Whether a length is limited to `max`. Services take null and similar values for no limit at all.
 */
const isLengthUpTo = (max: number, length: unknown) =>
  typeof length === 'number' && length > 0 && length <= max;

function parseQuestion(body: JsonObject): JsonObject {
  const { messages } = body;
  if (!Array.isArray(messages) || !messages.length) {
    throw new ApiError(400, '请求格式不正确：messages');
  }
  const forwardedOptions = FORWARDED_OPTIONS.filter((name) => name in body).map((name) => [
    name,
    body[name],
  ]);
  return { messages: messages.map(textMessage), ...Object.fromEntries(forwardedOptions) };
}

/**
 * Accepts text only: the service would fetch an image URL, perhaps from a network that only it can
 * reach.
 */
function textMessage(message: unknown) {
  const { role, content } = isObject(message) ? message : {};
  const parts = Array.isArray(content)
    ? content.map((part) => part?.type === 'text' && part.text)
    : [content];
  if (typeof role !== 'string' || !parts.every((part) => typeof part === 'string')) {
    throw new ApiError(400, '只能发送文字');
  }
  return { role, content: parts.join('\n') };
}

/**
 * Forwards a question. Calls `onFailure` if the service gives no complete answer. An answer that
 * the user stops counts.
 */
async function forwardQuestion(
  c: Context,
  { host, key, model }: ChatService,
  question: JsonObject,
  onFailure: () => Promise<void>,
) {
  const { signal } = c.req.raw;
  let lastActivity = performance.now();
  const reportFailure = async (reason: string, isAborted = signal.aborted) => {
    const isStoppedByUser = isAborted && performance.now() - lastActivity < SERVICE_TIMEOUT_MS;
    if (isStoppedByUser) return;
    log(`The AI service ${host} ${reason}`);
    await onFailure();
  };
  const response = await fetch(`${host}/chat/completions`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...(key && { Authorization: `Bearer ${key}` }) },
    body: JSON.stringify({ model, ...question }),
    signal,
    redirect: 'error',
  }).catch(async (error) => {
    await reportFailure(`does not respond: ${describeError(error)}`);
    throw new ApiError(502, 'AI 服务暂时无法连接，请稍后再试');
  });
  // Some services ignore `stream`.
  const isJson = /json/.test(response.headers.get('Content-Type') ?? '');
  if (response.ok && question.stream === true && !isJson && response.body) {
    const onActivity = () => {
      lastActivity = performance.now();
    };
    const onIncomplete = (reason: string, isAborted?: boolean) =>
      reportFailure(`ended its answer early: ${reason}`, isAborted);
    return eventStreamResponse(relayAnswer(response.body, onActivity, onIncomplete));
  }

  const text = await readResponse(response, MAX_ANSWER_BYTES).catch(describeError);
  if (!response.ok) {
    await reportFailure(`responded with status ${response.status}`);
    throw toApiError(response.status, text);
  }
  const events = answerToEventStream(text);
  if (!new CompletionStreamDecoder().decode(Buffer.from(events)).trim()) {
    await reportFailure('returned an empty answer');
    throw toApiError(response.status, text);
  }
  if (question.stream === true) return eventStreamResponse(events);
  return c.body(text, 200, { ...NO_STORE, 'Content-Type': 'application/json' });
}

/** Returns the body of a response. Throws if it has more than `maxBytes`. */
const readResponse = ({ body }: Response, maxBytes: number) =>
  readText(limitBytes(maxBytes, (body ?? []) as AsyncIterable<Buffer>, 'too long'));

const NO_STORE = { 'Cache-Control': 'no-store' };

const eventStreamResponse = (body: BodyInit) =>
  new Response(body, {
    headers: {
      'Content-Type': 'text/event-stream; charset=utf-8',
      'X-Accel-Buffering': 'no', // keeps a reverse proxy from buffering the stream
      ...NO_STORE,
    },
  });

function toApiError(status: number, reason: string) {
  if (status === 401 || status === 403) return new ApiError(502, 'AI 助手暂时无法使用，请稍后再试');
  if (status === 402) return new ApiError(429, 'AI 服务的额度已用完，请稍后再试');
  if (status === 413) return new ApiError(413, CONTEXT_LENGTH_EXCEEDED);
  if ([429, 503, 529].includes(status)) return new ApiError(429, SERVICE_BUSY);
  const message = serviceErrorText(reason);
  if (message === CONTEXT_LENGTH_EXCEEDED) return new ApiError(413, message);
  return new ApiError(message === SERVICE_BUSY ? 429 : 502, message);
}
