import type { JsonObject } from '../app/json';
import type { DivinationRecordBlock, PostBlock, TextAttributes } from './blocks';

/** Serializes for `JSON.stringify`, which omits undefined values. The document adds timestamps. */
export function serializeBlock(block: PostBlock, position: number) {
  const { type, content } = contentOf(block);
  return { id: block.id, type, position, content };
}

function contentOf(block: PostBlock): { type: string; content: JsonObject } {
  switch (block.kind) {
    case 'paragraph':
    case 'quote':
      return { type: block.kind, content: { text: textRunsToJson(block.runs, block.align) } };
    case 'heading':
      return {
        type: 'heading',
        content: { level: block.level, text: textRunsToJson(block.runs, block.align) },
      };
    case 'bulletedList':
      return {
        type: 'bulleted_list',
        content: { items: [{ text: textRunsToJson(block.runs), level: 1 }] },
      };
    case 'numberedList':
      return {
        type: 'numbered_list',
        content: { items: [{ text: textRunsToJson(block.runs), level: 1 }] },
      };
    case 'highlight':
      return {
        type: 'code_block',
        content: {
          content: textRunsToJson(block.runs, block.align),
          backgroundColor: block.backgroundColor,
        },
      };
    case 'divider':
      return { type: 'divider', content: { style: 'line' } };
    case 'image': {
      const { url, alt = imageAltFromUrl(url), width, height, align } = block;
      return {
        type: 'image',
        content: { url, alt, caption: [], width: truncate(width), height: truncate(height), align },
      };
    }
    case 'audio': {
      const { url, duration, caption } = block;
      return {
        type: 'audio',
        content: { url, duration, caption: caption ? [{ text: caption }] : [] },
      };
    }
    case 'divinationRecord': {
      const { recordId, embedMode } = block;
      return {
        type: 'divination_record',
        content: { recordId, embedMode, ...recordData(block), displayMode: 'card' },
      };
    }
    case 'topic': {
      const { topicId, topicName, colour } = block;
      const styles = colour ? [{ type: 'color', value: colour }] : undefined;
      const text = topicName ? `# ${topicName}` : '#';
      return {
        type: 'paragraph',
        content: { text: [{ text, styles, topic: { topicId, topicName } }] },
      };
    }
    case 'mention': {
      const { userId, nickname } = block;
      const styles = [{ type: 'color', value: '#3666FA' }];
      return {
        type: 'paragraph',
        content: {
          text: [{ text: `@${nickname || '用户'}`, styles, mention: { userId, nickname } }],
        },
      };
    }
  }
}

/** Returns the chart data. In older documents, references have it, too, and it has no title. */
function recordData({ title = '', shushu, resultData, ...record }: DivinationRecordBlock) {
  if (!shushu && !resultData) return {};
  const divinationDatetime = record.divinationDatetime || undefined;
  const divinationParams = record.divinationParams.length ? record.divinationParams : undefined;
  return { recordData: { title, shushu, divinationDatetime, divinationParams, resultData } };
}

/** Serializes runs without trailing line breaks. The alignment is stored with the first run. */
function textRunsToJson(runs: TextAttributes[], align?: string): JsonObject[] {
  const trimmed = withoutTrailingBreaks(runs.filter(({ text }) => text));
  return trimmed.map((run, i) => {
    const styles: JsonObject[] = [];
    if (i === 0 && align && align !== 'left') styles.push({ type: 'align', value: align });
    for (const type of ['bold', 'italic', 'underline', 'strikethrough'] as const) {
      if (run[type]) styles.push({ type });
    }
    for (const type of ['color', 'highlight'] as const) {
      if (run[type]) styles.push({ type, value: run[type] });
    }
    const { text, link, mentionUserId, mentionNickname, topicId, topicName } = run;
    const mention = mentionUserId !== undefined && mentionNickname !== undefined;
    const topic = topicId !== undefined && topicName !== undefined;
    return {
      text,
      styles: styles.length ? styles : undefined,
      link: link || undefined,
      mention: mention ? { userId: mentionUserId, nickname: mentionNickname } : undefined,
      topic: topic ? { topicId, topicName } : undefined,
    };
  });
}

function withoutTrailingBreaks(runs: TextAttributes[]): TextAttributes[] {
  const last = runs.findLastIndex(({ text }) => /[^\n]/.test(text));
  if (last < 0) return [];
  return [...runs.slice(0, last), { ...runs[last], text: runs[last].text.match(/^.*[^\n]/s)![0] }];
}

const imageAltFromUrl = (url: string) => url.slice(url.lastIndexOf('/') + 1);

const truncate = (size?: number) => (size === undefined ? undefined : Math.trunc(size));
