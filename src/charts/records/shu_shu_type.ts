/** The chart methods (术数), in display order. */
export class ShuShuType {
  static readonly meiHuaYiShu = new ShuShuType('梅花易数', 'MeiHuaYiShu');
  static readonly liuYao = new ShuShuType('六爻', 'LiuYao');
  static readonly daLiuRen = new ShuShuType('大六壬', 'DaLiuRen');
  static readonly qiMenDunJia = new ShuShuType('奇门遁甲', 'QiMenDunJia');
  static readonly siZhuBaZi = new ShuShuType('四柱八字', 'SiZhuBaZi');
  static readonly ziWeiDouShu = new ShuShuType('紫微斗数', 'ZiWeiDouShu');
  static readonly xuanKongFeiXing = new ShuShuType('玄空飞星', 'XuanKongFeiXing');
  static readonly daoJiaXiaoLiuRen = new ShuShuType('小六壬', 'DaoJiaXiaoLiuRen');
  static readonly jiangShiXiaoLiuRen = new ShuShuType('小六壬', 'JiangShiXiaoLiuRen');
  static readonly baZhai = new ShuShuType('八宅', 'BaZhai');
  static readonly qiZhengSiYu = new ShuShuType('七政四余', 'QiZhengSiYu');

  static readonly values = Object.values(ShuShuType).filter((value) => value instanceof ShuShuType);

  private constructor(
    /** Display name. Both schools of 小六壬 share one. */
    readonly label: string,
    /** Used in stored records and their ids. */
    readonly code: string,
  ) {}

  static fromCode(code: string): ShuShuType | undefined {
    return ShuShuType.values.find((type) => type.code === code);
  }
}
