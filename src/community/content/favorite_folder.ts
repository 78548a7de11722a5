import { findField, isObject, type JsonObject } from '../../app/json';
import { booleanOf, integerOf, textOf } from '../../app/json_values';

/** A user's folder of favorite posts. */
export interface FavoriteFolder {
  id: string;
  name: string;
  description?: string;
  /** Whether posts are added to this folder if none is selected. It can't be deleted. */
  isDefault: boolean;
  postCount: number;
}

export const parseFolder = (json: JsonObject): FavoriteFolder => ({
  id: findField(json, ['folder_id', 'id'], textOf) ?? '',
  name: textOf(json.name) ?? '',
  description: textOf(json.description) || undefined,
  isDefault: booleanOf(json.is_default) ?? false,
  postCount: integerOf(json.post_count) ?? 0,
});

/** Parses the folders of a response, which may be nested. */
export function parseFolders(body: unknown): FavoriteFolder[] {
  const unwrap = (value: unknown) =>
    isObject(value) ? (value.folders ?? value.data ?? value.items ?? value.results) : value;
  const list = unwrap(unwrap(body));
  return Array.isArray(list) ? list.filter(isObject).map(parseFolder) : [];
}

/** Whether the user has saved a post, and where. */
export interface FavoriteStatus {
  isFavorited: boolean;
  /** The folders that contain it. Some servers omit them. */
  folderIds: string[];
}

export function parseFavoriteStatus(body: unknown): FavoriteStatus {
  const data = isObject(body) && isObject(body.data) ? body.data : body;
  const status = isObject(data) && isObject(data.status) ? data.status : data;
  if (!isObject(status)) throw new TypeError('获取收藏状态失败: 返回数据格式错误');
  const rawFolders =
    status.folder_ids ?? status.folderIds ?? status.favorite_folder_ids ?? status.folders ?? [];
  const ids = (Array.isArray(rawFolders) ? rawFolders : [rawFolders]).map((folder) =>
    isObject(folder) ? findField(folder, ['folder_id', 'folderId', 'id'], textOf) : textOf(folder),
  );
  const folderIds = ids.filter((id): id is string => !!id && id !== 'null');
  return {
    isFavorited:
      findField(status, ['is_favorited', 'favorited'], booleanOf) ?? folderIds.length > 0,
    folderIds,
  };
}
