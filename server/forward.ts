import type { HttpBindings } from '@hono/node-server';
import type { Context } from 'hono';
import { proxy } from 'hono/proxy';
import { remoteAddressOf } from './backend/authentication';
import { describeError, log } from './log';
import { toReadableStream } from './readable_stream';

/** Ways to pass requests on to other hosts, which learn whom each comes from: their limits count by it. */
export function createForwarder(behindProxy?: boolean) {
  async function forward(c: Context, host: string, path: string) {
    try {
      const reply = await proxy(host + path + new URL(c.req.url).search, {
        raw: c.req.raw,
        redirect: 'manual', // where it leads is for the browser to follow, not for a server with a way into the inner network
        headers: {
          ...c.req.header(),
          host: undefined,
          cookie: undefined,
          'x-forwarded-for': remoteAddressOf(c, behindProxy),
        },
      });
      reply.headers.delete('set-cookie');
      // A page or picture that a user uploaded there must not run as if it were part of the application.
      reply.headers.set('content-security-policy', 'sandbox');
      return new Response(reply.body && toReadableStream(relayBody(c, host, reply.body)), reply);
    } catch (error) {
      if (!c.req.raw.signal.aborted) log(`${host} does not answer: ${describeError(error)}`);
      return c.json({ code: 502, msg: '网络异常，请稍后重试' }, 502);
    }
  }

  const to = (host: string) => (c: Context) => forward(c, host, new URL(c.req.url).pathname);

  /** To a host, without the first part of the path, which only names it here. */
  const below = (host: string) => (c: Context) => forward(c, host, new URL(c.req.url).pathname.replace(/^\/[^/]*/, ''));

  /** To the host of files, which knows no tokens, and refuses a request that brings one. */
  const files = (host: string) => (c: Context) => {
    c.req.raw.headers.delete('Authorization');
    return below(host)(c);
  };

  /**
   * Feedback and reports, which come without a token. Their host may answer with a page of thanks; the form expects a code
   * that says they have arrived.
   */
  const feedback = (host: string) => async (c: Context) => {
    const reply = await below(host)(c);
    return reply.ok && !/\bjson\b/.test(reply.headers.get('content-type') ?? '') ? c.json({ code: 0 }) : reply;
  };

  return { to, below, files, feedback };
}

/** A reply as it comes. Where it breaks off, so does ours, and the log has a line of it. */
async function* relayBody(c: Context<{ Bindings: HttpBindings }>, host: string, body: ReadableStream<Uint8Array>) {
  try {
    for await (const piece of body) yield piece as Uint8Array<ArrayBuffer>;
  } catch (error) {
    if (!c.req.raw.signal.aborted) log(`${host} breaks its reply off: ${describeError(error)}`);
    c.env.outgoing.destroy();
  }
}
