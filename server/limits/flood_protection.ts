import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Server, Socket } from 'node:net';
import type { HttpBindings } from '@hono/node-server';

// Node reads up to two megabytes from one connection before it turns to the next: tens of thousands
// of requests or body chunks, which would delay other clients for seconds. Connections that send so
// many are closed.

/** Browsers send the next request on a connection after the response to the last one. */
const MAX_PIPELINED_REQUESTS = 100;

/**
 * Chunked bodies are allowed, but not thousands of tiny chunks. Node.js 26.14 and later merge
 * these, harmlessly.
 */
const MANY_CHUNKS = 5000;
const MIN_AVERAGE_BYTES = 100;

const lastResponse = new WeakMap<Socket, ServerResponse>();
const pipelinedRequests = new WeakMap<Socket, number>();

/**
 * Waits until the previous request on the connection is answered. Await it for each request as it
 * arrives: a client that reads no responses could otherwise fill the memory with thousands.
 */
export async function waitForPreviousResponse({ incoming, outgoing }: HttpBindings) {
  const { socket, headers } = incoming;
  if (headers['transfer-encoding']) limitTinyChunks(incoming);
  const previous = lastResponse.get(socket);
  lastResponse.set(socket, outgoing);
  if (outgoing.socket || !previous) return; // no response is pending
  const count = (pipelinedRequests.get(socket) ?? 0) + 1;
  pipelinedRequests.set(socket, count);
  if (count > MAX_PIPELINED_REQUESTS) socket.destroy();
  await new Promise((answered) => previous.once('close', answered));
  pipelinedRequests.set(socket, pipelinedRequests.get(socket)! - 1);
}

/** Counts chunks as they arrive. A listener on the body would take the data from its reader. */
function limitTinyChunks(incoming: IncomingMessage) {
  const push = incoming.push.bind(incoming);
  let chunks = 0;
  let size = 0;
  incoming.push = (chunk: Buffer | null) => {
    size += chunk?.length ?? 0;
    if (++chunks > MANY_CHUNKS && size < chunks * MIN_AVERAGE_BYTES) incoming.socket.destroy();
    return push(chunk);
  };
}

/**
 * Unsent data is buffered in memory: a client that requests a thousand long texts and never reads
 * could exhaust it.
 */
const MAX_UNSENT_BYTES = 200_000_000;

/**
 * Checks the amount of unsent data every second, and closes the connections with the most while it
 * exceeds the limit.
 */
export function dropSlowReaders(server: Server) {
  const sockets = new Set<Socket>();
  server.on('connection', (socket) => {
    sockets.add(socket);
    socket.once('close', () => sockets.delete(socket));
  });
  const timer = setInterval(() => {
    let unsent = 0;
    for (const socket of [...sockets].sort((a, b) => a.writableLength - b.writableLength)) {
      unsent += socket.writableLength;
      if (unsent > MAX_UNSENT_BYTES) socket.destroy();
    }
  }, 1000);
  server.once('close', () => clearInterval(timer));
}
