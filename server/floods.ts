import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';

/** Browsers send the next request on a connection when the last one is answered. */
const MOST_WAITING = 100;

/** Who doesn't know how long a body becomes sends it in pieces, but not in thousands of a few bytes each. */
const [MANY_PIECES, SHORT] = [5000, 100];

/**
 * Ends connections that send what nobody sends. Node reads up to two megabytes of one before it turns to the next: tens of
 * thousands of requests, or of pieces of a body, which would keep others waiting for seconds.
 */
export function endFloods(server: Server) {
  const waiting = new WeakMap<Socket, number>();
  const count = (socket: Socket, more: number) => {
    const sum = (waiting.get(socket) ?? 0) + more;
    waiting.set(socket, sum);
    return sum;
  };
  server.on('request', (incoming: IncomingMessage, outgoing: ServerResponse) => {
    const { socket, headers } = incoming;
    if (headers['transfer-encoding']) countPieces(incoming);
    if (outgoing.socket) return; // all before it are answered
    outgoing.once('close', () => count(socket, -1));
    if (count(socket, 1) > MOST_WAITING) socket.destroy();
  });
}

/** Counts them as they come in: whoever listened to the body would take it from the one who reads it. */
function countPieces(incoming: IncomingMessage) {
  const push = incoming.push.bind(incoming);
  let [pieces, size] = [0, 0];
  incoming.push = (piece: Buffer | null) => {
    size += piece?.length ?? 0;
    if (++pieces > MANY_PIECES && size < pieces * SHORT) incoming.socket.destroy();
    return push(piece);
  };
}
