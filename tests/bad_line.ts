import { createServer, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

/** What a line does to a request: it ends, gives no answer, loses the answer, or somebody in between answers. */
export type Fault = 'cut' | 'hangs' | 'answer lost' | 'foreign page';

/** A line to the application, on which requests can go wrong. */
export interface BadLine {
  url: string;
  /** Lets requests whose address matches go wrong until it is told otherwise: always, or the first time only. */
  spoil(fault?: Fault, address?: RegExp, isOnce?: boolean): void;
  /** How many requests went wrong since then. */
  spoilt: number;
  close(): void;
}

/** Within the answer: browsers themselves send a request again when its line ends without any. */
const breakOff = (answer: ServerResponse) =>
  answer.writeHead(200, { 'Content-Length': 100 }).write('{', () => answer.destroy());

export async function openBadLine(application: string): Promise<BadLine> {
  let spoiling: { fault: Fault; address: RegExp; isOnce: boolean } | undefined;
  const spoilt = new Set<string>();
  const server = createServer((asked, answer) => {
    const name = `${asked.method} ${asked.url}`;
    const isMeant = spoiling?.address.test(name) && !(spoiling.isOnce && spoilt.has(name));
    const fault = isMeant ? spoiling?.fault : undefined;
    if (fault) line.spoilt++;
    if (fault) spoilt.add(name);
    if (fault === 'hangs') return;
    if (fault === 'cut') return breakOff(answer);
    if (fault === 'foreign page') {
      asked.resume();
      return answer.writeHead(200, { 'Content-Type': 'text/html' }).end('<h1>Welcome to our free WiFi</h1>');
    }
    const { method, headers, url } = asked;
    const onward = request(application + url, { method, headers }, (reply) => {
      if (fault === 'answer lost') return breakOff(answer);
      answer.writeHead(reply.statusCode!, reply.headers);
      reply.pipe(answer);
    });
    onward.on('error', () => answer.destroy());
    asked.on('close', () => asked.complete || onward.destroy());
    asked.pipe(onward);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const line: BadLine = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    spoilt: 0,
    spoil(fault, address = /./, isOnce = false) {
      spoiling = fault && { fault, address, isOnce };
      spoilt.clear();
      line.spoilt = 0;
    },
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
  return line;
}
