import { createServer, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

/**
 * A network fault: the connection ends, there is no response, the response is lost, or a captive
 * portal responds.
 */
export type NetworkFault = 'cut' | 'no response' | 'response lost' | 'captive portal';

/** A proxy for the application that can make requests fail. */
export interface FlakyProxy {
  url: string;
  /**
   * Makes requests whose method and URL match `url` fail until the next call: always, or only the
   * first time.
   */
  failRequests(fault?: NetworkFault, url?: RegExp, isOnce?: boolean): void;
  /** Number of failed requests since that call. */
  failedCount: number;
  close(): void;
}

/**
 * Ends the connection within the response: without any response, browsers retry the request by
 * themselves.
 */
const abortResponse = (response: ServerResponse) =>
  response.writeHead(200, { 'Content-Length': 100 }).write('{', () => response.destroy());

export async function startFlakyProxy(application: string): Promise<FlakyProxy> {
  let failing: { fault: NetworkFault; url: RegExp; isOnce: boolean } | undefined;
  const failed = new Set<string>();
  const server = createServer((incoming, response) => {
    const name = `${incoming.method} ${incoming.url}`;
    const matches = failing?.url.test(name) && !(failing.isOnce && failed.has(name));
    const fault = matches ? failing?.fault : undefined;
    if (fault) proxy.failedCount++;
    if (fault) failed.add(name);
    if (fault === 'no response') return;
    if (fault === 'cut') return abortResponse(response);
    if (fault === 'captive portal') {
      incoming.resume();
      return response
        .writeHead(200, { 'Content-Type': 'text/html' })
        .end('<h1>Welcome to our free WiFi</h1>');
    }
    const { method, headers, url } = incoming;
    const upstream = request(application + url, { method, headers }, (upstreamResponse) => {
      if (fault === 'response lost') return abortResponse(response);
      response.writeHead(upstreamResponse.statusCode!, upstreamResponse.headers);
      upstreamResponse.pipe(response);
    });
    upstream.on('error', () => response.destroy());
    incoming.on('close', () => incoming.complete || upstream.destroy());
    incoming.pipe(upstream);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const proxy: FlakyProxy = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    failedCount: 0,
    failRequests(fault, url = /./, isOnce = false) {
      failing = fault && { fault, url, isOnce };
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
