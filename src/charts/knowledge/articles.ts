interface TextRun {
  text: string;
  styles?: { type: string; value?: string }[];
}

interface KnowledgeBlock {
  id: string;
  type: 'heading' | 'paragraph' | 'topic' | 'bulleted_list' | 'numbered_list';
  position: number;
  content: {
    level?: number;
    anchor?: string;
    text?: TextRun[];
    items?: { text: TextRun[]; level: number }[];
    topicId?: string;
    topicName?: string;
    color?: string;
  };
}

/** A document in the format of posts. */
export type KnowledgeArticle = { id: string; title: string; blocks: KnowledgeBlock[] };

type DraftBlock = Pick<KnowledgeBlock, 'type' | 'content'>;

const run = (text: string): TextRun => ({ text });
const bold = (text: string, color?: string): TextRun => ({
  text,
  styles: [{ type: 'bold' }, ...(color ? [{ type: 'color', value: color }] : [])],
});
const heading = (level: number, text: string): DraftBlock => ({
  type: 'heading',
  content: { level, text: [bold(text)] },
});
const section = (text: string) => heading(2, text);
const paragraph = (...runs: (string | TextRun)[]): DraftBlock => ({
  type: 'paragraph',
  content: { text: runs.map((part) => (typeof part === 'string' ? run(part) : part)) },
});
/** A term with a colon at the beginning of an item is bold. */
const item = (text: string) => {
  const end = text.indexOf('：') + 1;
  if (end === 0) return { text: [run(text)], level: 1 };
  return { text: [bold(text.slice(0, end)), run(text.slice(end))], level: 1 };
};
const bullets = (...items: string[]): DraftBlock => ({
  type: 'bulleted_list',
  content: { items: items.map(item) },
});
const numbers = (...items: string[]): DraftBlock => ({
  type: 'numbered_list',
  content: { items: items.map(item) },
});

interface Draft {
  title: string;
  summary: string;
  topic: [name: string, color: string];
  parts: DraftBlock[];
}

