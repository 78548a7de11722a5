import { plainText } from '../../src/documents/blocks';
import type { PostDocument } from '../../src/documents/post_document';

/** The expected state of a sentence, which determines whether the stored note must contain it. */
interface ExpectedSentence {
  /** Counts insertions and removals: if odd, the note contains the sentence. */
  toggles: number;
  /** The edits of its paragraph. */
  edits: readonly number[];
  /**
   * Whether its paragraph was edited concurrently in two copies: both versions are kept, even what
   * one of them removed.
   */
  hasConcurrentEdits: boolean;
}

/** Sentences, each a unique character, so that loss, duplication and mix-ups are detected. */
export type ExpectedNote = ReadonlyMap<string, ExpectedSentence>;

/** Returns the expected result of merging two copies of a note. */
export function mergeNotes(one: ExpectedNote, other: ExpectedNote): ExpectedNote {
  const merged = new Map(one);
  for (const [sentence, theirs] of other) {
    const own = one.get(sentence) ?? theirs;
    const lacks = (a: ExpectedSentence, b: ExpectedSentence) =>
      b.edits.some((edit) => !a.edits.includes(edit));
    merged.set(sentence, {
      toggles: Math.max(own.toggles, theirs.toggles),
      edits: [...new Set([...own.edits, ...theirs.edits])],
      hasConcurrentEdits:
        own.hasConcurrentEdits ||
        theirs.hasConcurrentEdits ||
        (lacks(own, theirs) && lacks(theirs, own)),
    });
  }
  return merged;
}

/** The paragraphs that contain each sentence. */
type Places = ReadonlyMap<string, readonly string[]>;

export function paragraphsBySentence({ title, blocks }: PostDocument): Places {
  const places = new Map<string, string[]>();
  const addSentences = (text: string, paragraph: string) => {
    for (const sentence of text) places.set(sentence, [...(places.get(sentence) ?? []), paragraph]);
  };
  addSentences(title, title);
  for (const block of blocks) addSentences(plainText(block), JSON.stringify(block));
  return places;
}

let edits = 0;

/** Returns the expected note after a user has edited and saved it. */
export function applyEdit(note: ExpectedNote, before: Places, after: Places): ExpectedNote {
  const next = new Map(note);
  edits++;
  for (const sentence of new Set([...before.keys(), ...after.keys()])) {
    if (String(before.get(sentence)) === String(after.get(sentence))) continue;
    const { toggles, ...known } = next.get(sentence) ?? {
      toggles: 0,
      edits: [],
      hasConcurrentEdits: false,
    };
    const isPresent = after.has(sentence);
    const isToggled = before.has(sentence) !== isPresent;
    const hasSameParity = toggles % 2 === Number(isPresent);
    // Always exceeds older copies, so that this edit wins in `mergeNotes`.
    const increment = hasSameParity ? 2 : 1;
    next.set(sentence, {
      ...known,
      toggles: isToggled ? toggles + increment : toggles,
      edits: [...known.edits, edits],
    });
  }
  return next;
}

/** Returns the deviations of a stored note from the expected one. */
export function findErrors(stored: PostDocument, note: ExpectedNote): string[] {
  const places = paragraphsBySentence(stored);
  const countErrors = [...note].flatMap(([sentence, { toggles, hasConcurrentEdits }]) => {
    const count = places.get(sentence)?.length ?? 0;
    const expected = toggles % 2;
    const isRight = hasConcurrentEdits ? count >= expected : count === expected;
    return isRight ? [] : `${sentence} occurs ${count} times, not ${expected}`;
  });
  return [
    ...countErrors,
    ...[...places.keys()]
      .filter((sentence) => !note.has(sentence))
      .map((sentence) => `${sentence} belongs to another note`),
  ];
}

export const textOf = ({ title, blocks }: PostDocument) =>
  [title, ...blocks.map(plainText)].join('/').replace(/\/+$/, '') || 'nothing';
