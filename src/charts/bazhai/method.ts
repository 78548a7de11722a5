import { chartMethod } from '../frame/chart_method';
import { ShuShuType } from '../records/shu_shu_type';
import { bazhaiPrompt } from './ai_prompt';
import { type BazhaiInput, BazhaiPageState, castBazhai } from './chart_state';
import { BazhaiPage } from './chart_view';
import { BazhaiInputPage } from './input_page';

export const bazhaiMethod = chartMethod({
  kind: ShuShuType.baZhai,
  title: '八宅',
  InputPage: BazhaiInputPage,
  cast: castBazhai,
  createState: (input: BazhaiInput, chart) => new BazhaiPageState(input, chart),
  ChartView: BazhaiPage,
  momentOf: (state) => state.input.time,
  aiPrompt: bazhaiPrompt,
  texts: { duplicate: '卦象已保存，无需重复保存' },

  toRecord({ input, chart }) {
    if (!chart.house) return '请先完成八宅排盘';
    const { time, owner, matter, orientation, gender, year } = input;
    const params = Object.entries({ orientation, gender, year }).filter(([, value]) => value !== undefined);
    return { owner, matter, time, params: Object.fromEntries(params) };
  },

  fromRecord({ qiGuaTime, guaZhu, qiGuaShiXiang, paiPanParams: { orientation, gender, year } }) {
    return {
      input: {
        time: qiGuaTime,
        owner: guaZhu,
        matter: qiGuaShiXiang,
        orientation: typeof orientation === 'string' ? orientation : undefined,
        gender: typeof gender === 'string' ? gender : undefined,
        year: typeof year === 'number' ? Math.trunc(year) : undefined,
      },
    };
  },
});
