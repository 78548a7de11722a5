import { openTabChannel } from './tab_channel';

/** How long other windows have to say what they hold; they answer in a few milliseconds. */
const LONGEST_ANSWER = 200;

const own = new Set<string>();
let others: BroadcastChannel | undefined;

/**
 * Marks something as held by this window, so that no other takes it over. Gives back what ends it. Browsers keep locks
 * for pages with a secure address only, and a server at home seldom has one: there the windows ask each other.
 */
export function hold(name: string): () => void {
  own.add(name);
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  const { locks } = globalThis.navigator ?? {};
  if (locks) locks.request(name, () => released).catch(openChannel);
  else openChannel();
  return () => {
    own.delete(name);
    release();
  };
}

/** The names of all that this window and the others hold. */
export async function heldNames(): Promise<string[]> {
  const locks = await globalThis.navigator?.locks?.query().catch(() => undefined);
  if (locks) return [...own, ...(locks.held ?? []).map(({ name }) => name!)];
  openChannel();
  const answers: string[] = [];
  const listen = ({ data }: MessageEvent) => 'held' in data && answers.push(...data.held);
  others?.addEventListener('message', listen);
  others?.postMessage({ asks: true });
  await new Promise((end) => setTimeout(end, LONGEST_ANSWER));
  others?.removeEventListener('message', listen);
  return [...own, ...answers];
}

function openChannel() {
  others ??= openTabChannel('held things');
  if (others) others.onmessage = ({ data }) => 'asks' in data && others?.postMessage({ held: [...own] });
}
