import { expect, test } from 'vitest';
import { knowledgeArticleById, knowledgeEntries } from './articles';

test('numbers the blocks of each article, and the anchors of its headings', () => {
  for (const { id, title } of knowledgeEntries) {
    const article = knowledgeArticleById(id);
    const { blocks } = article;
    expect([article.id, article.title, blocks[2].type]).toEqual([id, title, 'topic']);
    expect(new Set(blocks.map((block) => block.id)).size).toBe(blocks.length);
    expect(blocks.map(({ position }) => position)).toEqual([
      1,
      2,
      2.5,
      ...blocks.slice(3).map((_, i) => i + 3),
    ]);
    const headings = blocks.filter(({ type }) => type === 'heading');
    expect(headings.map(({ content }) => content.anchor)).toEqual(
      headings.map((_, i) => `section-${i + 1}`),
    );
  }
});

test('says that there is no article with an unknown id', () => {
  const { blocks } = knowledgeArticleById('0');
  expect(blocks.map(({ content }) => content.text)).toEqual([[{ text: '暂无内容' }]]);
});
