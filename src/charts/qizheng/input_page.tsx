import { useEffect } from 'react';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { InputPageProps } from '../common/chart_method';
import { OwnerInputPage } from '../common/owner_input_page';
import { type ChartOwner, UNNAMED } from '../common/owner_section';
import { QizhengChartState } from './chart_state';
import { drawWheel } from './wheel/draw_wheel';

export function QizhengInputPage(props: InputPageProps<ChartOwner>) {
  useEffect(prepareChart, []);
  return <OwnerInputPage {...props} />;
}

/** The first chart takes long: better while the form is filled in than after its last tap. */
function prepareChart() {
  const owner: ChartOwner = { name: UNNAMED, gender: '男', birthTime: LocalDateTime.now(), useTrueSolarTime: false };
  const timer = setTimeout(() => {
    const state = new QizhengChartState(owner);
    if (!state.failure) drawWheel({ chart: state.result, owner, flow: false, dark: false });
  }, 500);
  return () => clearTimeout(timer);
}
