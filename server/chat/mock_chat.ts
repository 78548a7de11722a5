/*
 * Runs a local chat-completion server for tests or, when executed directly, for trying the
 * application. Each request is parsed into a question, recorded in `questions` and handed to the
 * current `answer` function, which writes the response itself. `sendAnswer` builds on
 * `startStream` and `answerEvent`, which an answer function can also call directly to control the
 * stream.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

/**
 * Starts a small HTTP service that speaks the chat-completion protocol. It echoes what it receives,
 * which shows what a real service would get. Tests pass their own answers.
 */
export async function startMockChat({
  port = 0,
  answer = echo,
}: {
  port?: number;
  answer?: Answer;
} = {}) {
  const questions: ChatQuestion[] = [];
  // The handler looks up `chat.answer` for each request, so assigning another function takes
  // effect without a restart.
  const chat = {
    answer,
    questions,
    url: '',
    // Resolves only once open connections have ended, so an unfinished answer delays it.
    stop: () => new Promise((stopped) => server.close(stopped)),
  };
  const server = createServer(async (request, response) => {
    const question = await readQuestion(request, response);
    questions.push(question);
    await chat.answer(question, response);
  });
  await new Promise<void>((listening) => server.listen(port, listening));
  // Port 0 lets the system pick a free port, which is known only after listening has begun.
  chat.url = `http://localhost:${(server.address() as AddressInfo).port}`;
  return chat;
}

export type MockChat = Awaited<ReturnType<typeof startMockChat>>;
type Answer = (question: ChatQuestion, response: ServerResponse) => unknown;

export interface ChatQuestion {
  path?: string;
  key?: string;
  model: string;
  stream?: boolean;
  messages: { role: string; content: string }[];
  /** Whether the client disconnected before the answer was complete. */
  readonly wasAborted: boolean;
}

async function readQuestion(
  request: IncomingMessage,
  response: ServerResponse,
): Promise<ChatQuestion> {
  const body = Buffer.concat(await request.toArray()).toString();
  // The body is spread first, so its fields can't replace the path, the key or the getter.
  return {
    ...JSON.parse(body),
    path: request.url,
    key: request.headers.authorization,
    // Evaluated at each access, as the outcome is unknown when the question is recorded. A
    // response is also destroyed after a normal end, hence the second condition.
    get wasAborted() {
      return response.destroyed && !response.writableFinished;
    },
  };
}

/** Sends an answer in chunks, or as a whole if no stream was requested. */
export async function sendAnswer(
  question: ChatQuestion,
  response: ServerResponse,
  chunks: Iterable<string>,
  delayMs = 0,
) {
  if (!question.stream) {
    const message = { role: 'assistant', content: [...chunks].join('') };
    response.writeHead(200, { 'Content-Type': 'application/json' });
    response.end(
      JSON.stringify({
        object: 'chat.completion',
        choices: [{ index: 0, message, finish_reason: 'stop' }],
      }),
    );
    return;
  }
  startStream(response);
  for (const chunk of chunks) {
    // The client may disconnect during a pause.
    if (response.destroyed) return;
    response.write(answerEvent(chunk));
    if (delayMs) await pause(delayMs);
  }
  response.end('data: [DONE]\n\n');
}

/**
 * Flushing sends the headers before there is a first chunk.
 */
export const startStream = (response: ServerResponse) =>
  response.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8' }).flushHeaders();

export const answerEvent = (content: string) =>
  `data: ${JSON.stringify({ object: 'chat.completion.chunk', choices: [{ index: 0, delta: { content } }] })}\n\n`;

function echo(question: ChatQuestion, response: ServerResponse) {
  const text = `这里是试用服务：它不会解读，只复述收到的内容。\n\n\`\`\`\n${question.messages.at(-1)?.content}\n\`\`\``;
  // With the `u` flag, a chunk of up to four characters never splits a surrogate pair; `s` keeps
  // line breaks.
  return sendAnswer(question, response, text.match(/.{1,4}/gsu) ?? [], 20);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const { url } = await startMockChat({ port: Number(process.env.PORT) || 8090 });
  console.log(
    `The sample chat service runs at ${url}. Start the application with CHAT_HOST=${url}`,
  );
}
