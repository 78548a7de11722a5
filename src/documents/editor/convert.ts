import type { Mark, Node } from 'prosemirror-model';
import {
  type AtomicBlock,
  emptyParagraph,
  isTextBlock,
  type PostBlock,
  type TextAttributes,
  type TextBlock,
} from '../blocks';
import { schema } from './schema';

/** Converts blocks to a ProseMirror document. */
export function toEditorDocument(blocks: readonly PostBlock[]): Node {
  return schema.node('doc', null, (blocks.length ? blocks : [emptyParagraph()]).map(toNode));
}

export function toNode(block: PostBlock): Node {
  if (!isTextBlock(block)) return schema.node('atomic', { id: block.id, block });
  const { runs, kind, ...attributes } = block;
  return schema.node(kind, attributes, runs.flatMap(inlineOf));
}

function inlineOf(run: TextAttributes): Node[] {
  const marks = marksOf(run);
  const lines = run.text.split('\n').map((line) => (line ? [schema.text(line, marks)] : []));
  return lines.flatMap((line, i) =>
    i ? [schema.node('lineBreak', null, undefined, marks), ...line] : line,
  );
}

const SIMPLE_MARKS = ['bold', 'italic', 'underline', 'strikethrough'] as const;

function marksOf(run: TextAttributes): Mark[] {
  const {
    color,
    highlight,
    link,
    mentionUserId: userId,
    mentionNickname: nickname,
    topicId,
    topicName,
  } = run;
  const marks = SIMPLE_MARKS.filter((name) => run[name]).map((name) => schema.mark(name));
  if (color) marks.push(schema.mark('color', { value: color }));
  if (highlight) marks.push(schema.mark('background', { value: highlight }));
  if (link) marks.push(schema.mark('link', { href: link }));
  if (userId !== undefined) {
    marks.push(schema.mark('mention', { userId, nickname: nickname ?? '' }));
  }
  if (topicId !== undefined) {
    marks.push(schema.mark('topic', { topicId, topicName: topicName ?? '' }));
  }
  return marks;
}

/** Nodes are immutable, so only edited ones are converted again. */
const blockCache = new WeakMap<Node, PostBlock>();

export function fromEditorDocument(document: Node): PostBlock[] {
  return document.children.map((node) => {
    const block = blockCache.get(node) ?? fromNode(node);
    blockCache.set(node, block);
    return block;
  });
}

function fromNode(node: Node): PostBlock {
  if (node.type === schema.nodes.atomic) {
    return { ...(node.attrs.block as AtomicBlock), id: node.attrs.id };
  }
  return { ...node.attrs, kind: node.type.name, runs: runsOf(node) } as TextBlock;
}

function runsOf(node: Node): TextAttributes[] {
  const runs: TextAttributes[] = [];
  let marks: readonly Mark[] | undefined;
  for (const child of node.children) {
    const text = child.text ?? '\n';
    if (marks && sameMarks(marks, child.marks)) runs.at(-1)!.text += text;
    else runs.push({ text, ...attributesOf(child.marks) });
    marks = child.marks;
  }
  return runs;
}

const sameMarks = (a: readonly Mark[], b: readonly Mark[]) =>
  a.length === b.length && a.every((mark, i) => mark.eq(b[i]));

function attributesOf(marks: readonly Mark[]): Partial<TextAttributes> {
  const attributes: Partial<TextAttributes> = {};
  for (const { type, attrs } of marks) {
    switch (type.name) {
      case 'link':
        attributes.link = attrs.href;
        break;
      case 'mention':
        attributes.mentionUserId = attrs.userId;
        attributes.mentionNickname = attrs.nickname;
        break;
      case 'topic':
        attributes.topicId = attrs.topicId;
        attributes.topicName = attrs.topicName;
        break;
      case 'background':
        attributes.highlight = attrs.value;
        break;
      default:
        Object.assign(attributes, { [type.name]: attrs.value ?? true });
    }
  }
  return attributes;
}
