import type { EarthlyBranch, Ganzhi } from '../core/cycle';
import { mod } from '../core/numbers';

// Almanac attributes of the pillars of a day.

export type Luck = '吉' | '凶';

export interface DayGod {
  name: string;
  path: '黄道' | '黑道';
  luck: Luck;
}

export interface LunarMansion {
  name: string;
  animal: string;
  luck: Luck;
}

const DUTY_OFFICERS = '建除满平定执破危成收开闭';
const DAY_GODS = [
  '青龙',
  '明堂',
  '天刑',
  '朱雀',
  '金匮',
  '天德',
  '白虎',
  '玉堂',
  '天牢',
  '玄武',
  '司命',
  '勾陈',
];
const YELLOW_PATH_GODS = ['青龙', '明堂', '金匮', '天德', '玉堂', '司命'];

const MANSIONS = '角亢氐房心尾箕斗牛女虚危室壁奎娄胃昴毕觜参井鬼柳星张翼轸';
const MANSION_ANIMALS = '蛟龙貉兔狐虎豹獬牛蝠鼠燕猪貐狼狗雉鸡乌猴猿犴羊獐马鹿蛇蚓';
const LUCKY_MANSIONS = '角房尾箕斗室壁娄胃毕参井张轸';

// biome-ignore format: rows of a table
const STEM_TABOOS = [
  '甲不开仓财物耗散', '乙不栽植千株不长', '丙不修灶必见灾殃', '丁不剃头头必生疮', '戊不受田田主不祥',
  '己不破券二比并亡', '庚不经络织机虚张', '辛不合酱主人不尝', '壬不决水更难提防', '癸不词讼理弱敌强',
];
// biome-ignore format: rows of a table
const BRANCH_TABOOS = [
  '子不问卜自惹祸殃', '丑不冠带主不还乡', '寅不祭祀神鬼不尝', '卯不穿井水泉不香',
  '辰不哭泣必主重丧', '巳不远行财物伏藏', '午不苫盖屋主更张', '未不服药毒气入肠',
  '申不安床鬼祟入房', '酉不会客醉坐颠狂', '戌不吃犬作怪上床', '亥不嫁娶不利新郎',
];

const FETAL_STEM_PLACES = ['门', '碓磨', '厨灶', '仓库', '房床'];
const FETAL_BRANCH_PLACES = ['碓', '厕', '炉', '门', '栖', '床'];
/** Days and direction of each stay of the fetal god, through the sixty day pillars. */
// biome-ignore format: rows of a table
const FETAL_STAYS = [
  '2外东南', '5外正南', '6外西南', '5外正西', '6外西北', '5外正北', '5房内北', '2房内中', '3房内南', '1房内西',
  '4房内东', '1房内中', '6外东北', '5外正东', '4外东南',
];
const FETAL_DIRECTIONS = FETAL_STAYS.flatMap((stay) =>
  Array<string>(Number(stay[0])).fill(stay.slice(1)),
);

/** 十二值星: 建 is the day that has the branch of its month. */
export function dutyOfficerOf(month: EarthlyBranch, day: EarthlyBranch) {
  return DUTY_OFFICERS[mod(day.index - month.index, 12)];
}

/**
 * Returns the 十二天神 of a day in its month, or likewise of an hour on its day. 青龙 is at 子 in
 * the months 寅 and 申, and two branches further in each following month.
 */
export function dayGodOf(month: EarthlyBranch, day: EarthlyBranch): DayGod {
  const name = DAY_GODS[mod(day.index + 4 - 2 * month.index, 12)];
  return YELLOW_PATH_GODS.includes(name)
    ? { name, path: '黄道', luck: '吉' }
    : { name, path: '黑道', luck: '凶' };
}

/** Returns the lunar mansion of a day by its day number. The 28 mansions repeat without a gap. */
export function mansionOfDay(dayNumber: number): LunarMansion {
  const index = mod(dayNumber + 11, 28);
  const name = MANSIONS[index];
  return {
    name,
    animal: MANSION_ANIMALS[index],
    luck: LUCKY_MANSIONS.includes(name) ? '吉' : '凶',
  };
}

/** 彭祖百忌: returns the taboo of the stem and that of the branch of a day. */
export function pengzuTaboos(day: Ganzhi): readonly [string, string] {
  return [STEM_TABOOS[day.stem.index], BRANCH_TABOOS[day.branch.index]];
}

export const pengzuText = (day: Ganzhi) => pengzuTaboos(day).join(' ');

/** 胎神: 占门碓 外东南 */
export function fetalGodPosition(day: Ganzhi) {
  const place = FETAL_STEM_PLACES[day.stem.index % 5] + FETAL_BRANCH_PLACES[day.branch.index % 6];
  const irregularTexts: Record<string, string> = {
    门门: '占大门',
    碓磨碓: '占碓磨',
    房床床: '占房床',
  };
  const regularText = place.startsWith('门') ? `占${place}` : place;
  return `${irregularTexts[place] ?? regularText} ${FETAL_DIRECTIONS[day.index]}`;
}
