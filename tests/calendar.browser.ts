import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { openForm } from './helpers/chart_form';
import { boxAtRest, button, goBack, openSignedIn, testOnPhoneAndDesktop } from './helpers/harness';
import { expectPageText } from './helpers/page_text';

/** What the tools show for 29 August 2025 at 09:40, the seventh day of the seventh lunar month. */
const TOOL_TEXTS: Record<string, readonly string[]> = {
  黄历: [
    `## 日宜 祭祀 入学 ## 吉神宜趋 天马 时阳 生气 玉宇 鸣吠 ## 日忌 破土 安葬 ## 凶煞宜忌 灾煞 天火 复日 白虎 ##
     时辰 时辰: [子时，丙子，凶] [丑时，丁丑，吉] [寅时，戊寅，凶] [卯时，己卯，吉] [辰时，庚辰，凶] [✓巳时，辛巳，凶]
     [午时，壬午，吉] [未时，癸未，凶] [申时，甲申，吉] [酉时，乙酉，吉] [戌时，丙戌，凶] [亥时，丁亥，凶] ## 时宜
     祭祀 ## 时忌 赴任 动土 财神 东 喜神 西北 福神 西南 阳贵 南 阴贵 东北 日冲 (甲子)鼠 日煞 北 时干支 辛巳 时冲
     (乙亥)猪 时煞 东 年旬空 甲辰旬 寅卯空 月旬空 甲申旬 午未空 日旬空 甲子旬 戌亥空 时旬空 甲戌旬 申酉空 太岁
     年:东南 月:西南 日:东南 胎神 占碓磨 外正南 十二值星 开 十二天神 白虎 黑道 凶 日禄 申命互禄 丁,己命进禄 物候
     天地始肃 处暑 二候 数九 无 三伏 无 星宿 牛(牛) 吉凶 凶 彭祖百忌 庚不经络织机虚张 午不苫盖屋主更张 星宿歌诀
     牛星造作主灾危 九横三灾不可推 家宅不安人口退 田蚕不利主人衰 嫁娶婚姻皆自损 金银财谷渐无之 若是开门并放水
     牛猪羊马亦伤悲 旧时择日口诀，说的是当日动土、安葬、嫁娶，仅供参考。`,
  ],
  节日: [
    `## 阳历节日 全国测绘法宣传日 ## 阴历节日 七夕节 ## 道历节日 道德腊之辰[道德腊，此日五帝会于西方七炁素天]
     庆生中会[此日中元赦罪，地官同天水二官考校罪福] 日会 ## 佛历节日
     旧时斋戒表：“犯”指当日行房，罚则为古人劝诫之语，不是佛经原文。 道德腊 犯者削禄夺纪 五帝校生人善恶
     犯者削禄夺纪 魁星诞 犯者削禄夺纪`,
  ],
  节气: ['处暑 2025-08-23', '无', '白露 2025-09-07 今日非节气，当前处于处暑期间'],
  月相: [
    `<上弦月> ## 上弦月 日月黄经差值：90° 月亮呈现出完美的半圆，象征平衡与成熟。 上半月（渐盈） 40% 农历日 7 / 30
     天`,
  ],
  道历: [
    `[1 壬寅 初八] [2 癸卯 初九] [3 节 甲辰 初十 八会日] [4 乙巳 十一] [5 节 丙午 十二 八会日] [6 丁未 十三] [戊 7
     节 戊申 十四 八节日 天赦日] [8 己酉 十五] [9 庚戌 十六] [10 辛亥 十七] [戊 11 节 壬子 十八 八会日]`,
    `## 道歷四七二二年 七月初七 天運 乙巳 甲申 庚午 辛巳 09:40 ## 道历节日
     道德腊之辰[道德腊，此日五帝会于西方七炁素天] 庆生中会[此日中元赦罪，地官同天水二官考校罪福] 日会`,
  ],
  佛历: [
    `[1 节 壬寅 初八 六斋日 十斋日] [2 癸卯 初九] [3 节 甲辰 初十] [4 乙巳 十一] [5 丙午 十二] [6 丁未 十三] [7 节
     戊申 十四 六斋日 十斋日] [8 节 己酉 十五 六斋日 十斋日 朔望斋] [9 庚戌 十六] [10 辛亥 十七] [11 壬子 十八
     十斋日]`,
    `## 佛历二五六九年 七月初七 乙巳 甲申 庚午 辛巳 09:40 ## 佛历节日
     旧时斋戒表：“犯”指当日行房，罚则为古人劝诫之语，不是佛经原文。 道德腊 犯者削禄夺纪 五帝校生人善恶
     犯者削禄夺纪 魁星诞 犯者削禄夺纪`,
  ],
  藏历: [
    `[1 初八 初八] [2 初九 初九] [闰 3 初九 初十] [4 初十 十一] [5 十一 十二] [6 十二 十三] [7 十三 立秋] [8 十四
     十五] [9 十五 十六] [10 十六 十七] [11 十七 十八]`,
    `## 第十七饶迥木蛇年 七月初六 （具醉月） 农历七月初七 干支 乙巳 甲申 庚午 辛巳 09:40 ## 藏历特点
     藏历以六十年为一个饶迥，使用干支纪年配合藏历五行（火、水、木、铁、土）。藏历月可能有缺日和闰日，闰日以紫色标记。
     注：藏历月日仅支持1951.1.8-2051.2.11`,
  ],
  天气: [
    '## 能量地图 土(正常>阴晴)',
    `范围: -28 ~ 28 <各省能量地图> ## 时间尺度 时间尺度: [流年] [流月] [✓流日] [流时]`,
    `## 能量等级范围 流日 火 酷热>山火 红色 28 ~ 35 木 温热>雨晴 绿色 14 ~ 28 土 正常>阴晴 黄色 0 ~ 14 金 凉寒>雨雪风
     白色 -14 ~ 0 水 寒冷>暴风雨 黑色 -35 ~ -14 能量等级不是气温，但与气温升降有关。不保证一定准确。`,
  ],
  子午流注: [
    `<一天的进度：40%> ## 脾经当令 巳时 09:00~11:00 巳时脾经当令，有助于消化吸收与气血生化。
     上午学习工作效率最高，适当活动促进脾胃运化。`,
  ],
  九宫飞星: [
    `[巽宫，贪狼，吉] [离宫，武曲，吉] [坤宫，左辅，吉] [震宫，右弼，吉] [✓中宫，巨门，凶] [兑宫，文曲，吉]
     [艮宫，廉贞，凶] [坎宫，破军，凶] [乾宫，禄存，凶] ## 时间尺度 时间尺度: [✓流年] [流月] [流日] [流时] ## 显示模式 显示模式:
     [✓玄空] [北斗] [太乙] [奇门] ## 巨门 天璇 · 摄提 · 天芮
     五行属土，对应坤卦，象征病符、疾病和是非，是凶星，失令时主疾病和灾祸；在道教中为巨门星君，掌管健康与疾病。`,
  ],
};

