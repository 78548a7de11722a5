import { observe } from '../../app/observe';

const RECOMMENDED =
  '易学基础 天干地支 阴阳五行 八字命理 紫微斗数 六爻占卜 梅花易数 风水命理 奇门遁甲 山水神煞 天文占星 中医理论 哲学思考 中国文化 道家思想 易经 周易'.split(
    ' ',
  );

/** The selected topics, recommended or typed, in the order of selection. */
export class TopicPickerState {
  text = '';
  selected: string[] = [];

  constructor() {
    observe(this);
  }

  /**
   * The recommended topics that match the text, after the selected ones that the user has typed.
   */
  get suggestions(): string[] {
    const typed = this.selected.filter((topic) => !RECOMMENDED.includes(topic));
    return [...typed, ...RECOMMENDED.filter((topic) => topic.includes(this.text.trim()))];
  }

  setText(text: string) {
    this.text = text;
  }

  toggle(topic: string) {
    const rest = this.selected.filter((one) => one !== topic);
    this.selected = rest.length < this.selected.length ? rest : [...rest, topic];
  }

  addTyped() {
    const topic = this.text.trim();
    this.text = '';
    if (topic) this.toggle(topic);
  }
}
