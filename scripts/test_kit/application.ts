import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type MockChat, startMockChat } from '../../server/chat/mock_chat';
import { startServer } from '../../server/server';

export interface Application {
  url: string;
  /** The last SMS code sent to a phone number. */
  smsCode(phone: string): string;
  /** The text of the last captcha. */
  captcha(): string;
  /** Mock of the chat service that the AI consultant uses. */
  chat: MockChat;
  stop(): Promise<void>;
}

/** Starts the real server on a free port, with the built application and an empty data folder. */
export async function startApplication(): Promise<Application> {
  const dataFolder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  const lines: string[] = [];
  const chat = await startMockChat();
  const settings = {
    port: 0,
    dataFolder,
    webFolder: process.env.WEB_FOLDER ?? 'dist/web',
    hosts: {},
    wechatTest: true,
    chat: { host: chat.url, key: 'secret', model: 'sage', questionsPerHour: 100 },
  };
  const server = await startServer(settings, (line) => lines.push(line));
  return {
    url: server.url,
    smsCode(phone) {
      const line = lines.findLast((text) => text.includes(phone));
      return line?.match(/\d{6}$/)?.[0] ?? '';
    },
    chat,
    captcha: () => lines.findLast((line) => line.startsWith('Captcha'))?.slice(-4) ?? '',
    async stop() {
      await server.stop();
      await chat.stop();
      rmSync(dataFolder, { recursive: true, force: true });
    },
  };
}
