import type { Context } from 'hono';
import { proxy } from 'hono/proxy';

/** Passes requests on to a host; `prefix` is the part of the path that the host doesn't know. */
export const forwardTo =
  (host: string, prefix = '') =>
  async (c: Context) => {
    const { pathname, search } = new URL(c.req.url);
    try {
      const reply = await proxy(host + pathname.slice(prefix.length) + search, {
        raw: c.req.raw,
        headers: { ...c.req.header(), host: undefined, cookie: undefined },
      });
      reply.headers.delete('set-cookie');
      return reply;
    } catch (error) {
      console.error(`${host} does not answer: ${reasonOf(error)}`);
      return c.json({ code: 502, msg: '网络异常，请稍后重试' }, 502);
    }
  };

function reasonOf(error: unknown) {
  const cause = error instanceof Error ? (error.cause ?? error) : error;
  return cause instanceof Error ? cause.message : String(cause);
}
