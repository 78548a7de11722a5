import { BRANCHES, STEMS, ZODIAC } from '../calendar_core/core/cycle';
import { parseChineseNumeral } from '../calendar_core/core/text';

export interface Token {
  /** One character, so that patterns can match token sequences: 1990年五月初三 is 4年一月初. */
  kind: string;
  text: string;
  /** 15 for 15 and 十五, 9 for 初九, 12 for 腊月; 30 for 半, 15 for 一刻. */
  value?: number;
}

export type TokenPatterns<Kind> = readonly (readonly [kind: Kind, pattern: RegExp])[];

const { raw } = String;
const NUMERAL = '[〇零一二两三四五六七八九十廿卅]';
const STEM = `[${STEMS.join('')}]`;
const BRANCH = `[${BRANCHES.join('')}]`;
const ANIMAL = `[${ZODIAC.join('')}]`;

/** Parts of the day and the hours that they include. Devices write 上午 and 下午 for am and pm. */
const PARTS_OF_DAY: readonly (readonly [words: string, has: (hour: number) => boolean])[] = [
  ['凌晨', (hour) => hour < 6],
  ['清晨 清早 早晨 早上 早 晨', (hour) => hour >= 4 && hour < 12],
  ['上午', (hour) => hour <= 12],
  ['正午 中午', (hour) => hour >= 11 && hour <= 14],
  ['下午 午后 pm', (hour) => hour >= 12],
  ['傍晚', (hour) => hour >= 16 && hour <= 20],
  ['晚上 晚间 夜晚 晚', (hour) => hour >= 17],
  ['半夜 深夜 夜里 夜间 午夜 夜', (hour) => (hour > 0 && hour < 6) || hour >= 20],
  ['am', (hour) => hour < 12],
];
export const HOURS_BY_PART_OF_DAY = new Map(
  PARTS_OF_DAY.flatMap(([words, has]) => words.split(' ').map((word) => [word, has])),
);

/**
 * Known words by kind, as patterns separated by spaces. A new word goes on a line of its kind. The
 * longest match wins, 公元前 over 公元, so the order doesn't matter.
 */
const WORDS: readonly (readonly [kind: string, words: string])[] = [
  ...[...'年月日点时分秒半闰过到,:'].map((word) => [word, word] as const),
  ['日', '号'],
  ['点', '点[钟整]'],
  ['时', '时候'],
  [':', raw`(?<=\d);(?=[0-5]\d(?![\d:]))`], // next to it on the keyboard
  ['到', '至'],
  ['闰', raw`润(?=(?:\d+|${NUMERAL}+)\s*月)`], // a leap month, often misspelled like this
  ['刻', raw`[1-7一二两三四五六七]\s*刻`], // quarters of an hour
  ['一', raw`元(?=\s*月)`],
  ['正', raw`[正冬腊]\s*月 大年(?=初)`], // only the lunar calendar has these months
  // And these days.
  ['初', raw`初[一二三四五六七八九十] 初十[一二三四五六七八九](?!\s*[点时]) 初\d\d?(?!\d)`],
  ['农', raw`[农阴旧夏]历 旧(?=\d) lunar\b (?<!\p{L})[农阴](?!\p{L})`], // the lunar calendar
  ['公', raw`[公阳西新国]历 [公西]元 (?<!\p{L})[公阳](?!\p{L})`], // the solar one
  ['龙', `${STEM}${BRANCH}年 ${ANIMAL}年 属${ANIMAL}`], // the name of a year
  ['午', raw`[ap]\.?m\b\.?`], // a part of the day
  // 早 is also part of names.
  ...[...HOURS_BY_PART_OF_DAY.keys()].map((word) => [word.length > 1 ? '午' : '早', word] as const),
  ['辰', `[早晚夜]?${STEM}?${BRANCH}时(?![间刻])`], // a double hour
  ['支', `${BRANCH}[初正末]? [上下]`], // by itself, it may mean a double hour or a part of the day
  ['-', '[-—–−‐_~]'],
  ['/', raw`[/\\]`],
  ['.', '[.。、·]'],
  ['(', '[()]'],

  // Ignored, even within a date or time:
  ['_', '的 大约 大概 差不多 应该是? 多一点 (?<!纽)约 (?:星期|礼拜|周)[一二三四五六日天]'],
  ['_', raw`t(?=\d)`], // 1990-05-03T08:15
  // Ignored beside a date or time, although some look like one:
  [
    '无',
    '前后 男 女 male female 出?生(?:时[候辰间]?)? 生日 生辰 时间 时辰 时刻 闰年 (?:中国|北京)(?:标准)?时间 点军区',
  ],
  ['无', '夏令时间? 夏时制'], // births are entered as shown by the clock
  ['无', raw`(?:utc|gmt)?\+0?8(?::?00)?(?!\d)`],
  ['无', '(?:[早晚]上?|[上中下]午)[好安] [一两三几]点(?:想|建议|疑问|问题)'],
  ['无', raw`1[3-9]\d{9}(?!\d) \d{17}[\dx](?!\d)`], // a phone number, an identity card number
  ['无', raw`(?:\d{1,4}(?:\.\d+)?|${NUMERAL}+)\s*(?:周?岁|公?斤|千克|kg|cm) \d{3,4}\s*克`],
  [
    '无',
    raw`重${NUMERAL}+点${NUMERAL}+(?:公?斤|千克) (?:\d+|${NUMERAL}+)\s*斤\s*(?:\d+|${NUMERAL}+)两`,
  ],
  // These may change the moment:
  ['?', '前 后 差 不 快 将近 次日 翌 隔 历 民国 公元前 太阳 当地 utc gmt'],
  ['?', '[国疆齐州洲东西南本地约敦顿京亚黎尼尔林科度谷拜矶哥山图华斯洋夷治]时间 伦多时间 乌市时间'],
  // 农力 may be 农历, or a name.
  ['?', raw`${NUMERAL}+\s*(?:天|更|周(?!\p{L})) [农阴][厉立利力](?!\p{L})`],
  [
    '?',
    raw`黎明 拂晓 黄昏 晌午 大早 饭 天亮 天刚亮 ${BRANCH}时[初末](?!\p{L}) ${BRANCH}{2}之间 (?<!(?:\d|${NUMERAL})\s*)日[出落]`,
  ],
  ['?', raw`(?<![\d.])\d+\.\d+(?=点) [a-z]+-?\d{5,}`], // 8.5点; an order number
  ['?', raw`(?<!:\d\d\.)[12]\d\d(?!\d|\s*年)`], // the start of 1230, but not a fraction of a second
];
const KEYWORDS = WORDS.flatMap(([kind, words]) =>
  words.split(' ').map((word) => [kind, new RegExp(word, 'uy')] as const),
);
const FALLBACK_PATTERNS: TokenPatterns<string> = [
  ['数', new RegExp(raw`[〇零]?\d+|${NUMERAL}+`, 'uy')],
  ['字', new RegExp(raw`(?!${NUMERAL})\p{Script=Han}`, 'uy')],
  ['a', /(?:(?!\p{Script=Han})\p{L})+/uy],
  [' ', /\s+/uy],
  [';', /[^\p{L}\d\s〇]/uy],
];

