import { createServer, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

/** What a line does to a request: it ends, gives no answer, loses the answer, or somebody in between answers. */
export type NetworkFault = 'cut' | 'hangs' | 'answer lost' | 'foreign page';

/** A line to the application, on which requests can go wrong. */
export interface FlakyProxy {
  url: string;
  /** Lets requests whose address matches go wrong until it is told otherwise: always, or the first time only. */
  failRequests(fault?: NetworkFault, address?: RegExp, isOnce?: boolean): void;
  /** How many requests went wrong since then. */
  failedCount: number;
  close(): void;
}

/** Within the answer: browsers themselves send a request again when its line ends without any. */
const abortResponse = (answer: ServerResponse) =>
  answer.writeHead(200, { 'Content-Length': 100 }).write('{', () => answer.destroy());

export async function startFlakyProxy(application: string): Promise<FlakyProxy> {
  let failing: { fault: NetworkFault; address: RegExp; isOnce: boolean } | undefined;
  const failed = new Set<string>();
  const server = createServer((asked, answer) => {
    const name = `${asked.method} ${asked.url}`;
    const isMeant = failing?.address.test(name) && !(failing.isOnce && failed.has(name));
    const fault = isMeant ? failing?.fault : undefined;
    if (fault) proxy.failedCount++;
    if (fault) failed.add(name);
    if (fault === 'hangs') return;
    if (fault === 'cut') return abortResponse(answer);
    if (fault === 'foreign page') {
      asked.resume();
      return answer.writeHead(200, { 'Content-Type': 'text/html' }).end('<h1>Welcome to our free WiFi</h1>');
    }
    const { method, headers, url } = asked;
    const upstream = request(application + url, { method, headers }, (reply) => {
      if (fault === 'answer lost') return abortResponse(answer);
      answer.writeHead(reply.statusCode!, reply.headers);
      reply.pipe(answer);
    });
    upstream.on('error', () => answer.destroy());
    asked.on('close', () => asked.complete || upstream.destroy());
    asked.pipe(upstream);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const proxy: FlakyProxy = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    failedCount: 0,
    failRequests(fault, address = /./, isOnce = false) {
      failing = fault && { fault, address, isOnce };
      failed.clear();
      proxy.failedCount = 0;
    },
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
  return proxy;
}
