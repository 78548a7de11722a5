import { expect, test, vi } from 'vitest';
import { ToastService } from '../app/ui/toast';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import type { BazhaiInput } from './bazhai/chart_state';
import { bazhaiMethod } from './bazhai/method';
import { baziMethod } from './bazi/method';
import type { ChartMethod } from './chart_page/chart_method';
import { DisplaySettings } from './chart_page/display_settings';
import type { DaliurenRequest } from './daliuren/engine/request';
import { daliurenMethod } from './daliuren/method';
import type { ChartOwner } from './forms/chart_owner';
import { openChartFromRecordCard } from './open_record';
import type { QimenRequest } from './qimen/engine/options';
import { qimenMethod } from './qimen/method';
import { qizhengMethod } from './qizheng/method';
import { ChartRecord } from './records/chart_record';
import { recordSummary } from './records/record_summary';
import type { DaojiaRequest, JiangshiRequest } from './xiaoliuren/engine/cast';
import { daojiaMethod, jiangshiMethod } from './xiaoliuren/method';
import type { XuankongInput } from './xuankong/chart_state';
import { xuankongMethod } from './xuankong/method';
import { ziweiMethod } from './ziwei/method';

const time = LocalDateTime.of(2025, 7, 25, 23, 30);
const house = { time, owner: '李明', matter: '新居' };
const question = { guestInfo: '李明', questionData: '求财', qiGuaTime: time };

// Values that differ from the defaults. The types require every field, so that a new option is
// tested, too.
const bazhai: Required<BazhaiInput> = {
  ...house,
  orientation: '坐东朝西',
  gender: '女',
  year: 1990,
};
const xuankong: Required<XuankongInput> = {
  ...house,
  period: '下元·八白艮土运',
  shanXiang: '子山午向',
  type: '替卦',
  waterExit: '水口在壬',
};
const qimen: Required<QimenRequest> = {
  guestInfo: '李明',
  questionData: '求财',
  divineTime: time,
  qiGuaMethod: '时间起卦',
  school: '日家奇门',
  panMethod: '阴盘',
  panType: '飞盘',
  definitionMethod: '自选局数',
  selectedJuShu: '阴遁二局',
  jiGongMethod: '阳艮阴坤',
  anGanMethod: '门地盘起',
  feiGongMethod: '阴阳皆顺',
};
const daliuren: Required<DaliurenRequest> = {
  characterName: '李明',
  question: '求财',
  divineTime: time,
  characterBirthTime: LocalDateTime.of(1990, 5, 1, 8, 30),
  selectedYear: 1990,
  selectedGender: '女',
  changeMethod: '交节',
  nobleMethod: '甲羊戊庚牛（壬兔癸蛇）',
  nobleType: '黑夜',
  harmMethod: '直取孟仲季',
  activeTime: '7',
};
const daojiaByTime: Required<DaojiaRequest> = { ...question, method: 'time', timeType: '时刻分' };
const daojiaByNumber: Required<DaojiaRequest> = {
  ...question,
  method: 'number',
  originalNumbers: [3, 8, 5],
};
const jiangshiByTime: Required<JiangshiRequest> = { ...question, method: 'time', timeType: '时刻' };
const jiangshiByNumber: Required<JiangshiRequest> = {
  ...question,
  method: 'number',
  originalNumbers: [7],
};
const bazi: Required<ChartOwner> = {
  name: '李明',
  gender: '女',
  birthTime: LocalDateTime.of(1990, 5, 1, 8, 30),
  useTrueSolarTime: true,
  latitude: 30.5,
  longitude: 104,
  city: '四川省 成都市',
};

/** 六爻 and 梅花易数 store the lines instead: see `record.test.ts` in their folders. */
test.each<[ChartMethod, object, string]>([
  [bazhaiMethod, bazhai, '坐东朝西 女 1990年'],
  [xuankongMethod, xuankong, '下元·八白艮土运 子山午向 替卦 水口在壬'],
  [qimenMethod, qimen, '日家奇门 阴盘 飞盘 阴遁二局 阴阳皆顺 门地盘起'],
  [daliurenMethod, daliuren, '1990年 女 交节 甲羊戊庚牛（壬兔癸蛇） 黑夜 直取孟仲季 活时(7)'],
  [daojiaMethod, daojiaByTime, '时间起卦 时刻分 道家'],
  [daojiaMethod, daojiaByNumber, '数字起卦 道家'],
  [jiangshiMethod, jiangshiByTime, '时间起卦 时刻 江氏'],
  [jiangshiMethod, jiangshiByNumber, '数字起卦 江氏'],
  [baziMethod, bazi, '女 真太阳时'],
  [ziweiMethod, { ...bazi, city: undefined }, '女 李明 真太阳时'],
  [qizhengMethod, bazi, '女 李明 真太阳时'],
])(
  'reopens a saved chart of $title with all that was entered, and sums it up on its card',
  (method, input, summary) => {
    const settings = new DisplaySettings(method.settings ?? [], false);
    const draft = method.toRecord(input, method.createState(input, settings));
    const record = new ChartRecord({
      shuShuType: method.kind,
      qiGuaTime: draft.time,
      paiPanParams: draft.params,
      guaZhu: draft.owner ?? undefined,
      qiGuaShiXiang: draft.matter ?? undefined,
    });
    const stored = ChartRecord.fromJson(JSON.parse(JSON.stringify(record.toJson())));
    expect(method.fromRecord(stored)).toMatchObject(input);
    expect(recordSummary(stored).join(' ')).toBe(summary);
  },
);

test('a tap on the card of a deleted chart says so', () => {
  const warn = vi.spyOn(ToastService, 'warning');
  openChartFromRecordCard({ recordId: 'deleted', method: '' });
  expect(warn).toHaveBeenCalledWith('此记录不在这台设备上，可能已被删除');
});
