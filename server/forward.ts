import type { Context } from 'hono';
import { proxy } from 'hono/proxy';

/** Passes requests on to a host. */
export const forwardTo = (host: string) => (c: Context) => forward(c, host, new URL(c.req.url).pathname);

/** The same without the first part of the path, which only names the host here. */
export const forwardBelow = (host: string) => (c: Context) =>
  forward(c, host, new URL(c.req.url).pathname.replace(/^\/[^/]*/, ''));

/** The same for files: who stores them knows no tokens, and refuses a request that brings one. */
export const forwardFiles = (host: string) => (c: Context) => {
  c.req.raw.headers.delete('Authorization');
  return forwardBelow(host)(c);
};

async function forward(c: Context, host: string, path: string) {
  try {
    const reply = await proxy(host + path + new URL(c.req.url).search, {
      raw: c.req.raw,
      redirect: 'manual', // where it leads is for the browser to follow, not for a server with a way into the inner network
      headers: { ...c.req.header(), host: undefined, cookie: undefined },
    });
    reply.headers.delete('set-cookie');
    // A page or picture that a user uploaded there must not run as if it were part of the application.
    reply.headers.set('content-security-policy', 'sandbox');
    return reply;
  } catch (error) {
    console.error(`${host} does not answer: ${reasonOf(error)}`);
    return c.json({ code: 502, msg: '网络异常，请稍后重试' }, 502);
  }
}

function reasonOf(error: unknown) {
  const cause = error instanceof Error ? (error.cause ?? error) : error;
  return cause instanceof Error ? cause.message : String(cause);
}
