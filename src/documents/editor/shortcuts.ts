import { setBlockType } from 'prosemirror-commands';
import { redo, undo } from 'prosemirror-history';
import type { Command } from 'prosemirror-state';
import {
  backspace,
  insertLineBreak,
  insertParagraph,
  selectNextAtomicBlock,
  setBlockAttribute,
  splitBlock,
  toggleList,
  toggleStyle,
} from './commands';
import {
  enterGapCursor,
  leaveGapCursor,
  moveAboveFirstBlock,
  selectLastAtomicBlock,
} from './gap_cursor';
import { schema } from './schema';

const { heading, bulletedList, numberedList, paragraph } = schema.nodes;

/** Shortcuts that tooltips show. "Mod" is Ctrl, on a Mac ⌘. */
export const SHORTCUTS = {
  bold: 'Mod-b',
  italic: 'Mod-i',
  underline: 'Mod-u',
  strikethrough: 'Mod-Shift-x',
  left: 'Mod-Shift-l',
  center: 'Mod-Shift-e',
  right: 'Mod-Shift-r',
  undo: 'Mod-z',
  redo: 'Mod-Shift-z',
  numberedList: 'Mod-Shift-7',
  bulletedList: 'Mod-Shift-8',
  below: 'Mod-Enter',
} as const;

export const headingShortcut = (level: number) => `Mod-Alt-${level}`;

export const KEYMAP: Record<string, Command> = {
  [SHORTCUTS.bold]: toggleStyle('bold'),
  [SHORTCUTS.italic]: toggleStyle('italic'),
  [SHORTCUTS.underline]: toggleStyle('underline'),
  [SHORTCUTS.strikethrough]: toggleStyle('strikethrough'),
  [SHORTCUTS.left]: setBlockAttribute('align', undefined),
  [SHORTCUTS.center]: setBlockAttribute('align', 'center'),
  [SHORTCUTS.right]: setBlockAttribute('align', 'right'),
  [SHORTCUTS.undo]: undo,
  [SHORTCUTS.redo]: redo,
  'Mod-y': redo,
  [SHORTCUTS.numberedList]: toggleList(numberedList),
  [SHORTCUTS.bulletedList]: toggleList(bulletedList),
  [SHORTCUTS.below]: insertParagraph('below'),
  'Mod-Alt-0': setBlockType(paragraph),
  ...Object.fromEntries(
    [1, 2, 3, 4, 5, 6].map((level) => [headingShortcut(level), setBlockType(heading, { level })]),
  ),
  Enter: splitBlock,
  'Shift-Enter': insertLineBreak,
  Backspace: backspace,
  Delete: selectNextAtomicBlock,
  ArrowUp: enterGapCursor,
  ArrowLeft: enterGapCursor,
  ArrowDown: leaveGapCursor,
  ArrowRight: leaveGapCursor,
  'Ctrl-Home': moveAboveFirstBlock,
  'Meta-ArrowUp': moveAboveFirstBlock,
  'Ctrl-End': selectLastAtomicBlock,
  'Meta-ArrowDown': selectLastAtomicBlock,
};

const isMac = /Mac|iPhone|iPad/.test(globalThis.navigator?.platform ?? '');
const MAC_SYMBOLS: Record<string, string> = { Mod: '⌘', Shift: '⇧', Alt: '⌥', Enter: '↩' };

/** Formats "Mod-Shift-x" with the key names of this platform. */
export function formatShortcut(keys: string): string {
  const names = keys.split('-').map((key) => (key.length === 1 ? key.toUpperCase() : key));
  if (isMac) return names.map((name) => MAC_SYMBOLS[name] ?? name).join('');
  return names.map((name) => (name === 'Mod' ? 'Ctrl' : name)).join('+');
}
