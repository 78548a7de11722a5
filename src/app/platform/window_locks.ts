import { openTabChannel } from './tab_channel';

/** How long other windows have to report their locks. They respond within a few milliseconds. */
const RESPONSE_TIMEOUT_MS = 200;

const ownLocks = new Set<string>();
let channel: BroadcastChannel | undefined;

/**
 * Marks something as in use by this window until the returned function is called, so that no other window takes it
 * over. Pages served over plain HTTP, as from a home server, have no browser locks; there, the windows ask each other.
 */
export function holdLock(name: string): () => void {
  ownLocks.add(name);
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  const { locks } = globalThis.navigator ?? {};
  if (locks) locks.request(name, () => released).catch(openChannel);
  else openChannel();
  return () => {
    ownLocks.delete(name);
    release();
  };
}

/** Returns the names of all locks that this and other windows hold. */
export async function heldLocks(): Promise<string[]> {
  const locks = await globalThis.navigator?.locks?.query().catch(() => undefined);
  if (locks) return [...ownLocks, ...(locks.held ?? []).map(({ name }) => name!)];
  openChannel();
  const responses: string[] = [];
  const onMessage = ({ data }: MessageEvent) => 'held' in data && responses.push(...data.held);
  channel?.addEventListener('message', onMessage);
  channel?.postMessage({ asks: true });
  await new Promise((resolve) => setTimeout(resolve, RESPONSE_TIMEOUT_MS));
  channel?.removeEventListener('message', onMessage);
  return [...ownLocks, ...responses];
}

/** Opens the channel on which windows ask each other. Its messages keep their format, which older versions use, too. */
function openChannel() {
  channel ??= openTabChannel('held things');
  if (channel) channel.onmessage = ({ data }) => 'asks' in data && channel?.postMessage({ held: [...ownLocks] });
}
