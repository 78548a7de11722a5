import type { Page } from 'playwright-core';
import { storedChart, storedPerson } from '../scripts/test_kit/fixtures';
import { button, goBack, openSignedIn, testOnPhoneAndDesktop } from './harness';
import { expectPageText } from './page_text';

/** The name of a button, what it opens, and the visits from there. */
type Visit = [name: string | RegExp, text: string, further?: Visit[]];

const DATA = {
  user_characters_list: [
    storedPerson('王女士', '1990-05-20T08:30:00.000', {
      ...{ gender: '女', category: '家人', notes: '怕冷' },
      ...{ fullAddress: '北京市 市辖区 东城区', latitude: 39.9, longitude: 116.4 },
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
      ['管理分组', '[移动 家人] 家人 [删除 家人] [移动 朋友] 朋友 [删除 朋友] [移动 同学] 同学 [删除 同学]'],
    ],
  ],
  ['我的收藏', '# 我的收藏 [新建收藏夹] ## 还没有收藏夹 [新建收藏夹]'],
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

async function visit(page: Page, visits: readonly Visit[]) {
  for (const [name, text, further = []] of visits) {
    await button(page, name).last().click();
    await expectPageText(page, text);
    await visit(page, further);
    await goBack(page);
  }
}
