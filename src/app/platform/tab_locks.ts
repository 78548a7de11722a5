import { openTabChannel } from './tab_channel';

/** How long other tabs have to report their locks. They respond within a few milliseconds. */
const RESPONSE_TIMEOUT_MS = 200;

const ownLocks = new Set<string>();
let channel: BroadcastChannel | undefined;

/**
 * Marks something as in use by this tab until the returned function is called, so that no other tab
 * takes it over. Pages served over plain HTTP, as from a home server, have no browser locks; there,
 * the tabs ask each other.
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

/** Returns the names of all locks that this and other tabs hold. */
export async function heldLocks(): Promise<string[]> {
  const locks = await globalThis.navigator?.locks?.query().catch(() => undefined);
  if (locks) return [...ownLocks, ...(locks.held ?? []).map(({ name }) => name!)];
  openChannel();
  const responses: string[] = [];
  const onMessage = ({ data }: MessageEvent) => {
    if ('held' in data) responses.push(...data.held);
  };
  channel?.addEventListener('message', onMessage);
  channel?.postMessage({ asks: true });
  await new Promise((resolve) => setTimeout(resolve, RESPONSE_TIMEOUT_MS));
  channel?.removeEventListener('message', onMessage);
  return [...ownLocks, ...responses];
}

/**
 * Opens the channel on which tabs ask each other. Its messages keep their format, which older
 * versions use, too.
 */
function openChannel() {
  channel ??= openTabChannel('held things');
  if (!channel) return;
  channel.onmessage = ({ data }) => {
    if ('asks' in data) channel?.postMessage({ held: [...ownLocks] });
  };
}

/**
 * Runs a task that only one tab may run at a time. Browsers have no locks on plain HTTP pages, and
 * reject them where they store nothing; there, the task just runs.
 */
export async function withTabLock<T>(name: string, task: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  const canLock = await locks?.query().then(
    () => true,
    () => false,
  );
  return canLock ? (locks.request(name, task) as Promise<T>) : task();
}
