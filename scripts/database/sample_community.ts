import { bigramsOf, indexPost } from '../../server/content/search_index';
import type { Database } from '../../server/database/database';
import { LocalDateTime } from '../../src/calendar_core/core/local_date_time';
import { ChartRecord } from '../../src/charts/records/chart_record';
import { ShuShuType } from '../../src/charts/records/shu_shu_type';
import { builtInBackendCategories } from '../../src/community/content/category';
import type { PostBlock } from '../../src/documents/blocks';
import { PostDocument } from '../../src/documents/post_document';

export interface CommunitySize {
  people: number;
  posts: number;
  comments: number;
  likes: number;
}

const BATCH_SIZE = 500;
const HOUR = 3_600_000;
const FIRST_PHONE = 13_000_000_000;

const SUBJECTS =
  '八字 紫微斗数 六爻 奇门遁甲 梅花易数 大六壬 七政四余 小六壬 玄空飞星 二十四节气'.split(' ');
const VIEWS =
  '月令先看旺衰 用神要有根 动爻是事情的开端 体用分清再论生克 节气换月不看初一 真太阳时会换时辰'.split(
    ' ',
  );
const QUESTIONS =
  '哪里看得不对 换一种方法怎么断 有没有相似的例子 这一步为什么这样走 初学从哪本书读起'.split(' ');
const ANSWERS =
  '同意，月令最要紧 学到了 请问时辰准吗 我断的和你不一样 先记下来，过些天再看 图很清楚'.split(' ');

/** Fills a community with users, posts, comments and likes, which are labeled as samples. */
export async function addSamples(
  database: Database,
  size: CommunitySize,
  imageOf?: (index: number) => Promise<string | undefined>,
) {
  const sampler: Sampler = { database, start: Date.now(), ...seededRandom() };
  const authors = await addUsers(sampler, size.people);
  const posts = await addPosts(sampler, size.posts, authors, imageOf);
  await addComments(sampler, size.comments, authors, posts);
  await addLikes(sampler, size.likes, authors, posts);
  return { phone: String(FIRST_PHONE), userId: authors[0] };
}

interface Sampler extends ReturnType<typeof seededRandom> {
  database: Database;
  /** The samples are dated before this time. */
  start: number;
}

async function addUsers({ database, start }: Sampler, count: number) {
  const timeText = new Date(start).toISOString();
  const users = await insertInBatches(
    count,
    async (index) => ({
      phone: String(FIRST_PHONE + index),
      nickname: `示例用户${index + 1}`,
      created_at: timeText,
      updated_at: timeText,
    }),
    (rows) => database.insertInto('users').values(rows).returning('id').execute(),
  );
  return users.map(({ id }) => id);
}

async function addPosts(
  sampler: Sampler,
  count: number,
  authors: readonly number[],
  imageOf?: (index: number) => Promise<string | undefined>,
) {
  const { database, start, numberBelow, pick } = sampler;
  const written: WrittenPost[] = [];
  const posts = await insertInBatches(
    count,
    async (index) => {
      const cover = (await imageOf?.(index)) ?? '';
      const post = writePost(sampler, index, cover);
      written.push(post);
      const published_at = start - (count - index) * (HOUR / 10);
      return {
        id: post.document.id,
        author_id: pick(authors),
        title: post.document.title,
        summary: post.lines.join('\n'),
        cover,
        topics: JSON.stringify([post.topic]),
        category_id: pick(builtInBackendCategories).id,
        views: numberBelow(authors.length),
        version: 1,
        published_at,
        updated_at: published_at,
      };
    },
    (rows) => database.insertInto('posts').values(rows).returning(['id', 'number']).execute(),
  );
  await insertInBatches(
    count,
    async (i) => ({ post_id: posts[i].id, content: JSON.stringify(written[i].document.toJson()) }),
    (rows) => database.insertInto('post_documents').values(rows).returning('post_id').execute(),
  );
  await database.transaction().execute(async (trx) => {
    for (const [i, { document, topic, lines }] of written.entries()) {
      await indexPost(
        trx,
        database.kind,
        posts[i].number,
        bigramsOf([document.title, topic, ...lines].join('\n')),
      );
    }
  });
  return posts.map(({ id }) => id);
}

