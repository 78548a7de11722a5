import { isObject, type JsonObject, requireObject } from '../../app/json';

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

/** Posts refer to these categories by number, so add new ones at the end. */
export const builtInBackendCategories = NAMES.split(' ').map((name, index) => ({
  id: index + 1,
  name,
}));

/** Fallback tabs if no categories can be loaded. Each of them shows all posts. */
export const defaultDiscoverTabs = () =>
  ['推荐', ...NAMES.split(' ')].map((name, index) => ({ id: `default_${index}`, name }));

/** Throws on invalid numbers. */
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
    children: Array.isArray(children)
      ? children.map((child) => parseCategory(requireObject(child)))
      : undefined,
  };
}

/** Parses the categories in any format that servers send. A tree is flattened level by level. */
export function parseCategories(body: unknown): CommunityCategory[] {
  const parseList = (list: unknown[]) => list.map((item) => parseCategory(requireObject(item)));
  if (Array.isArray(body)) return parseList(body);
  if (isObject(body) && Array.isArray(body.items)) return flattenByLevel(parseList(body.items));
  if (isObject(body) && Array.isArray(body.data)) return parseList(body.data);
  throw new TypeError(
    isObject(body) ? `未知的数据格式: ${Object.keys(body).join(', ')}` : '不支持的数据类型',
  );
}

function flattenByLevel(roots: CommunityCategory[]): CommunityCategory[] {
  const all = [...roots];
  for (const { children } of all) all.push(...(children ?? [])); // the loop reaches them, too
  return all;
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
