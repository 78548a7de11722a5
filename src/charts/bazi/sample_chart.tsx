import { useState } from 'react';
import { Page } from '../../app/shell/page';
import { currentLayout, isWide, useLayout } from '../../app/ui/use_layout';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { DisplaySettings } from '../frame/display_settings';
import { BaziChartState } from './chart_state';
import { BaziChartView } from './chart_view';
import { BAZI_SETTINGS } from './settings';

const SAMPLE = {
  name: '某某某',
  gender: '男',
  birthTime: LocalDateTime.of(2025, 5, 2, 20, 16),
  useTrueSolarTime: false,
} as const;

/** The chart of a made-up birth, for looking at the board; nothing of it is saved. */
export function BaziTestChartPage() {
  const [state] = useState(
    () => new BaziChartState(SAMPLE, new DisplaySettings(BAZI_SETTINGS, isWide(currentLayout()))),
  );
  const layout = useLayout();
  return (
    <Page title="四柱八字" width="full">
      <BaziChartView state={state} layout={layout} />
    </Page>
  );
}
