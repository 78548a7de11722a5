/** What the tabs of the application tell each other; nothing where the browser keeps them apart, as when it stores nothing. */
export function openTabChannel(name: string): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel(name);
  } catch {
    return undefined;
  }
}
