import { expect, test } from 'vitest';
import { looksLikeMarkdown, type MarkdownBlock, parseInline, parseMarkdown } from './markdown';

/**
 * Formats a block as one line: `p text`, `h3 title`, `1. a / b`, `• a / b`, `a, b | c, d`, `code …`
 * or `---`.
 */
function shorthand(block: MarkdownBlock): string {
  switch (block.kind) {
    case 'code':
      return `code ${block.text}`;
    case 'heading':
      return `h${block.level} ${block.text}`;
    case 'list':
      return `${block.isNumbered ? '1.' : '•'} ${block.items.join(' / ')}`;
    case 'table':
      return [block.head, ...block.rows].map((cells) => cells.join(',')).join(' | ');
    case 'rule':
      return '---';
    case 'paragraph':
      return `p ${block.text}`;
  }
}

test.each<[string, string[]]>([
  ['', []],
  [' \n\t\n　', []],
  ['a\r\nb', ['p a', 'p b']],
  ['a\n\n  b', ['p a', 'p   b']],
  ['---', ['---']],
  [' --- \n***\n- - -', ['---', '---', '• - -']],
  ['1. x\n- y\n7. z', ['1. x / y / z']],
  ['- y\n3. z\n* a\n+ b', ['• y / z', 'p * a', 'p + b']],
  ['  - y\n    - z', ['• y / z']],
  ['5. a\n9. b\n10.c', ['1. a / b', 'p 10.c']],
  ['| a | b |\n| c | d |', ['a,b']],
  ['| a | b |\ntext', ['p | a | b |', 'p text']],
  ['| **a** | ** |\n|---|---|\n| c |\n  |\nd | e', ['a,** | c, | ,', 'p d | e']],
  ['a | b\n|c|d|e|\n|-|-|-|\n|1||3|4|', ['p a | b', 'c,d,e | 1,,3']],
  [
    '### **a** \n#### b\n # c\n## d\n##### e\n###f',
    ['h3 **a**', 'h4 b', 'p  # c', 'p ## d', 'p ##### e', 'p ###f'],
  ],
  ['```js\n a\n\n- b \n\n``` x\nc', ['code  a\n\n- b', 'p c']],
  ['a\n```\n| b |\n\n| c |', ['p a', 'code | b |\n\n| c |']],
  ['> a\n<b>c</b>\n[d](e)', ['p > a', 'p <b>c</b>', 'p [d](e)']],
])('parses %j as %j', (text, blocks) => {
  expect(parseMarkdown(text).map(shorthand)).toEqual(blocks);
});

test.each([
  ['**粗体**字', 'strong:粗体 字'],
  ['**结论：**宜静', 'strong:结论： 宜静'],
  ['***x***', '* strong:x *'],
  ['`a`b', 'code:a b'],
  ['*a* `b*c` **d**', 'em:a   code:b*c   strong:d'],
  ['**a* b', '* em:a  b'],
  ['**a `b', '**a `b'],
])('splits %s into the spans %s', (text, spans) => {
  expect(
    parseInline(text)
      .map(({ mark, text: words }) => (mark ? `${mark}:${words}` : words))
      .join(' '),
  ).toBe(spans);
});

test.each([
  ['宜静', false],
  ['**宜静**', false],
  ['#### 宜\n***\n`静`', false],
  ['a | b', false],
  ['2024-03-05', false],
  ['-5 度', false],
  ['宜\n| 静', true],
  [' | 宜', true],
  ['宜```静', true],
  ['### 宜', true],
  ['宜\n### 静', true],
  ['宜\n  - 静', true],
  ['12. 宜', true],
  ['宜\n---\n静', true],
  [' --- ', true],
])('detects whether %j has blocks: %s', (text, expected) => {
  expect(looksLikeMarkdown(text)).toBe(expected);
});
