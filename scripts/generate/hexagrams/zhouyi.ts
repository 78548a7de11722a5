import { readFileSync } from 'node:fs';
import { type Hexagram, hexagrams } from '../../../src/charts/casting/hexagrams';

export interface HexagramText {
  judgement: string;
  /**
   * Line texts from the bottom up, each with its name ("初九：…"). The first two hexagrams have a
   * seventh.
   */
  lines: string[];
}

/**
 * Reads the text of the 周易, and checks that the name of each line matches its position and kind.
 */
export function readZhouyi(): HexagramText[] {
  const blocks = readFileSync(new URL('zhouyi.txt', import.meta.url), 'utf8')
    .trim()
    .split('\n\n');
  return hexagrams.map((hexagram, index) => {
    const { number, shortName } = hexagram;
    const [title, judgement, ...texts] = blocks[index].split('\n');
    const lineNames = lineNamesOf(hexagram);
    const found = texts.map((text) => text.slice(0, text.indexOf('：')));
    if (title !== `${number} ${shortName}` || found.join() !== lineNames.join()) {
      throw new Error(
        `zhouyi.txt: expected ${number} ${shortName} with ${lineNames}, found ${title} with ${found}`,
      );
    }
    const incomplete = [judgement, ...texts].find(
      (text) => !/^[^。？]+([。？][^。？]+)*。$/.test(text),
    );
    if (incomplete !== undefined) {
      throw new Error(`zhouyi.txt: ${title}: incomplete sentences: ${incomplete}`);
    }
    return { judgement, lines: texts };
  });
}

function lineNamesOf({ number, lines }: Hexagram) {
  const names = lines.map(lineName);
  if (number === 1) names.push('用九');
  if (number === 2) names.push('用六');
  return names;
}

function lineName(line: number, index: number) {
  const kind = line ? '九' : '六';
  if (index === 0) return `初${kind}`;
  if (index === 5) return `上${kind}`;
  return kind + '二三四五'[index - 1];
}
