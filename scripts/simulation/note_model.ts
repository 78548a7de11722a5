import { plainText } from '../../src/documents/blocks';
import type { PostDocument } from '../../src/documents/post_document';

/** What the practice remembers of a sentence, to tell whether it has to stand in the stored note. */
interface ExpectedSentence {
  /** How often it was put in or taken out: when odd, it stands there. */
  turns: number;
  /** The edits that its paragraph has seen. */
  edits: readonly number[];
  /** Whether the paragraph was rewritten in two copies at once. Then both versions stand, with what one has taken out. */
  isTwice: boolean;
}

/** Each sentence is one character of its own, so that loss, doubling and mixing are seen at once. */
export type ExpectedNote = ReadonlyMap<string, ExpectedSentence>;

/** What two copies of a note come to. */
export function mergeNotes(one: ExpectedNote, other: ExpectedNote): ExpectedNote {
  const whole = new Map(one);
  for (const [word, theirs] of other) {
    const own = one.get(word) ?? theirs;
    const lacks = (a: ExpectedSentence, b: ExpectedSentence) => b.edits.some((edit) => !a.edits.includes(edit));
    whole.set(word, {
      turns: Math.max(own.turns, theirs.turns),
      edits: [...new Set([...own.edits, ...theirs.edits])],
      isTwice: own.isTwice || theirs.isTwice || (lacks(own, theirs) && lacks(theirs, own)),
    });
  }
  return whole;
}

/** The paragraphs in which each sentence stands. */
type Places = ReadonlyMap<string, readonly string[]>;

export function placesIn({ title, blocks }: PostDocument): Places {
  const places = new Map<string, string[]>();
  for (const [text, paragraph] of [[title, title], ...blocks.map((one) => [plainText(one), JSON.stringify(one)])])
    for (const word of text) places.set(word, [...(places.get(word) ?? []), paragraph]);
  return places;
}

let edits = 0;

/** A note after somebody has written in it and saved. */
export function applyEdit(note: ExpectedNote, before: Places, after: Places): ExpectedNote {
  const next = new Map(note);
  edits++;
  for (const word of new Set([...before.keys(), ...after.keys()])) {
    if (String(before.get(word)) === String(after.get(word))) continue;
    const { turns, ...known } = next.get(word) ?? { turns: 0, edits: [], isTwice: false };
    const [stood, stands] = [before, after].map((places) => places.has(word));
    const isTurned = stood !== stands;
    const isKnownSo = turns % 2 === Number(stands);
    const more = isKnownSo ? 2 : 1; // in any case more than an older copy has, so that this edit counts in `mergeNotes`
    next.set(word, { ...known, turns: isTurned ? turns + more : turns, edits: [...known.edits, edits] });
  }
  return next;
}

/** What is wrong with a stored note. */
export function findErrors(stored: PostDocument, note: ExpectedNote): string[] {
  const places = placesIn(stored);
  const counted = [...note].flatMap(([word, { turns, isTwice }]) => {
    const [count, expected] = [places.get(word)?.length ?? 0, turns % 2];
    const isRight = isTwice ? count >= expected : count === expected;
    return isRight ? [] : `${word} stands there ${count} times, not ${expected}`;
  });
  return [
    ...counted,
    ...[...places.keys()].filter((word) => !note.has(word)).map((word) => `${word} belongs elsewhere`),
  ];
}

export const textOf = ({ title, blocks }: PostDocument) =>
  [title, ...blocks.map(plainText)].join('/').replace(/\/+$/, '') || 'nothing';
