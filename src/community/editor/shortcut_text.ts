const isMac = /Mac|iPhone|iPad/.test(globalThis.navigator?.platform ?? '');

const MAC_SIGNS: Record<string, string> = { Mod: '⌘', Shift: '⇧', Alt: '⌥' };

/** "Mod-Shift-x" as the keys are named on this machine. */
export function shortcutText(keys: string, mac = isMac): string {
  const names = keys.split('-').map((key) => (key.length === 1 ? key.toUpperCase() : key));
  if (mac) return names.map((name) => MAC_SIGNS[name] ?? name).join('');
  return names.map((name) => (name === 'Mod' ? 'Ctrl' : name)).join('+');
}
