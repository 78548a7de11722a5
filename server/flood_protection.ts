import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Server, Socket } from 'node:net';
import type { HttpBindings } from '@hono/node-server';

// Node reads up to two megabytes of one connection before it turns to the next: tens of thousands of requests, or of pieces
// of a body, which would keep others waiting for seconds. Connections that bring so many are ended.

/** Browsers send the next request on a connection when the last one is answered. */
const MAX_PIPELINED_REQUESTS = 100;

/** Whoever doesn't know how long a body becomes sends it in pieces, but not in thousands of a few bytes each. */
const [MANY_CHUNKS, MIN_AVERAGE_BYTES] = [5000, 100];

const [lastResponse, pipelinedRequests] = [new WeakMap<Socket, ServerResponse>(), new WeakMap<Socket, number>()];

/**
 * To be awaited as a request arrives. The next on its connection waits until it is answered, else somebody who reads no
 * answer could fill the memory with thousands.
 */
export async function waitForPreviousResponse({ incoming, outgoing }: HttpBindings) {
  const { socket, headers } = incoming;
  if (headers['transfer-encoding']) limitTinyChunks(incoming);
  const previous = lastResponse.get(socket);
  lastResponse.set(socket, outgoing);
  if (outgoing.socket || !previous) return; // all others are answered
  const count = (pipelinedRequests.get(socket) ?? 0) + 1;
  pipelinedRequests.set(socket, count);
  if (count > MAX_PIPELINED_REQUESTS) socket.destroy();
  await new Promise((answered) => previous.once('close', answered));
  pipelinedRequests.set(socket, pipelinedRequests.get(socket)! - 1);
}

/** Counts them as they come in: whoever listened to the body would take it from the one who reads it. */
function limitTinyChunks(incoming: IncomingMessage) {
  const push = incoming.push.bind(incoming);
  let [chunks, size] = [0, 0];
  incoming.push = (chunk: Buffer | null) => {
    size += chunk?.length ?? 0;
    if (++chunks > MANY_CHUNKS && size < chunks * MIN_AVERAGE_BYTES) incoming.socket.destroy();
    return push(chunk);
  };
}

/** In bytes. What readers haven't taken yet lies in the memory: one stranger can ask for a thousand long texts at once. */
const MAX_UNSENT_BYTES = 200_000_000;

/** Looks every second how much waits to be read, and ends the connections that hold most while it is too much. */
export function dropSlowReaders(server: Server) {
  const open = new Set<Socket>();
  server.on('connection', (socket) => {
    open.add(socket);
    socket.once('close', () => open.delete(socket));
  });
  const timer = setInterval(() => {
    let unsent = 0;
    for (const socket of [...open].sort((one, other) => one.writableLength - other.writableLength)) {
      unsent += socket.writableLength;
      if (unsent > MAX_UNSENT_BYTES) socket.destroy();
    }
  }, 1000);
  server.once('close', () => clearInterval(timer));
}
