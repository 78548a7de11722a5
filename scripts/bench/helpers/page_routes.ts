import { storedChart, storedPerson } from '../../test_kit/fixtures';

/** A page with the pages that open from it. */
export interface PageRoute {
  name: string;
  /**
   * Buttons to click on the parent page. The last one opens this page, the others only reveal the
   * next button.
   */
  clicks: string[];
  pages: PageRoute[];
}

/** The routes to all pages from the home page. Indented pages open from the page above them. */
const ROUTES = `
搜索
消息
Ai
  聊天记录
  选择记录
精选
排盘
陪伴营
  易学二十一日
  从排盘到断语
排盘记录
万年历
  设置
  选择日期时间
  黄历
  节日
  节气
  月相
  道历
  佛历
  藏历
  天气
  子午流注
  九宫飞星
学习
更多
  疾病
易学基础
  更多
  更多 › 举报
  Lumivar
    未设置简介
    更多
社区
  历史观看
    清空
  调整标签顺序
  发帖
    草稿
工具
  奇门遁甲
    卦主信息
    分析事项
    选择时间
    时间范围
    定局方法
    寄宫方法
    暗干起法
    飞盘 › 飞宫方式
    阴盘 › 自选局数 › 局数选择
    开始分析
      显示设置
  大六壬
    年份
    贵神起法
    贵神类型
    涉害取法
    开始分析
      显示设置
  六爻
    起卦方式
    开始分析
      显示设置
  梅花易数
    时间 › 开始分析
      显示设置
  四柱八字
    出生时间
    出生地点
    排盘
      向 AI 助手提问
      打开万年历
      显示设置
  紫微斗数
    排盘
      显示设置
  七政四余
    排盘
      子宫神煞
      选择出生日期
      显示设置
  小六壬
    开始分析
      三宫具象
      八卦八方
      显示设置
  玄空飞星
    三元九运
    选择山向
    选择水口
    开始分析
      排龙诀
      选择飞星时间
      显示设置
  八宅
    住宅朝向
    开始分析
  工具
    六壬式盘
    罗经二十四山
    签文灵示
我的
  用户
    设置
      昵称
      简介
      性别
      喜好
      生辰
      手机号
      微信
      密码
      注销账户
      用户协议
      隐私政策
  学习记录
    问命
    更多
    筛选
  我的命库
    管理分组
      添加
    李明
    编辑 李明
    添加人物
  我的收藏
    默认收藏夹
    新建收藏夹
  反馈中心
  联系客服
  关于我们
    用户协议
    隐私政策
`;

const BIRTH = { name: '李明', gender: '男', birthTime: '1990-05-06T08:05:00.000' };

/** Stored before the pages open, since some of them show it: a person and saved charts. */
export const SAMPLE_PREFERENCES = {
  user_characters_list: [storedPerson('李明', BIRTH.birthTime)],
  saved_gua_xiang_list: [
    storedChart('问命', { shuShuType: 'SiZhuBaZi', paiPanParams: BIRTH }),
    storedChart('问紫微', { shuShuType: 'ZiWeiDouShu', paiPanParams: BIRTH }),
  ],
};

export function pageRoutes(): PageRoute[] {
  const root: PageRoute = { name: '', clicks: [], pages: [] };
  const ancestors = [root];
  for (const line of ROUTES.trim().split('\n')) {
    const depth = line.search(/\S/) / 2;
    const clicks = line.trim().split(' › ');
    const page = {
      name: [ancestors[depth].name, ...clicks].filter(Boolean).join(' › '),
      clicks,
      pages: [],
    };
    ancestors[depth].pages.push(page);
    ancestors[depth + 1] = page;
  }
  return root.pages;
}
