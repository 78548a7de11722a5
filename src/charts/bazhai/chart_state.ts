import { observe } from '../../app/observe';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { type BazhaiChart, type BazhaiRequest, CENTER, type StarName } from './engine/cast';

export interface BazhaiInput extends BazhaiRequest {
  time: LocalDateTime;
  owner?: string;
  matter?: string;
}

const DESCRIPTIONS: Record<StarName, string> = {
  生气: '属四大吉星之首，象征生命力、成长力与事业发展。主事业腾达、财运增长、家庭兴旺，宜用于大门、主卧、客厅等重要空间，是房屋的主发展方向。',
  天医: '主健康、康复与贵人帮助，带来温和稳定的福气。利于身体调养、学业修行、心理疗愈，宜布置为卧室、书房或老人房，是最优健康位。',
  延年: '主长久稳定、人际融洽与感情和谐。利婚姻与家族关系，也象征长期事业运势。宜设在主卧、夫妻房、会客区，以提升团队与家庭凝聚力。',
  伏位: '主稳定、累积与精神安定，为和气之位。适合读书、规划、存储贵重物品，可提升专注力，适用于儿童房或静修空间，令家庭平稳少波动。',
  祸害: '属轻度凶星，主小病小灾、琐碎不顺。宜避开卧室与财位，可布置为厕所、杂物间等以压制凶性，减少琐碎烦恼。',
  五鬼: '凶性明显，主口舌是非、小人、冲突与火灾隐患。易致精神压力与睡眠问题，不宜作主门、主卧或灶位，可置于厕所、杂物间化解。',
  六煞: '主感情破裂、人际矛盾与事业阻滞。若落于卧室易生感情冷淡，落于大门或办公区则计划反复。宜布置在过道或短暂停留空间以削弱影响。',
  绝命: '四凶中最重，主严重损失、重病与重大变故。严禁用作主门、主卧或灶位，应安排在厕所、储物间等封闭空间，以避其锋芒。',
};

export class BazhaiPageState {
  selectedPalace = CENTER;

  constructor(
    readonly input: BazhaiInput,
    readonly chart: BazhaiChart,
  ) {
    observe(this);
  }

  select(palace: number) {
    this.selectedPalace = palace;
  }

  get method() {
    const { orientation, gender, year } = this.input;
    return [orientation ?? '未设置', gender || '未知', year && `${year}年`]
      .filter(Boolean)
      .join(' · ');
  }

  /** The meaning of the selected palace in this house. */
  get description() {
    const { house } = this.chart;
    if (!house) {
      return {
        title: '宫位描述',
        text: '尚未生成八宅排盘，请先在上方选择朝向并完成排盘后查看宫位解析。',
      };
    }
    const star = house.stars[this.selectedPalace];
    if (star) {
      return {
        title: `${star.name}（${star.luck}）`,
        text: DESCRIPTIONS[star.name],
        luck: star.luck,
      };
    }
    return {
      title: `中宫（${house.name}）`,
      text: `中宫代表整宅之心，与宅卦同源。保持此处通透整洁，可让${house.name}的宅气均衡运行，是统筹八宅布局的关键。`,
    };
  }
}
