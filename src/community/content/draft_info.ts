import { isObject, type JsonObject } from '../../app/json';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { textOf } from './json_values';

const DOCUMENT_TYPES = ['post', 'knowledge', 'note', 'column'] as const;
export type DocumentType = (typeof DOCUMENT_TYPES)[number];

/** An entry of the list of drafts. */
export interface DraftInfo {
  type: DocumentType;
  id: string;
  /** Omitted by some servers. */
  title?: string;
  updatedAt?: LocalDateTime;
}

/** Parses the drafts, newest first. Servers send them as objects or only as paths. */
export function parseDrafts(body: unknown): DraftInfo[] {
  const list = isObject(body) ? body.drafts : body;
  if (!Array.isArray(list)) return [];
  return list.flatMap((item) => {
    if (typeof item === 'string') return parseDraft({ path: item });
    return isObject(item) ? parseDraft(item) : [];
  });
}

function parseDraft(json: JsonObject): DraftInfo {
  const fromFields = [textOf(json.type), textOf(json.id)];
  const fromPath = parseDraftPath(textOf(json.path ?? json.draft_path) ?? '');
  const [type, id = ''] = fromFields.every(Boolean) || !fromPath.length ? fromFields : fromPath;
  return {
    type: DOCUMENT_TYPES.find((known) => known === type) ?? 'post',
    id,
    title: textOf(json.title),
    updatedAt: LocalDateTime.tryParse(String(json.updated_at ?? '')),
  };
}

/** Parses "content/post/7/draft/content.json" or "drafts/post/7" into type and id. */
const parseDraftPath = (path: string) =>
  /^(?:content\/([^/]+)\/([^/]+)\/|drafts\/([^/]+)\/([^/]+))/.exec(path)?.slice(1).filter(Boolean) ?? [];
