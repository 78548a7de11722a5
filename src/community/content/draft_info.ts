import { isObject, type JsonObject } from '../../app/json';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { textOf } from './json_values';

const DOCUMENT_TYPES = ['post', 'knowledge', 'note', 'column'] as const;
export type DocumentType = (typeof DOCUMENT_TYPES)[number];

/** A draft as the list of drafts names it. */
export interface DraftInfo {
  type: DocumentType;
  id: string;
  /** Some servers leave it out. */
  title?: string;
  updatedAt?: LocalDateTime;
}

/** Newest first. Servers name each draft by an object or by its path alone. */
export function parseDrafts(body: unknown): DraftInfo[] {
  const list = isObject(body) ? body.drafts : body;
  if (!Array.isArray(list)) return [];
  return list.flatMap((item) => {
    if (typeof item === 'string') return parseDraft({ path: item });
    return isObject(item) ? parseDraft(item) : [];
  });
}

function parseDraft(json: JsonObject): DraftInfo {
  const named = [textOf(json.type), textOf(json.id)];
  const inPath = parseDraftPath(textOf(json.path ?? json.draft_path) ?? '');
  const [type, id = ''] = named.every(Boolean) || !inPath.length ? named : inPath;
  return {
    type: DOCUMENT_TYPES.find((known) => known === type) ?? 'post',
    id,
    title: textOf(json.title),
    updatedAt: LocalDateTime.tryParse(String(json.updated_at ?? '')),
  };
}

/** "content/post/7/draft/content.json" or "drafts/post/7": type and id. */
const parseDraftPath = (path: string) =>
  /^(?:content\/([^/]+)\/([^/]+)\/|drafts\/([^/]+)\/([^/]+))/.exec(path)?.slice(1).filter(Boolean) ?? [];
