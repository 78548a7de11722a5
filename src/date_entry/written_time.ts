import { BRANCHES, EarthlyBranch, STEMS } from '../calendar_core/core/cycle';
import { chineseNumeralValue } from '../calendar_core/core/text';

export type WrittenCalendar = 'solar' | 'lunar';

export interface WrittenDay {
  /** None where the text leaves it out: 农历四月初九. */
  year?: number;
  month: number;
  isLeapMonth: boolean;
  day: number;
  /** Those that the text names for the day, or to which it can only belong. */
  calendars: readonly WrittenCalendar[];
}

/** A word for a part of the day, with the hours that it can have. */
interface PartOfDay {
  word: string;
  has(hour: number): boolean;
}

/** What somebody wrote of a time, among other words. What it means is for others to say. */
export interface WrittenTime {
  /** Two where a day is told in both calendars. */
  days: readonly WrittenDay[];
  /** Hour, minute and second, as far as they are there. */
  clock: readonly number[];
  /** 8点 is the full hour; 08 among digits says nothing of minutes. */
  isSpoken: boolean;
  part?: PartOfDay;
  /** With 早, 晚 or 夜 where the text halves 子, and the quarters of an hour that have passed of it. */
  doubleHour?: { branch: EarthlyBranch; half: string; quarters: number };
  /** 7-9点 */
  span?: { text: string; from: number };
  /** A word that may make it another moment. Names, places and the like don't. */
  unclear?: string;
}

const SIMPLIFIED: Readonly<Record<string, string>> = {
  ...{ 點: '点', 時: '时', 號: '号', 農: '农', 曆: '历', 歷: '历', 陰: '阴', 陽: '阳', 閏: '闰', 臘: '腊', 國: '国' },
  ...{ 兩: '两', 鐘: '钟', 間: '间', 裡: '里', 裏: '里', 禮: '礼', 週: '周', 歲: '岁', 後: '后', 龍: '龙', '○': '〇' },
};

const PILLAR = `[${STEMS.join('')}][${BRANCHES.join('')}]`;
/** Read to its end: 十五 isn't 十 and a 五 that belongs to the next number. */
const ONES = '(?:[一二三四五六七八九]|(?![一二三四五六七八九]))';
const NUMBER = `(?:[〇零]?\\d\\d?(?!\\d)|[二三四五]?十${ONES}|[廿卅]${ONES}|[〇零]?[一二两三四五六七八九]|[〇零])`;
const YEAR = '(?:(?<!\\d)(?:\\d{4}|\\d{3}(?= *年))|[〇零一二三四五六七八九]{4})';
const [HOUR_BEFORE, HOUR_NEXT] = [`(?<=${NUMBER} *[点时]) *`, `(?= *${NUMBER} *[点时:])`];

/** Each way to write a time becomes one, 1990年5月3日 8:15, and numbers that tell of something else go. */
const ONE_WAY = (
  [
    ['(?<!\\d)(?:1[3-9]\\d{9}|\\d{17}[\\dx])(?!\\d)', ' '], // of a phone or an identity card
    [`(?:\\d+\\.)?(?:${NUMBER}|\\d+) *(?:周?岁|公?斤(?:${NUMBER}两)?|千?克|kg)`, ' '],
    ['(?:星期|礼拜|周)[一二三四五六日天]|(?:utc|gmt)?\\+0?8(?::?00)?(?!\\d)|的', ' '],
    [`\\(?(?:${PILLAR}|[鼠牛虎兔龙蛇马羊猴鸡狗猪])年\\)?`, ' '],
    ['[农阴旧夏]历|(?<!\\p{L})[农阴](?!\\p{L})', '☾'],
    ['[公阳西新国]历|[公西]元(?!前)|(?<!\\p{L})[公阳](?!\\p{L})', '☉'],
    ['(?<!\\d-?)(?!\\d{15})(\\d{4})(\\d\\d)(\\d\\d)((?:\\d\\d)*)\\d?(?!\\d)', '$1年$2月$3日 $4'],
    ['(?<!\\d)(\\d{4})(\\s)(\\d\\d?)\\2(\\d\\d?)\\2(\\d\\d?)\\2(\\d\\d?)(?!\\d)', '$1年$3月$4日 $5:$6'], // columns of a table
    ['(?<!\\d)(\\d{4})([-/.。、,_—–\\\\\\s]+)(\\d\\d?)\\2(\\d\\d?)(?!\\d)', '$1年$3月$4日'],
    ['^(?!.*\\d{3})(\\D*)\\d\\d([-/.])(\\d\\d?)\\2(\\d\\d?)(?!\\d)', '$1$3月$4日'], // 90 is no year
    ['(?<=日)t(?=\\d)', ' '],
    [`${HOUR_BEFORE}(?:[一1] *刻)`, '15分'],
    [`${HOUR_BEFORE}(?:半|[二两2] *刻)`, '30分'],
    [`${HOUR_BEFORE}(?:[三3] *刻)`, '45分'],
  ] as const
).map(([pattern, written]) => [new RegExp(pattern, 'gu'), written] as const);

const GAP = '[\\s(),☾☉]*';
const DAY = new RegExp(
  `(?:(${YEAR}) *[年\\s]${GAP})?(闰?) *(${NUMBER}|[元正冬腊]) *月${GAP}(初?${NUMBER})(?! *[点时:\\d]) *[日号]?`,
  'gu',
);
/** A day from the eleventh on that is written in numerals without 日 is one of the lunar calendar, too: 四月十二. */
const LUNAR_DAY = /闰|初|廿|卅|[正冬腊] *月|月 *[二三]?十[一二三四五六七八九]? *$/;
const MONTH_NAMES: Readonly<Record<string, number>> = { 元: 1, 正: 1, 冬: 11, 腊: 12 };