const waitForText = (page: Page, text: string) =>
  page.getByText(text, { exact: true }).filter({ visible: true }).first().waitFor();

const month = (page: Page) => page.getByRole('region', { name: /年\d+月$/ });
/** Finds a day in the shown month. The adjacent months are inert. */
const cell = (page: Page, text: string) =>
  month(page).locator('div:not([inert]) > button', { hasText: text });

/** Drags the month sideways by a fraction of its width, with a pause before the release. */
async function dragMonth(page: Page, share: number) {
  const { x, y, width } = await boxAtRest(month(page));
  const from = x + width / 2;
  await page.mouse.move(from, y + 200);
  await page.mouse.down();
  await page.mouse.move(from + share * width, y + 200, { steps: 5 });
  await page.waitForTimeout(150);
  await page.mouse.up();
}

testOnPhoneAndDesktop(
  'months change by dragging, through a leap month to a festival, and a button returns to today',
  async (size) => {
    const page = await openSignedIn(size);
    await openForm(page, '玄空飞星', { moment: '2025-07-20T09:40', matter: '闰六月' });
    await button(page, '开始分析').click();
    await button(page, '打开万年历').click();
    await waitForText(page, '六月廿六');
    await cell(page, '25').click();
    await waitForText(page, '闰六月初一');
    expect(await month(page).locator('[aria-current=date]').textContent()).toContain('20');
    const centerOf = async (place: Locator) => {
      const { x, width } = await boxAtRest(place);
      return x + width / 2;
    };
    const friday = await centerOf(month(page).getByText('五', { exact: true }));
    expect(await centerOf(cell(page, '25'))).toBeCloseTo(friday, 0);

    await dragMonth(page, -0.1);
    await waitForText(page, '闰六月初一');
    await dragMonth(page, 0.4);
    await waitForText(page, '五月初六');
    await dragMonth(page, -0.4);
    await waitForText(page, '六月初七');
    await dragMonth(page, -0.4);
    await waitForText(page, '闰六月初八');
    await cell(page, '七夕节').click();
    await waitForText(page, '七月初七');

    for (const [name, texts] of Object.entries(TOOL_TEXTS)) {
      await page
        .getByRole('navigation', { name: '历法工具' })
        .getByRole('button', { name, exact: true })
        .click();
      for (const text of texts) await expectPageText(page, text);
      await goBack(page);
    }

    await button(page, '今').first().click();
    await waitForText(page, '六月廿六');
  },
);
