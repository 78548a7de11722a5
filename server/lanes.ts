import type { Context, MiddlewareHandler } from 'hono';

const AT_ONCE = 8;

/** In milliseconds. Who takes longer waits for something else than the processor, such as the rest of what is sent. */
const LONGEST_TURN = 50;

interface Lane {
  running: number;
  waiting: (() => void)[];
}

/** Works on few requests of a client at once, so that who sends thousands waits for himself, and others come between. */
export function inLanes(clientOf: (c: Context) => string): MiddlewareHandler {
  const lanes = new Map<string, Lane>();

  function leave(client: string, lane: Lane) {
    const start = lane.waiting.shift();
    if (start) start();
    else if (--lane.running === 0) lanes.delete(client);
  }

  return async (c, next) => {
    const client = clientOf(c);
    const lane = lanes.get(client) ?? { running: 0, waiting: [] };
    lanes.set(client, lane);
    if (lane.running < AT_ONCE) lane.running++;
    else await new Promise<void>((start) => lane.waiting.push(start));

    let isOver = false;
    const end = () => {
      if (!isOver) setImmediate(leave, client, lane); // after what others have sent meanwhile
      isOver = true;
    };
    const timer = setTimeout(end, LONGEST_TURN);
    try {
      await next();
    } finally {
      clearTimeout(timer);
      end();
    }
  };
}