/** Devices write 上午 and 下午 for am and pm. */
const PARTS_OF_DAY: readonly (readonly [words: RegExp, has: PartOfDay['has']])[] = [
  [/凌晨/, (hour) => hour < 6],
  [RegExp(`清晨|清早|早晨|早上|早${HOUR_NEXT}`), (hour) => hour >= 4 && hour < 12],
  [/上午/, (hour) => hour <= 12],
  [/正午|中午/, (hour) => hour >= 11 && hour <= 14],
  [/下午|午后|(?<![a-z])p\.?m\b\.?/, (hour) => hour >= 12],
  [/傍晚/, (hour) => hour >= 16 && hour <= 20],
  [RegExp(`晚上|晚间|夜晚|晚${HOUR_NEXT}`), (hour) => hour >= 17],
  [/半夜|深夜|夜里|夜间|午夜/, (hour) => (hour > 0 && hour < 6) || hour >= 20],
  [/(?<![a-z])a\.?m\b\.?/, (hour) => hour < 12],
];

const DOUBLE_HOUR = new RegExp(
  `([早晚夜]?)[${STEMS.join('')}]?([${BRANCHES.join('')}])时(?![间刻])(?: *([1-7一二三四五六七]) *刻)?`,
);
const SPAN = /(?<!\d)(\d\d?)(?::\d\d)? *[点时]? *[-~—–至到] *\d\d?(?::\d\d)?(?!\d)(?: *[点时])?/;
const CLOCK = new RegExp(
  `(?<![\\d.])(${NUMBER}) *(?:[点时] *(?:(${NUMBER}) *分?(?: *(${NUMBER}) *秒)?)?|:(\\d\\d?)(?::(\\d\\d?)(?:[.,]\\d+)?)?)(?!\\d)`,
);
/** Digits right behind the day, if nothing says what else they count: 0815, 8.15, 830. But 123 may be half of 1230. */
const BARE_CLOCK = /(?<=◆[\s,]*)(\d\d?(?:\.\d\d)+|[3-9]\d\d|(?:\d\d){1,3})(?=\s*(?:$|[男女]|[^\p{L}\d\s.:]))/u;

/** Left over, these may tell of another time than the one that was read. */
const UNCLEAR = new RegExp(
  `\\d|${NUMBER}[年月日号点时分刻]|前|后|差|不|快|将近|次日|翌|隔|第二|闰(?!年)|历|民国|太阳|当地|[国东约敦]时间|(?<!北)京时间|` +
    `[${BRANCHES.join('')}]时(?!间)|^[${BRANCHES.join('')}][初正末]?$|${PARTS_OF_DAY.map(([words]) => words.source).join('|')}`,
);
/** Letters behind the time may name another zone. */
const FOREIGN = /^(?!(?:fe)?male$).*(?!\p{Script=Han})\p{L}/u;

export function readWrittenTime(written: string): WrittenTime {
  let text = [...written.normalize('NFKC').toLowerCase()].map((sign) => SIMPLIFIED[sign] ?? sign).join('');
  for (const [pattern, oneWay] of ONE_WAY) text = text.replace(pattern, oneWay);
  const days = daysIn(text);
  text = text.replace(DAY, '◆');
  const take = (pattern: RegExp) => {
    const found = pattern.exec(text);
    if (found) text = text.replace(pattern, ' ');
    return found;
  };
  const part = PARTS_OF_DAY.find(([words]) => words.test(text));
  const word = part && take(part[0])![0];
  const doubleHour = take(DOUBLE_HOUR);
  const span = take(SPAN);
  const clock = take(CLOCK) ?? take(BARE_CLOCK);
  const words = (among: string) => among.split(/[^\p{L}\p{N}]+/u);
  return {
    days,
    clock: clock ? clockOf(clock) : [],
    isSpoken: /[点时]/.test(clock?.[0] ?? ''),
    part: part && { word: word!, has: part[1] },
    doubleHour: doubleHour
      ? {
          half: doubleHour[1],
          branch: EarthlyBranch.named(doubleHour[2]),
          quarters: chineseNumeralValue(doubleHour[3] ?? '0'),
        }
      : undefined,
    span: span ? { text: span[0], from: Number(span[1]) } : undefined,
    unclear:
      words(text).find((word) => UNCLEAR.test(word)) ??
      words(text.split('◆').slice(1).join(' ')).find((word) => FOREIGN.test(word)),
  };
}

/** The numbers that were found, or the pairs in a row of digits. */
function clockOf([written, ...numbers]: RegExpExecArray) {
  const digits = written.replaceAll('.', '');
  const isRow = /^\d+$/.test(digits);
  const pairs = digits.padStart(digits.length + (digits.length % 2), '0').match(/\d\d/g)!;
  return (isRow ? pairs : numbers.filter(Boolean)).map(chineseNumeralValue);
}

/** 公历1990年5月3日（农历四月初九）: the name of a calendar stands before its day, or anywhere if there is one day. */
function daysIn(text: string): WrittenDay[] {
  const found = [...text.matchAll(DAY)];
  return found.map((match, place) => {
    const [written, year, leap, month, day] = match;
    const previous = found[place - 1];
    const from = previous ? previous.index + previous[0].length : 0;
    const around = found.length > 1 ? text.slice(from, match.index + written.length) : text;
    const calendars: WrittenCalendar[] = around.includes('☉') ? ['solar'] : [];
    if (around.includes('☾') || LUNAR_DAY.test(written)) calendars.push('lunar');
    return {
      year: year ? chineseNumeralValue(year) : undefined,
      month: MONTH_NAMES[month] ?? chineseNumeralValue(month),
      isLeapMonth: leap !== '',
      day: chineseNumeralValue(day.replace('初', '')),
      calendars,
    };
  });
}
