import { isObject, type JsonObject, requireObject } from '../../app/json';

/** What posts are filed under. */
export interface CommunityCategory {
  id: string;
  name: string;
  description?: string;
  sortOrder?: number;
  isActive: boolean;
  parentId?: number;
  postCount: number;
  children?: CommunityCategory[];
}

const NAMES =
  '学习 命理 卦例 命例 知识问答 感情 分析 求财 疾病 出行 寻物 事业 奇门遁甲 六爻 梅花易数 紫微斗数 大六壬 八字 太乙神数 ' +
  '小六壬 小成图 五星占 灵棋占 演禽 大衍筮法 七政四余 相术 金钱课 抽签 其他';

/** The categories of our own server. Posts keep their numbers, so new ones stand at the end. */
export const builtInCategories = NAMES.split(' ').map((name, index) => ({ id: index + 1, name }));

/** The tabs of the feed when no categories can be loaded; all of them show every post. */
export const defaultDiscoverTabs = () =>
  ['推荐', ...NAMES.split(' ')].map((name, index) => ({ id: `default_${index}`, name }));

/** Throws when a number is none. */
function parseCategory(json: JsonObject): CommunityCategory {
  const { children } = json;
  return {
    id: String(json.id ?? ''),
    name: String(json.name ?? ''),
    description: isPresent(json.description) ? String(json.description) : undefined,
    sortOrder: numberOf(json, 'sort_order') ?? numberOf(json, 'sortOrder'),
    isActive: isActive(isPresent(json.is_active) ? json.is_active : json.isActive),
    parentId: numberOf(json, 'parent_id'),
    postCount: numberOf(json, 'post_count') ?? numberOf(json, 'postCount') ?? 0,
    children: Array.isArray(children) ? children.map((child) => parseCategory(requireObject(child))) : undefined,
  };
}

/** Whatever shape the list comes in; a tree gives all its categories, level by level. */
export function parseCategories(body: unknown): CommunityCategory[] {
  const read = (list: unknown[]) => list.map((item) => parseCategory(requireObject(item)));
  if (Array.isArray(body)) return read(body);
  if (isObject(body) && Array.isArray(body.items)) return flattenByLevel(read(body.items));
  if (isObject(body) && Array.isArray(body.data)) return read(body.data);
  throw new TypeError(isObject(body) ? `未知的数据格式: ${Object.keys(body).join(', ')}` : '不支持的数据类型');
}

function flattenByLevel(level: CommunityCategory[]): CommunityCategory[] {
  return level.length ? [...level, ...flattenByLevel(level.flatMap(({ children }) => children ?? []))] : [];
}

const isPresent = (value: unknown) => value !== undefined && value !== null;

function isActive(value: unknown): boolean {
  if (typeof value === 'boolean') return value;
  return typeof value !== 'number' || value === 1;
}

function numberOf(json: JsonObject, key: string): number | undefined {
  const value = json[key];
  if (!isPresent(value)) return undefined;
  if (Number.isInteger(value)) return value as number;
  throw new TypeError(`${key}: ${value}`);
}
