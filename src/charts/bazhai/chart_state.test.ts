import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { BazhaiPageState } from './chart_state';
import { castBazhai } from './engine/cast';

test('describes the star of the selected palace', () => {
  const input = { time: LocalDateTime.now(), orientation: '坐北朝南' };
  const state = new BazhaiPageState(input, castBazhai(input));
  // 生气 延年 绝命 天医 - 祸害 五鬼 伏位 六煞.
  const subjects = '事业 婚姻 四凶中最重 健康 统筹 小病 口舌 安定 感情破裂'.split(' ');
  for (const [palace, subject] of subjects.entries()) {
    state.select(palace);
    expect(state.description.text).toContain(subject);
  }
});
