import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { storedChart, storedPerson } from '../scripts/test_kit/fixtures';
import { openForm } from './helpers/chart_form';
import {
  boxAtRest,
  button,
  DESKTOP,
  goBack,
  openSignedIn,
  PHONE,
  testOnPhoneAndDesktop,
} from './helpers/harness';
import { expectPageText } from './helpers/page_text';

/** The name of a button, what it opens, and the visits from there. */
type Visit = [name: string | RegExp, text: string, further?: Visit[]];

const DATA = {
  user_characters_list: [
    storedPerson('王女士', '1990-05-20T08:30:00.000', {
      gender: '女',
      category: '家人',
      notes: '怕冷',
      fullAddress: '北京市 市辖区 东城区',
      latitude: 39.9,
      longitude: 116.4,
    }),
    storedPerson('陈先生', '1962-03-04T05:06:00.000', { category: '朋友' }),
  ],
  saved_gua_xiang_list: [storedChart('新居', { guaZhu: '王女士' }), storedChart('书房')],
};

const VISITS: Visit[] = [
  [
    '学习记录',
    `[新居] 八宅 2024年01月01日 00:00 王女士 坐北朝南 男 1990年 [删除 王女士：新居]
     [书房] 八宅 2024年01月01日 00:00 安宁 坐北朝南 男 1990年 [删除 安宁：书房]`,
  ],
  [
    '我的命库',
    `[陈先生] 男 朋友 [编辑 陈先生] [删除 陈先生] 壬 寅 壬 寅 辛 丑 辛 卯 1962年03月04日 05:06:00`,
    [
      [
        '王女士',
        `## 王女士 女 家人 ## 详细信息 出生时间 1990年05月20日 08:30:00 八字（按北京时间） 庚午 辛巳 乙酉 庚辰
         出生地点 北京市 市辖区 东城区 经纬度 39.900000, 116.400000 ## 备注信息 怕冷 ## 学习记录（1） [新居] 八宅`,
        [
          [
            '编辑',
            `姓名= 王女士 性别: 性别 [男] [✓女] [出生时间 1990-05-20 08:30:00]
             [出生地点 北京市 市辖区 东城区 经度: 116.400000, 纬度: 39.900000]`,
          ],
        ],
      ],
      ['添加人物', '姓名= 性别: 性别 [✓男] [女] [出生时间 请选择出生时间] [出生地点 请选择地区]'],
      [
        '管理分组',
        '[移动 家人] 家人 [删除 家人] [移动 朋友] 朋友 [删除 朋友] [移动 同学] 同学 [删除 同学]',
      ],
    ],
  ],
  ['我的收藏', '[新建收藏夹] ## 还没有收藏夹 [新建收藏夹]'],
  ['历史观看', '## 暂无历史记录'],
  [
    '反馈中心',
    `## 我们重视您的意见 您的反馈将帮助我们改进产品 ## 反馈类型 [功能建议] [排盘建议] [界面优化] [兼容问题] [内容反馈]
     [其他] ## 反馈内容 反馈内容= ## 上传图片 可选 最多上传3张图片，支持问题截图或相关证据 [添加图片] [提交反馈]`,
  ],
  ['关于我们', '## Lumivar [用户协议] [隐私政策] ©'],
];

testOnPhoneAndDesktop('shows the pages of a user with two people and two charts', async (size) => {
  const page = await openSignedIn(size, undefined, DATA);
  await button(page, '我的').click();
  await visit(page, VISITS);
});

const FEED = `
  ### 易学基础 - 阴阳五行入门 阴阳五行基础理论
  阴阳说的是一件事物的两面，五行说的是事物之间的关系。命理、占卜与风水都以此为共同语言。 Lumivar <赞> 0 ### 六爻占卜详解`;

const CATEGORIES = '[万年历] [学习] [命理] [卦例] [命例] [知识问答] [感情] [分析] [求财] [更多]';

const DISCOVER_TABS = `
  [✓推荐] [学习] [命理] [卦例] [命例] [知识问答] [感情] [分析] [求财] [疾病] [出行] [寻物] [事业] [奇门遁甲] [六爻]
  [梅花易数] [紫微斗数] [大六壬] [八字] [太乙神数] [小六壬] [小成图] [五星占] [灵棋占] [演禽] [大衍筮法] [七政四余]
  [相术] [金钱课] [抽签] [其他] [调整标签顺序]`;