interface WrittenPost {
  document: PostDocument;
  topic: string;
  lines: string[];
}

/** Creates a post of two paragraphs. Every fifth one includes a chart. */
function writePost({ pick }: Sampler, index: number, image: string): WrittenPost {
  const subject = pick(SUBJECTS);
  const topic = pick(SUBJECTS);
  const lines = [
    `这是一篇示例帖子，讲${subject}。${pick(VIEWS)}。`,
    `${pick(VIEWS)}，${pick(VIEWS)}。${pick(QUESTIONS)}？`,
  ];
  const blocks: PostBlock[] = lines.map((text, place) => ({
    id: `${place}`,
    kind: 'paragraph',
    runs: [{ text }],
  }));
  if (index % 5 === 1) blocks.push(chartBlock(index));
  if (image) blocks.push({ id: 'picture', kind: 'image', url: image });
  const title = `示例 ${index + 1}：${subject}，${pick(QUESTIONS)}`;
  return { document: new PostDocument(`sample-${index}`, title, blocks), topic, lines };
}

/** Adds comments, of which every third is a reply. */
async function addComments(
  sampler: Sampler,
  count: number,
  authors: readonly number[],
  posts: readonly string[],
) {
  const { database, start, numberBelow, pick } = sampler;
  const roots: { id: number; post_id: string }[] = [];
  await insertInBatches(
    count,
    async () => {
      const root = roots.length && pick([true, false, false]) ? pick(roots) : undefined;
      return {
        post_id: root?.post_id ?? pick(posts),
        parent_id: root?.id ?? null,
        user_id: pick(authors),
        content: pick(ANSWERS),
        created_at: start - numberBelow(500) * (HOUR / 60),
      };
    },
    async (rows) => {
      const comments = await database
        .insertInto('comments')
        .values(rows)
        .returning(['id', 'post_id', 'parent_id'])
        .execute();
      roots.push(...comments.filter(({ parent_id }) => parent_id === null).slice(0, 100));
      return comments;
    },
  );
}

const addLikes = (
  sampler: Sampler,
  count: number,
  authors: readonly number[],
  posts: readonly string[],
) =>
  insertInBatches(
    count,
    async () => ({
      post_id: sampler.pick(posts),
      user_id: sampler.pick(authors),
      created_at: sampler.start,
    }),
    (rows) =>
      sampler.database
        .insertInto('post_likes')
        .values(rows)
        .onConflict((conflict) => conflict.doNothing())
        .returning('post_id')
        .execute(),
  );

function chartBlock(index: number): PostBlock {
  const record = new ChartRecord({
    shuShuType: ShuShuType.baZhai,
    guaZhu: '示例',
    qiGuaTime: LocalDateTime.of(2024, 5, 1, 12, 0),
    paiPanParams: { orientation: '坐北朝南', gender: '男', year: 1960 + (index % 50) },
  });
  return {
    id: 'chart',
    kind: 'divinationRecord',
    recordId: record.id,
    embedMode: 'full',
    title: '示例：坐北朝南的房子',
    shushu: record.shuShuType.label,
    divinationDatetime: record.qiGuaTime.toIso(),
    divinationParams: [],
    resultData: record.toJson(),
  };
}

/** Inserts rows in batches, and returns the results of the database. */
async function insertInBatches<Row, Result>(
  count: number,
  rowOf: (index: number) => Promise<Row>,
  insert: (rows: Row[]) => Promise<Result[]>,
): Promise<Result[]> {
  const results: Result[] = [];
  for (let first = 0; first < count; first += BATCH_SIZE) {
    const rows: Row[] = [];
    for (let i = first; i < Math.min(count, first + BATCH_SIZE); i++) rows.push(await rowOf(i));
    for (const result of await insert(rows)) results.push(result);
  }
  return results;
}

/** Returns random functions whose results are the same on each run. */
function seededRandom() {
  let state = 7;
  const numberBelow = (limit: number) => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return Math.floor((state / 2_147_483_648) * limit);
  };
  return { numberBelow, pick: <T>(list: readonly T[]): T => list[numberBelow(list.length)] };
}