const DRAFTS: Draft[] = [
  {
    title: '易学基础 - 阴阳五行入门',
    summary:
      '阴阳五行是中国古代哲学的重要组成部分，用于解释宇宙万物的变化规律。本文将详细介绍阴阳五行的基本概念和应用。',
    topic: ['易学基础', '#4A90E2'],
    parts: [
      heading(1, '阴阳五行基础理论'),
      paragraph(
        '阴阳说的是一件事物的两面，五行说的是事物之间的关系。命理、占卜与风水都以此为共同语言。',
      ),
      section('一、阴阳的概念'),
      paragraph('阴与阳不是两样东西，而是一体两面：', bold('相互依存，此消彼长，物极则反。')),
      bullets('属阳：昼、动、外；天干甲丙戊庚壬', '属阴：夜、静、内；天干乙丁己辛癸'),
      section('二、五行学说'),
      paragraph(
        '五行是',
        bold('木、火、土、金、水', '#E53935'),
        '五种气的状态：木生发，火炎上，土承载，金收敛，水润下。',
      ),
      section('三、五行的相生相克'),
      paragraph('依次相生，隔位相克；有生有克，才能平衡。'),
      bullets(
        '相生：木生火，火生土，土生金，金生水，水生木',
        '相克：木克土，土克水，水克火，火克金，金克木',
      ),
    ],
  },
  {
    title: '六爻占卜详解',
    summary: '六爻占卜是传统易学中的重要占卜方法，通过六个爻位的变化来预测事物的发展趋势。',
    topic: ['占卜方法', '#FF6B6B'],
    parts: [
      heading(1, '六爻占卜基础'),
      paragraph(
        '六爻以三枚铜钱成卦，给六爻配上地支与六亲，选定代表所问之事的用神，看它的旺衰与动静来断事。',
      ),
      section('一、六爻的基本概念'),
      paragraph('爻自下而上数，各有其位：'),
      numbers(
        '初爻：元士，事情的开端',
        '二爻：大夫，内卦之中',
        '三爻：三公，内外之交',
        '四爻：诸侯，初入外卦',
        '五爻：天子，全卦之尊',
        '上爻：宗庙，事情的终局',
      ),
      section('二、起卦方法'),
      paragraph('专注一事，掷钱六次，自初爻记起。有字的一面为正面，记三，另一面记二，三钱相加：'),
      bullets('七为少阳，八为少阴，都是静爻', '九为老阳，动而变阴', '六为老阴，动而变阳'),
    ],
  },
  {
    title: '梅花易数基础',
    summary: '梅花易数是一种以数字起卦的占卜方法，简单易学，适合初学者入门。',
    topic: ['易数占卜', '#4ECDC4'],
    parts: [
      heading(1, '梅花易数入门'),
      paragraph('梅花易数相传出自北宋邵雍。它不用铜钱蓍草，凡有数可取，便能成卦。'),
      section('一、梅花易数的特点'),
      bullets(
        '取数自由：时间、字数、声音皆可',
        '体用分明：动爻所在的经卦为用，是所问之事；另一卦为体，是自己',
        '以生克断：用生体、体克用、比和为吉，体生用为耗，用克体为凶',
      ),
      section('二、起卦方法'),
      paragraph(
        '八卦之数为乾一兑二离三震四巽五坎六艮七坤八。以农历时间起卦，年与时取地支序数，子为一：',
      ),
      numbers(
        '年、月、日数相加，除以八，余数为上卦',
        '再加时数，除以八，余数为下卦',
        '同一总数除以六，余数为动爻；整除则取除数',
      ),
    ],
  },
  {
    title: '奇门遁甲入门指南',
    summary: '奇门遁甲是古代术数中的高级预测学，涉及天时、地利、人和的综合分析。',
    topic: ['高级预测', '#9B59B6'],
    parts: [
      heading(1, '奇门遁甲概述'),
      paragraph(
        '奇门与太乙、六壬并称三式。“奇”是乙丙丁三奇，“门”是八门，甲隐于六仪之下，故称“遁甲”。',
      ),
      section('一、奇门遁甲的核心要素'),
      paragraph('冬至后用阳遁，夏至后用阴遁，各分九局。一局由四层叠成：'),
      bullets(
        '九宫：洛书方位，定地利',
        '九星：蓬任冲辅英芮柱心禽，主天时',
        '八门：休生伤杜景死惊开，主人事',
        '八神：值符、腾蛇、太阴、六合等，主暗中的助力与阻力',
      ),
      section('二、应用领域'),
      paragraph('先找用神落在哪一宫，再看该宫各层的生克与旺衰：'),
      bullets(
        '择时择方，取三奇与吉门同宫',
        '预测事情：求财看生门，事业看开门，疾病看天芮',
        '判断主客：先动为客，后动为主',
      ),
    ],
  },
  {
    title: '四柱八字命理分析',
    summary: '四柱八字是通过出生年月日时来推算个人命运的方法，历史悠久。',
    topic: ['命理分析', '#E67E22'],
    parts: [
      heading(1, '四柱八字基础'),
      paragraph(
        '出生的年、月、日、时各记一组干支，合为八字。日干代表自己，称为日主，其余七字都看它与日主的关系。',
      ),
      section('一、四柱的构成'),
      paragraph('年以立春换，月以十二节换，与农历初一无关：'),
      numbers(
        '年柱：祖上与早年',
        '月柱：父母与青年；月令断旺衰最重',
        '日柱：自己与配偶',
        '时柱：子女与晚年',
      ),
      section('二、分析内容'),
      paragraph('先断日主强弱，再定喜忌，然后看岁运：'),
      bullets(
        '十神：各字与日主的生克，如正官、食神',
        '格局：以月令所藏之神为主',
        '大运：自月柱顺推或逆推，十年一步',
        '流年：当年干支与命局、大运的作用',
      ),
    ],
  },
];

const idOf = (index: number) => `knowledge_00${index + 1}`;

/** The articles in display order. */
export const knowledgeEntries = DRAFTS.map(({ title, summary }, index) => ({
  id: idOf(index),
  title,
  summary,
}));

/** Returns a document of blocks. For an unknown id, it says that there is no content. */
export function knowledgeArticleById(id: string): KnowledgeArticle {
  const index = knowledgeEntries.findIndex((entry) => entry.id === id);
  if (index < 0) {
    return {
      id,
      title: '知识库内容',
      blocks: [{ id: 'block_001', position: 1, ...paragraph('暂无内容') }],
    };
  }
  const { title, topic, parts } = DRAFTS[index];
  const blocks = parts.map(({ type, content }, i): KnowledgeBlock => {
    const anchor = `section-${parts.slice(0, i + 1).filter((part) => part.type === 'heading').length}`;
    return {
      id: blockId(i),
      type,
      position: i + 1,
      content: type === 'heading' ? { ...content, anchor } : content,
    };
  });
  const [topicName, color] = topic;
  const content = { topicId: `topic_00${index + 1}`, topicName, color };
  // Below the heading and the first paragraph. The others keep their positions.
  blocks.splice(2, 0, { id: `${blockId(1)}_topic`, type: 'topic', position: 2.5, content });
  return { id, title, blocks };
}

const blockId = (index: number) => `block_${String(index + 1).padStart(3, '0')}`;
