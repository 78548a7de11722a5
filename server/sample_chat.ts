import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

/**
 * A small service that speaks the chat-completion protocol over real http. It understands nothing and repeats what it
 * was told, which shows what a real service would get. Tests give it an answer of their own.
 */
export async function startSampleChat({ port = 0, answer = repeat }: { port?: number; answer?: Answer } = {}) {
  const questions: ChatQuestion[] = [];
  const chat = { answer, questions, url: '', stop: () => new Promise((stopped) => server.close(stopped)) };
  const server = createServer(async (request, reply) => {
    const question = await readQuestion(request, reply);
    questions.push(question);
    await chat.answer(question, reply);
  });
  await new Promise<void>((listening) => server.listen(port, listening));
  chat.url = `http://localhost:${(server.address() as AddressInfo).port}`;
  return chat;
}

export type SampleChat = Awaited<ReturnType<typeof startSampleChat>>;
type Answer = (question: ChatQuestion, reply: ServerResponse) => unknown;

export interface ChatQuestion {
  path?: string;
  key?: string;
  model: string;
  stream?: boolean;
  messages: { role: string; content: string }[];
  /** Whether the asking side has left before the answer was complete. */
  readonly wasLeft: boolean;
}

async function readQuestion(request: IncomingMessage, reply: ServerResponse): Promise<ChatQuestion> {
  const body = Buffer.concat(await request.toArray()).toString();
  return {
    ...JSON.parse(body),
    path: request.url,
    key: request.headers.authorization,
    get wasLeft() {
      return reply.destroyed && !reply.writableFinished;
    },
  };
}

/** Answers piece by piece, or at once when no stream was asked for. */
export async function say(question: ChatQuestion, reply: ServerResponse, pieces: Iterable<string>, wait = 0) {
  if (!question.stream) {
    const message = { role: 'assistant', content: [...pieces].join('') };
    reply.writeHead(200, { 'Content-Type': 'application/json' });
    reply.end(JSON.stringify({ object: 'chat.completion', choices: [{ index: 0, message, finish_reason: 'stop' }] }));
    return;
  }
  startStream(reply);
  for (const piece of pieces) {
    if (reply.destroyed) return;
    reply.write(eventOf(piece));
    if (wait) await pause(wait);
  }
  reply.end('data: [DONE]\n\n');
}

export const startStream = (reply: ServerResponse) =>
  reply.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8' }).flushHeaders();

export const eventOf = (content: string) =>
  `data: ${JSON.stringify({ object: 'chat.completion.chunk', choices: [{ index: 0, delta: { content } }] })}\n\n`;

function repeat(question: ChatQuestion, reply: ServerResponse) {
  const text = `这里是试用服务：它不会解读，只复述收到的内容。\n\n\`\`\`\n${question.messages.at(-1)?.content}\n\`\`\``;
  return say(question, reply, text.match(/.{1,4}/gsu) ?? [], 20);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const { url } = await startSampleChat({ port: Number(process.env.PORT) || 8090 });
  console.log(`The sample chat service runs at ${url}. Start the application with CHAT_HOST=${url}`);
}
