import { EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { type PostBlock, plainText } from '../blocks';
import { clipboard } from './clipboard';
import {
  backspace,
  insertBlocks,
  insertParagraph,
  removeSelectedBlocks,
  selectNextAtomicBlock,
  setBlockAttribute,
  splitBlock,
  toggleList,
  uniqueIds,
} from './commands';
import { fromEditorDocument, toEditorDocument } from './convert';
import { schema } from './schema';
import { KEYMAP } from './shortcuts';

const LETTERS: Record<string, PostBlock['kind']> = {
  p: 'paragraph',
  h: 'heading',
  q: 'quote',
  l: 'bulletedList',
  n: 'numberedList',
  b: 'highlight',
  i: 'image',
};

/**
 * Parses "h:标题 p:文|字": blocks by their letter, with the caret at the bar, or the selected text
 * between two.
 */
function stateOf(text: string): EditorState {
  const parts = text.split(' ').map((part) => part.split(':'));
  const blocks = parts.map(([letter, content = ''], i) => {
    const runs = [{ text: content.replaceAll('|', '').replaceAll('/', '\n') }].filter(
      (run) => run.text,
    );
    return {
      id: `${i}`,
      kind: LETTERS[letter],
      level: 1,
      ...(letter === 'i' ? { url: '' } : { runs }),
    } as PostBlock;
  });
  const doc = toEditorDocument(blocks);
  const bars = parts.flatMap(([, content = ''], i) => {
    const start = doc.resolve(0).posAtIndex(i, 0) + 1;
    return [...content.matchAll(/\|/g)].map(({ index }, previousBars) =>
      doc.resolve(start + index - previousBars),
    );
  });
  return EditorState.create({
    doc,
    selection: TextSelection.between(bars[0], bars.at(-1)!),
    plugins: [uniqueIds],
  });
}

function textOf({ doc, selection }: EditorState): string {
  const blocks = fromEditorDocument(doc).map((block, index) => {
    const letter = Object.keys(LETTERS).find((name) => LETTERS[name] === block.kind);
    if (!('runs' in block)) {
      return selection.$from.depth === 0 && selection.$from.index() === index
        ? `${letter}|`
        : letter;
    }
    const text = block.runs
      .map((run) => run.text)
      .join('')
      .replaceAll('\n', '/');
    const at =
      selection.$from.depth && selection.$from.index(0) === index
        ? selection.$from.parentOffset
        : -1;
    return `${letter}:${at < 0 ? text : `${text.slice(0, at)}|${text.slice(at)}`}`;
  });
  return blocks.join(' ');
}

const image: PostBlock = { id: 'x', kind: 'image', url: '' };
const quote: PostBlock = { id: 'x', kind: 'quote', runs: [] };

test.each([
  ['Backspace in the empty first paragraph', backspace, 'p:| p:二', 'p:| p:二'],
  ['Backspace in an empty first heading', backspace, 'h:| p:二', 'p:| p:二'],
  ['Backspace in an empty block', backspace, 'h:一 q:| p:三', 'h:一| p:三'],
  ['Backspace in an empty block after an image', backspace, 'i p:| p:三', 'i| p:三'],
  ['Backspace at the start of a paragraph', backspace, 'h:一 p:|二', 'h:一|二'],
  ['Backspace at the start of an item', backspace, 'p:一 l:|二', 'p:一 p:|二'],
  ['Backspace after an image', backspace, 'i p:|二', 'i| p:二'],
  ['Delete before an image', selectNextAtomicBlock, 'p:一| i', 'p:一 i|'],
  ['Enter within a paragraph', splitBlock, 'p:一|二', 'p:一 p:|二'],
  ['Enter after a heading', splitBlock, 'h:一|', 'h:一 p:|'],
  ['Enter after an item', splitBlock, 'l:一|', 'l:一 l:|'],
  ['Enter in an empty item', splitBlock, 'l:一 l:|', 'l:一 p:|'],
  ['Enter in a quote', splitBlock, 'q:一|二', 'q:一/|二'],
  ['Enter on an empty line within a quote', splitBlock, 'q:一/|二', 'q:一//|二'],
  ['Enter at the end of a colored box', splitBlock, 'b:一|', 'b:一/|'],
  ['Shift+Enter in a paragraph', KEYMAP['Shift-Enter'], 'p:一|二', 'p:一/|二'],
  ['Ctrl+Enter in a paragraph', KEYMAP['Mod-Enter'], 'p:一|二', 'p:一二 p:|'],
  ['Ctrl+Shift+7 in a paragraph', KEYMAP['Mod-Shift-7'], 'p:一|', 'n:一|'],
  ['Ctrl+Shift+8 in a numbered item', KEYMAP['Mod-Shift-8'], 'n:一|', 'l:一|'],
  ['Ctrl+Shift+8 in an item', KEYMAP['Mod-Shift-8'], 'l:一|', 'p:一|'],
  ['Ctrl+Alt+2 in a paragraph', KEYMAP['Mod-Alt-2'], 'p:一|', 'h:一|'],
  ['Ctrl+Alt+0 in a heading', KEYMAP['Mod-Alt-0'], 'h:一|', 'p:一|'],
  ['Enter on the empty last line of a quote', splitBlock, 'q:一/|', 'q:一 p:|'],
  ['a paragraph above', insertParagraph('above'), 'p:一|', 'p:| p:一'],
  ['a paragraph below', insertParagraph('below'), 'p:一|二 p:三', 'p:一二 p:| p:三'],
  ['removing a block', removeSelectedBlocks(), 'p:一 q:二| p:三', 'p:一 p:|三'],
  ['removing the last block', removeSelectedBlocks(), 'p:一 q:二|', 'p:一|'],
  ['removing the only block', removeSelectedBlocks(), 'q:一|', 'p:|'],
  [
    'removing two selected blocks',
    removeSelectedBlocks(),
    'p:一 p:二|二 q:三|三 p:四',
    'p:一 p:|四',
  ],
  [
    'removing a line that is selected to the start of the next',
    removeSelectedBlocks(),
    'p:|一 p:|二',
    'p:|二',
  ],
  [
    'a list of a paragraph and an item',
    toggleList(schema.nodes.bulletedList),
    'p:|一 l:二| p:三',
    'l:|一 l:二 p:三',
  ],
  ['a quote in an empty paragraph', insertBlocksOf(quote), 'p:一 p:|', 'p:一 q:|'],
  ['an image after text', insertBlocksOf(image), 'p:一| p:二', 'p:一 i p:|二'],
  ['an image within text', insertBlocksOf(image), 'p:一|二', 'p:一二 i p:|'],
  ['an image before an image', insertBlocksOf(image), 'p:一| i', 'p:一 i p:| i'],
  ['images at the end', insertBlocksOf(image, image), 'p:一|', 'p:一 i i p:|'],
])('%s', (_name, command, before, after) => {
  let state = stateOf(before);
  command(state, (transaction: Transaction) => {
    state = state.apply(transaction);
  });
  expect(textOf(state)).toBe(after);
  const ids = fromEditorDocument(state.doc).map(({ id }) => id);
  expect(new Set(ids).size).toBe(ids.length);
});

test.each([
  ['Backspace within a text', backspace, 'p:一 p:二|三'],
  ['Backspace with a selection from the start of a block', backspace, 'p:一 p:|二|三'],
  ['Delete before a text', selectNextAtomicBlock, 'p:一| p:二'],
])('leaves %s to the browser', (_name, command, text) => {
  expect(command(stateOf(text))).toBe(false);
});

test.each([
  ['a text', 'p:一|四', 'p:一二 p: p:三|四'],
  ['a quote', 'q:一|四', 'q:一二//三|四'],
  ['an item', 'l:一|四', 'l:一二 l: l:三|四'],
])('pastes lines from other programs into %s', (_name, before, after) => {
  const state = stateOf(before);
  const { clipboardTextParser, transformPasted } = clipboard.props;
  const parsed = clipboardTextParser!.call(
    clipboard,
    '二\r\n\r\n三\r\n',
    state.selection.$from,
    true,
    {} as never,
  );
  const pasted = transformPasted!.call(clipboard, parsed, { state } as never, true);
  expect(textOf(state.apply(state.tr.replaceSelection(pasted)))).toBe(after);
});

test('aligns all selected blocks, except list items, and no others', () => {
  let state = stateOf('p:一 h:二|二 l:三 q:四|四 p:五');
  const align = (value?: string) => {
    setBlockAttribute('align', value)(state, (transaction) => (state = state.apply(transaction)));
    return fromEditorDocument(state.doc).map((block) => 'align' in block && block.align);
  };
  expect(align('center')).toEqual([undefined, 'center', false, 'center', undefined]);
  expect(align(undefined)).toEqual([undefined, undefined, false, undefined, undefined]);
});

test.each([
  ['before it', 'p:|一二', 'p: p:一二'],
  ['within it', 'p:一|二', 'p:一 p:二'],
])('gives a paragraph the same ids on two devices after Enter %s on both', (_, before, after) => {
  const [here, there] = [0, 1].map(() => {
    let state = stateOf(before);
    splitBlock(state, (transaction) => (state = state.apply(transaction)));
    return fromEditorDocument(state.doc).filter((block) => plainText(block));
  });
  expect(here).toEqual(there);
  expect(here.map(plainText)).toEqual(after.match(/[一二]+/g));
  expect(here[0].id).toBe('0');
});

function insertBlocksOf(...blocks: PostBlock[]) {
  return (state: EditorState, dispatch?: (transaction: Transaction) => void) => {
    dispatch?.(insertBlocks(state, blocks));
    return true;
  };
}