const METHODS = `
  [奇门遁甲] [大六壬] [六爻] [梅花易数] [四柱八字] [紫微斗数] [七政四余] [小六壬] [玄空飞星] [八宅]`;

const OWN_PAGES = `
  ## 我的内容 [学习记录] [我的命库] [我的收藏] [历史观看] ## 其他相关 [反馈中心] [联系客服] [关于我们]`;

test.each<[string, typeof PHONE, Visit[]]>([
  [
    'desktop',
    DESKTOP,
    [
      [
        '首页',
        `## 探索分类 发现更多感兴趣的内容 ${CATEGORIES}
         ## 动态推荐 大家都在看什么 ${FEED}`,
        [
          [
            '陪伴营',
            `专业导师1对1指导 快速提升学习效率，掌握核心技法，从入门到精通全程陪伴。 ### 会员权益 专业导师 资深导师指导
             系统课程 完整学习体系 精准规划 个性化方案 毕业认证 专业证书 [易学二十一日`,
          ],
          [
            '排盘记录',
            `## 筛选 预测术: 预测术 [太乙] [奇门] [大六] [小六] [梅花] [六爻] [八字] [紫微] [政余] [玄空]
             分组: 分组 [家人] [朋友] [同学] [同事] [客户] [其他] 搜索记录...= [导出记录] [导入记录] 暂无记录`,
          ],
        ],
      ],
      [
        '社区',
        `# 社区 [✓发现] [关注] [搜索帖子、用户... Ctrl K] [消息] [历史观看] [发帖] 分类: ${DISCOVER_TABS} [刷新] ${FEED}`,
        [
          [
            '消息',
            '点赞: ## 点赞 0 ## 暂无点赞通知 收藏: ## 收藏 0 ## 暂无收藏通知 关注: ## 关注 0 ## 暂无关注通知',
          ],
        ],
      ],
      ['工具', `# 工具 [✓术数] [工具] 搜索术数、工具...= ${METHODS}`],
      ['我的', `[点击添加简介] 关注 0 粉丝 0 ${OWN_PAGES} ## 我的发布 ## 还没有发布任何内容`],
      [
        '设置',
        `[微信 未绑定] [密码 重置密码] ## 其他操作 [用户协议] [隐私政策] [注销账户] [退出登录]`,
      ],
    ],
  ],
  [
    'phone',
    PHONE,
    [
      [
        '首页',
        `## 分类 探索丰富的内容分类 ${CATEGORIES}
         ## 关注 关注的人总想看 ${FEED}`,
        [
          [
            '陪伴营',
            '专业导师1对1指导，快速提升学习效率 专业导师 资深导师指导 系统课程 完整学习体系',
          ],
          ['排盘记录', '# 记录 [更多] [筛选] 搜索...= ## 这里啥也没有啊'],
        ],
      ],
      [
        '社区',
        `# 社区 [✓发现] [关注] [消息] [历史观看] [搜索] 分类: ${DISCOVER_TABS} ${FEED}`,
        [
          ['消息', '[✓点赞] [收藏] [关注] 点赞: ## 暂无点赞通知'],
          ['搜索', '搜索= [搜索] # 搜索 ## 搜索你感兴趣的内容'],
        ],
      ],
      ['工具', `# 术数 [工具] ${METHODS}`],
      ['我的', `会员] ${OWN_PAGES}`],
    ],
  ],
])('shows the sections of a new user on a %s', async (_, size, sections) => {
  const page = await openSignedIn(size);
  for (const [name, text, further = []] of sections) {
    await button(page, name).last().click();
    await expectPageText(page, text);
    expect(await page.locator('nav [aria-current="page"]').textContent()).toBe(name);
    expect(await page.title()).toBe(`${name} - Lumivar`);
    await visit(page, further);
  }
});

