import type { HttpBindings } from '@hono/node-server';
import type { Context } from 'hono';
import { proxy } from 'hono/proxy';
import { describeError, log } from '../log';
import { toReadableStream } from './readable_stream';
import { remoteAddressOf } from './remote_address';

/**
 * Headers of a response that apply to the whole site, and so aren't for another host to send.
 * `Clear-Site-Data`, which many send when a user signs out, would delete the charts that are stored
 * in the browser.
 */
const SITE_HEADERS = [
  'set-cookie',
  'clear-site-data',
  'strict-transport-security',
  'alt-svc',
  'nel',
  'www-authenticate', // browsers would ask for a password in the name of this site
  'x-accel-redirect', // nginx would respond with another of its URLs
];

/**
 * Creates handlers that forward requests to other hosts, with the address of the client, by which
 * they limit rates.
 */
export function createForwarder(behindProxy?: boolean) {
  async function forward(c: Context, host: string, path: string) {
    const { raw } = c.req;
    // Changed here, since `proxy` removes hop-by-hop headers, such as the `Connection: upgrade` of
    // many reverse proxies, from `raw`, but not from its option `headers`.
    raw.headers.set('x-forwarded-for', remoteAddressOf(c, behindProxy));
    for (const name of ['host', 'cookie', 'expect']) raw.headers.delete(name);
    try {
      const response = await proxy(host + path + new URL(c.req.url).search, {
        raw,
        // Redirects are for the browser to follow: this server may reach an internal network.
        redirect: 'manual',
      });
      for (const name of SITE_HEADERS) response.headers.delete(name);
      // A page or image that a user uploaded there must not run as part of the application.
      response.headers.set('content-security-policy', 'sandbox');
      return new Response(
        response.body && toReadableStream(relayBody(c, host, response.body)),
        response,
      );
    } catch (error) {
      if (!c.req.raw.signal.aborted) log(`${host} does not respond: ${describeError(error)}`);
      return c.json({ code: 502, msg: '网络异常，请稍后重试' }, 502);
    }
  }

  const to = (host: string) => (c: Context) => forward(c, host, new URL(c.req.url).pathname);

  /** Forwards to a host without the first segment of the path, which only identifies it here. */
  const withoutPrefix = (host: string) => (c: Context) =>
    forward(c, host, new URL(c.req.url).pathname.replace(/^\/[^/]*/, ''));

  /**
   * Forwards to a host that isn't part of the back end. Even requests that the application sends
   * without a token may have one: browsers keep it when the back end redirects a request to them.
   */
  const withoutToken = (host: string) => (c: Context) => {
    c.req.raw.headers.delete('Authorization');
    return withoutPrefix(host)(c);
  };

  /**
   * Forwards feedback and reports. Their host may respond with a thank-you page, but the form
   * expects a code for success.
   */
  const feedback = (host: string) => async (c: Context) => {
    const response = await withoutToken(host)(c);
    const isJson = /\bjson\b/.test(response.headers.get('content-type') ?? '');
    if (!response.ok || isJson) return response;
    await response.body?.cancel(); // otherwise the connection stays open
    return c.json({ code: 0 });
  };

  return { to, withoutPrefix, withoutToken, feedback };
}

/**
 * Relays a response body. If it ends early, closes the connection to the client as well, and logs
 * the reason.
 */
async function* relayBody(
  c: Context<{ Bindings: HttpBindings }>,
  host: string,
  body: ReadableStream<Uint8Array>,
) {
  try {
    for await (const chunk of body) yield chunk as Uint8Array<ArrayBuffer>;
  } catch (error) {
    if (!c.req.raw.signal.aborted) log(`${host} ended its response early: ${describeError(error)}`);
    c.env.outgoing.destroy();
  }
}
