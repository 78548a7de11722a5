import { type JsonObject, requireObject } from '../app/json';
import { log } from '../app/log';
import { firstCharacters } from '../app/truncate';
import {
  emptyParagraph,
  hasVisibleText,
  isEmptyParagraph,
  isTextBlock,
  type PostBlock,
  plainText,
} from './blocks';
import { parseArray, parseBlock } from './parse_block';
import { serializeBlock } from './serialize_block';
import { splitLongParagraph } from './split_paragraph';

/**
 * A document of the block editor: a post, an article, or the notes of a chart. `blocks.ts` defines
 * its model, `parse_block.ts` and `serialize_block.ts` its storage format, `document_view.tsx`
 * renders it, and `editor/` edits it.
 */
export class PostDocument {
  constructor(
    readonly id: string,
    readonly title: string,
    readonly blocks: readonly PostBlock[],
    /**
     * Tombstones of rewritten or deleted paragraphs, by which merging recognizes an older copy of a
     * note.
     */
    readonly former: readonly string[] = [],
  ) {}

  static empty = () => new PostDocument(`${Date.now()}`, '', [emptyParagraph()]);

  /**
   * Parses a note. Long paragraphs aren't split, because merging compares them. Throws if the text
   * isn't a document.
   */
  static fromJsonText(text: string): PostDocument {
    const json = requireObject(JSON.parse(text));
    return PostDocument.fromJson(json, parseUnsplit(json.blocks));
  }

  /**
   * Fills in missing values; throws if a value has the wrong type. Thousands of blocks can be
   * parsed before, in batches.
   */
  static fromJson(json: JsonObject, parsed = parseBlockList(json.blocks)): PostDocument {
    const blocks = withUniqueIds(parsed);
    return new PostDocument(
      String(json.id ?? Date.now()),
      String(json.title ?? ''),
      blocks.length ? blocks : [emptyParagraph()],
      parseArray(json.former).map(String),
    );
  }

  /**
   * Parses a published document. Never throws: returns an empty one if it is missing or invalid.
   */
  static fromStored(json?: JsonObject): PostDocument {
    try {
      return json ? PostDocument.fromJson(json) : PostDocument.empty();
    } catch (error) {
      log.warn('无法读取文档', error);
      return PostDocument.empty();
    }
  }

  /** Whether there is only blank text. */
  get isEmpty() {
    return this.blocks.every(
      (block) => block.kind !== 'highlight' && isTextBlock(block) && !hasVisibleText(block.runs),
    );
  }

  toJson() {
    const now = new Date().toISOString();
    const navigation: JsonObject[] = [];
    const blocks = trimTrailingEmptyParagraphs(this.blocks).map((block, position) => {
      const json = { ...serializeBlock(block, position), createdAt: now, updatedAt: now };
      if (block.kind !== 'heading') return json;
      const text = firstCharacters(plainText(block), MAX_HEADING_LENGTH);
      const anchor = anchorOf(text, navigation.length + 1);
      navigation.push({ id: block.id, level: block.level, text, anchor, children: [] });
      return { ...json, content: { ...json.content, anchor } };
    });
    const { id, title, former } = this;
    const document = {
      id,
      title,
      blocks,
      createdAt: now,
      updatedAt: now,
      navigation,
      watermark: { enabled: false },
    };
    return former.length ? { ...document, former } : document;
  }
}

/** Parses a stored list of blocks, or a batch of it. */
export const parseBlockList = (stored: unknown): PostBlock[] =>
  parseUnsplit(stored).flatMap(splitLongParagraph);

const parseUnsplit = (stored: unknown): PostBlock[] =>
  parseArray(stored).flatMap((block) =>
    typeof block === 'object' && block ? parseBlock(block as JsonObject) : [],
  );

export function trimTrailingEmptyParagraphs(blocks: readonly PostBlock[]): readonly PostBlock[] {
  const last = blocks.findLastIndex((block) => !isEmptyParagraph(block));
  return blocks.slice(0, last + 1);
}

/**
 * Headings are repeated three times, so a document of headings only would otherwise become four
 * times as long.
 */
const MAX_HEADING_LENGTH = 50;

function anchorOf(name: string, count: number): string {
  const slug = name.toLowerCase().replace(/[^\w\u4e00-\u9fa5\s-]/g, '');
  return `#${slug.replace(/\s+/g, '-')}-${count}`;
}

function withUniqueIds(blocks: PostBlock[]): PostBlock[] {
  const taken = new Set<string>();
  const nextSuffixes = new Map<string, number>(); // a document can repeat a line thousands of times
  return blocks.map((block) => {
    let { id } = block;
    let suffix = nextSuffixes.get(id) ?? 2;
    for (; taken.has(id); suffix++) id = `${block.id}+${suffix}`;
    nextSuffixes.set(block.id, suffix);
    taken.add(id);
    return { ...block, id };
  });
}