/** The rows of the account settings, and the dialogs that they open. */
const SETTINGS: [row: string, text: string][] = [
  [
    '注销账户',
    `## 注销账户 注销账户后，您的所有数据将被永久删除，包括： 个人资料和头像 发布的所有内容 关注关系和粉丝
     此操作不可撤销，请谨慎操作！ [同时清除此设备上的人物、排盘和笔记]`,
  ],
  ['昵称', '## 修改昵称 昵称= 用户'],
  ['性别', '## 修改性别 [关闭] [✓未设置] [男] [女]'],
  [
    '生辰',
    `## 选择日期时间 [历法：阳历] 年 [年：上一项] 年: [2003年] [1997年] [1998年] [1999年] [✓2000年] [2001年] [2002年]
     [年：下一项] 月 [月：上一项] 月: [✓1月] [2月] [3月] [4月] [月：下一项] 日 [日：上一项] 日: [✓1日]`,
  ],
  [
    '喜好',
    '## 修改喜好 暂无标签，请在下方输入并添加 新标签= [添加] 输入标签后按回车或逗号添加 [取消] [保存]',
  ],
  [
    '手机号',
    `## 换绑手机号 [关闭] ### 步骤一：验证原手机号 原手机号= 13900000000 原机验证码= [发送验证码]
     ### 步骤二：验证并发送新机验证码 新手机号= 新机验证码= [发送新机验证码] [确认换绑]`,
  ],
];

test('shows the courses, the tools and the account settings', async () => {
  const date = '2025-12-21';
  const page = await openSignedIn(DESKTOP, '13900000000', {
    daily_gua_last_date: date,
    daily_gua_last_index: 48,
    daily_suggestion_last_date: date,
    daily_suggestion_last_text: '顺时而变',
  });
  await page.clock.setFixedTime(new Date(`${date}T09:40+08:00`));
  await page.reload();
  await expectPageText(
    page,
    `## 占经 随时问卦随时学 [排盘] [陪伴营] [排盘记录] [万年历，今天2025·12·21，冬月初二，星期日]`,
  );
  await page.getByText('顺时而变').waitFor();
  await page.clock.setFixedTime(new Date('2025-12-22T09:40+08:00'));
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await page.getByText('顺时而变').waitFor({ state: 'detached' });
  await page.getByRole('tab', { name: '课程' }).click();
  await expectPageText(
    page,
    `## 知识库 系统学习易学基础 [干支与节气 演示课程：年月日时如何记作四柱，节气为何是一个时刻。 免费 免费获取]
     [八卦入门 演示课程：三爻成卦，两卦相重，六十四卦的名字怎样读。 免费 免费获取]
     [罗经二十四山 演示课程：八干四维十二支，磁北与真北相差多少。 免费 免费获取] ## 进阶课 会员专享深度课程
     [六爻 六爻断卦实例 演示课程：用神、旺衰与动变，从一卦读到底。 ¥199¥299 购买]`,
  );
  await visit(page, [
    [
      'AI 助手',
      `# AI 助手 [聊天记录] [开始新对话] ## AI学习助手 学习传统文化，探索知识奥秘 [今日分析] [事业决策] [感情分析]
       [学习建议] [生活解惑] [周易解读] [选择记录] 问题= [发送]`,
    ],
  ]);
  await button(page, '工具').last().click();
  await page.getByRole('tab', { name: '工具' }).click();
  await visit(page, [
    [
      /^六壬式盘/,
      `<子将加子时> ## 月将 月将: [✓子将] [丑将] [寅将] [卯将] [辰将] [巳将] [午将] [未将] [申将] [酉将] [戌将]
       [亥将] ## 占时 占时: [✓子时]`,
    ],
    [
      /^签文灵示/,
      '[上一种签] ## 吕祖灵签 古代占卜之一 [下一种签] 请默念所求之事 [点击抽签] 抽签后结果将显示于此',
    ],
  ]);
  await button(page, '设置').last().click();
  for (const [name, text] of SETTINGS) {
    await button(page, RegExp(`^${name}`)).click();
    await expectPageText(page, text);
    await page.keyboard.press('Escape');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  }
});

