import { isObject, type JsonObject } from '../../app/json';
import { textOf } from '../../app/json_values';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';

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
  const type = textOf(json.type);
  const id = textOf(json.id);
  const fromPath =
    type && id ? undefined : parseDraftPath(textOf(json.path ?? json.draft_path) ?? '');
  return {
    type: DOCUMENT_TYPES.find((known) => known === (fromPath?.type ?? type)) ?? 'post',
    id: fromPath?.id ?? id ?? '',
    title: textOf(json.title),
    updatedAt: LocalDateTime.tryParse(String(json.updated_at ?? '')),
  };
}

/** Parses "content/post/7/draft/content.json" or "drafts/post/7". */
function parseDraftPath(path: string): { type: string; id: string } | undefined {
  const match = /^content\/([^/]+)\/([^/]+)\//.exec(path) ?? /^drafts\/([^/]+)\/([^/]+)/.exec(path);
  return match ? { type: match[1], id: match[2] } : undefined;
}
