import type { DaliurenChart } from './engine/chart_data';
import { EARTH_PLATE } from './engine/plate';

// Describes the chart for screen readers. It names the places that sighted users see by their
// position.

/** Generals and relatives. Each character of the board occurs in only one of them. */
// biome-ignore format: rows of a table
const WORDS = [
  '贵人', '螣蛇', '朱雀', '六合', '勾陈', '青龙', '天空', '白虎', '太常', '玄武', '太阴', '天后',
  '兄弟', '父母', '子孙', '官鬼', '妻财',
];
const wordOf = (character: string) => WORDS.find((word) => word.includes(character))!;

const joinParts = (...parts: (string | false)[]) => parts.filter(Boolean).join('，');

/** 子上酉，螣蛇，遁癸, from 子 on around the board. */
export const describePlate = ({ tianDiPan }: DaliurenChart) =>
  EARTH_PLATE.map(({ index, name }, i) => {
    const { dizhi, guishen, tiangan, iskongwang } = tianDiPan[i];
    const stem = tiangan === '〇' ? '空亡' : `遁${tiangan}`;
    return {
      index,
      text: joinParts(`${name}上${dizhi}`, wordOf(guishen), stem, iskongwang && '踏空'),
    };
  })
    .sort((a, b) => a.index - b.index)
    .map(({ text }) => text);

/** 初传：兄弟丙寅，天后 */
export const describeTransmissions = ({ sanChuanData }: DaliurenChart) =>
  sanChuanData.map(({ liuqin, tiangan, dizhi, guishen, istakong }, i) =>
    joinParts(
      `${'初中末'[i]}传：${wordOf(liuqin)}${tiangan}${dizhi}`,
      wordOf(guishen),
      !tiangan && '空亡',
      istakong && '踏空',
    ),
  );

/** 一课：己上亥，六合 */
export const describeLessons = ({ siKeData }: DaliurenChart) =>
  siKeData
    .toReversed()
    .map(
      ({ tianpan, dipan, guishen }, i) =>
        `${'一二三四'[i]}课：${dipan}上${tianpan}，${wordOf(guishen)}`,
    );