test('shows an article and the tools for notes beside a chart', async () => {
  const page = await openSignedIn(DESKTOP);
  await openForm(page, '六爻', { moment: '2025-07-25T08:05' });
  await button(page, '开始分析').click();
  await page.getByRole('tab', { name: '解读' }).click();
  await expectPageText(
    page,
    `[✓解读] [排盘] [笔记] [向 AI 助手提问] [打开万年历] [显示设置] [保存卦象] [知识库] # 阴阳五行基础理论
     阴阳说的是一件事物的两面，五行说的是事物之间的关系。命理、占卜与风水都以此为共同语言。 # 易学基础
     ## 一、阴阳的概念 阴与阳不是两样东西，而是一体两面：相互依存，此消彼长，物极则反。 • 属阳：昼、动、外；天干甲丙戊庚壬
     • 属阴：夜、静、内；天干乙丁己辛癸 ## 二、五行学说
     五行是木、火、土、金、水五种气的状态：木生发，火炎上，土承载，金收敛，水润下。 ## 三、五行的相生相克
     依次相生，隔位相克；有生有克，才能平衡。 • 相生：木生火，火生土，土生金，金生水，水生木
     • 相克：木克土，土克水，水克火，火克金，金克木`,
  );
  await page.getByRole('tab', { name: '笔记' }).click();
  await page.getByRole('textbox', { name: '正文' }).click();
  const toolbar = `[添加块] [加粗] [斜体] [下划线] [删除线] [文字颜色] [✓左对齐] [居中] [右对齐] [撤销] [重做] [段落操作]`;
  await expectPageText(page, `六爻笔记: 标题= 正文= 开始记录... 格式: ${toolbar} [保存笔记]`);
  await button(page, '文字颜色').click();
  await expectPageText(
    page,
    `${toolbar} 文字颜色: [清除颜色] [默认] [红] [橙] [黄] [绿] [蓝] [紫] [粉] [棕] [灰蓝]`,
  );
  for (const [name, text] of [
    [
      '添加块',
      `## 添加块 [关闭] [高亮块] [引用] [分割线] [排盘记录] [音频] [图片] [标题 1] [标题 2] [标题 3] [标题 4] [标题 5]
       [标题 6] [列表] [编号列表]`,
    ],
    ['段落操作', '## 段落操作 [关闭] [在上方插入段落] [在下方插入段落 Ctrl+Enter] [删除此块]'],
  ]) {
    await button(page, name).click();
    await expectPageText(page, text);
    await button(page, '关闭').click();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  }
  await button(page, '文字颜色').click();
  await button(page, '添加块').click();
  await button(page, '高亮块').click();
  await expectPageText(
    page,
    '[段落操作] 背景颜色: [✓浅蓝] [浅绿] [浅橙] [浅紫] [浅青] [浅粉] [嫩绿] [浅黄] [淡紫] [靛蓝] [天青] [浅灰]',
  );
});

test('reorders the tabs of the community, and refreshes the selected one', async () => {
  const page = await openSignedIn(DESKTOP);
  await button(page, '社区').click();
  await button(page, '调整标签顺序').click();
  await button(page, '移动 命理').press('ArrowUp');
  const { x, y } = await boxAtRest(button(page, '移动 学习'));
  await button(page, '移动 卦例').hover();
  await page.mouse.down();
  await page.mouse.move(x + 10, y + 10);
  await expect
    .poll(async () => (await button(page, '移动 卦例').boundingBox())!.y)
    .toBeLessThan(y + 10);
  await page.mouse.up();
  await button(page, '保存').click();
  await expectPageText(page, '[✓推荐] [命理] [卦例] [学习]');
  await page.reload();
  await button(page, '社区').click();
  await expectPageText(page, '[✓推荐] [命理] [卦例] [学习]');
  const strip = page.getByRole('tablist', { name: '分类' });
  await strip.hover();
  await page.mouse.wheel(0, 200);
  await expect.poll(() => strip.evaluate((element) => element.scrollLeft)).toBeGreaterThan(0);
  await page.getByRole('tab', { name: '命理' }).click();
  await page.getByText('暂无内容').first().waitFor();
  await Promise.all([page.waitForRequest(/category_id=2$/), button(page, '刷新').click()]);
  expect(await page.getByRole('tab', { name: '命理' }).evaluate((tab) => tab.tabIndex)).toBe(0);
  await page.getByRole('tab', { name: '关注' }).click();
  await expectPageText(page, '## 还没有关注任何人 [去发现看看]');
  await button(page, '去发现看看').click();
  await page.getByRole('tab', { name: '发现', selected: true }).waitFor();
});

async function visit(page: Page, visits: readonly Visit[]) {
  for (const [name, text, further = []] of visits) {
    await button(page, name).last().click();
    await expectPageText(page, text);
    expect(
      await page.locator('[data-shell] [data-shown]').first().getAttribute('inert'),
    ).not.toBeNull();
    await visit(page, further);
    await goBack(page);
  }
}
