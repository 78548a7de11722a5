/** Whether a text was typed over another one, as for somebody else, and not into it. */
export const isTypedOver = (before: string, text: string) =>
  before !== '' && text[0] !== before[0] && text.at(-1) !== before.at(-1);

/**
 * Whether a name is that of somebody else, and not the same one made whole or corrected: 芳 may become 王芳, and 王方, too.
 * A character that was mistaken for another one mostly sounds like it.
 */
export function isOtherName(before: string, name: string): boolean {
  if (before.includes(name) || name.includes(before)) return false;
  const [signs, others] = [[...before], [...name]];
  return signs.length !== others.length || signs.some((sign, i) => !soundsAlike(sign, others[i]));
}

const soundsAlike = (one: string, other: string) =>
  one === other || (/\p{Script=Han}{2}/u.test(one + other) && initialOf(one) === initialOf(other));

/** The first character for each letter with which a syllable can begin, in the order of their sound. */
const FIRST_OF_LETTERS = [...'阿八嚓哒妸发旮哈讥咔垃痳拏噢妑七呥扨它穵夕丫帀'];
const bySound = new Intl.Collator('zh-u-co-pinyin');

const initialOf = (sign: string) => FIRST_OF_LETTERS.findLastIndex((first) => bySound.compare(first, sign) <= 0);
