/**
 * Opens a channel between the application's tabs. Returns undefined if the browser isolates them,
 * as when it stores nothing.
 */
export function openTabChannel(name: string): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel(name);
  } catch {
    return undefined;
  }
}