// biome-ignore format: rows of a table
const SIMPLIFIED: Readonly<Record<string, string>> = {
  點: '点', 時: '时', 號: '号', 農: '农', 曆: '历', 歷: '历', 陰: '阴', 陽: '阳', 閏: '闰', 臘: '腊', 國: '国',
  兩: '两', 鐘: '钟', 間: '间', 裡: '里', 裏: '里', 禮: '礼', 週: '周', 歲: '岁', 後: '后', 龍: '龙', '○': '〇',
};
/**
 * Matches 199005030815, possibly with the next digit being typed, but no phone or order numbers.
 */
const COMPACT_DATE =
  /(?<![a-z\d]-?)(?!\d{15}|1[3-9]\d{9}(?!\d))(\d{4})(\d\d)(\d\d)((?:\d\d)*)(?:(?=\d\s*[点时:])|\d?(?!\d))/g;

/** Letters typed for digits, l990 and 199O, and either zero in 二OO一年 and 一九九0年. */
const TYPOS: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/(?<![a-z])l(?=\d)/g, '1'],
  [/(?<=\d[0o]*)o(?![a-np-z])/g, '0'],
  [/(?<=[一二][〇零一二三四五六七八九0o]*)[0o](?=[〇零一二三四五六七八九0o]*\s*年)/g, '〇'],
];

export function tokenize(input: string): Token[] {
  const simplified = [...input.normalize('NFKC').toLowerCase()]
    .map((character) => SIMPLIFIED[character] ?? character)
    .join('');
  const corrected = TYPOS.reduce(
    (text, [pattern, replacement]) => text.replace(pattern, replacement),
    simplified,
  );
  const whole = corrected.replace(COMPACT_DATE, '$1-$2-$3 $4');
  const tokens: Token[] = [];
  for (let position = 0; position < whole.length; position += tokens.at(-1)!.text.length) {
    const { kind, text } = (longestMatch(whole, position, KEYWORDS) ??
      longestMatch(whole, position, FALLBACK_PATTERNS))!;
    tokens.push({
      kind: kind === '数' ? kindOfNumber(text) : kind,
      text,
      value: VALUES[kind]?.(text),
    });
  }
  return tokens;
}

/** Returns the longest match of the patterns at a position. They must be sticky. */
export function longestMatch<Kind>(whole: string, position: number, patterns: TokenPatterns<Kind>) {
  let longest: { kind: Kind; text: string } | undefined;
  for (const [kind, pattern] of patterns) {
    pattern.lastIndex = position;
    const text = pattern.exec(whole)?.[0] ?? '';
    if (text.length > (longest?.text.length ?? 0)) longest = { kind, text };
  }
  return longest;
}

/**
 * Returns its number of digits; 一 for 五, 十 for 十五 and 零五, 千 for 一九九〇, and 乱 for 七八,
 * which isn't a number.
 */
function kindOfNumber(text: string) {
  if (/\d/.test(text)) return String(Math.min(text.length, 9));
  if (/^[^十廿卅]{4}$/.test(text)) return '千';
  if (/^[^十廿卅]$/.test(text)) return '一';
  return /^(?:[〇零].|(?:[一二三四五]?十|[廿卅])[一二三四五六七八九]?)$/.test(text) ? '十' : '乱';
}

const VALUES: Readonly<Record<string, (text: string) => number>> = {
  数: parseChineseNumeral,
  初: (text) => parseChineseNumeral(text.replace('初', '')),
  一: () => 1,
  正: (text) => ({ 冬: 11, 腊: 12 })[text[0]] ?? 1,
  刻: (text) => 15 * parseChineseNumeral(text[0]),
  半: () => 30,
};
