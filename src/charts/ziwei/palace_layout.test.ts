import { expect, test } from 'vitest';
import { PreferenceStore } from '../../app/stores/preferences';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { DisplaySettings } from '../chart_page/display_settings';
import { ZiweiBoardState } from './chart_state';
import { layoutPalace } from './palace_layout';
import { ZIWEI_SETTINGS } from './settings';
import { visibleStarsOf } from './visible_stars';

test.each([
  ['a small phone', 73, 118, 7],
  ['a phone', 89, 118, 2],
  ['a tablet', 116, 165, 0],
  ['a desktop', 198, 198, 0],
])(
  'indicates omitted stars in a palace on %s and never omits those of the first rank',
  (_, width, height, maxShortened) => {
    const owner = { name: '某人', gender: '女', useTrueSolarTime: false } as const;
    const birthTime = LocalDateTime.parse('1979-03-13 04:00'); // fourteen stars in 申
    const board = new ZiweiBoardState(
      { ...owner, birthTime },
      new DisplaySettings(ZIWEI_SETTINGS, false, new PreferenceStore()),
      '三合',
    );
    const layoutPalaces = () =>
      board.chart.palaces.map((palace) => {
        const stars = visibleStarsOf(board, palace);
        const hasPeriods = board.path.length > 0;
        const layout = layoutPalace(
          {
            drawing: board.drawing,
            stars,
            nameCount: hasPeriods ? 4 : 1,
            maxAsideLength: 3,
            hasPeriods,
            hasSeal: false,
          },
          { width, height },
        );
        const remaining = layout.columns.flat().map(({ star }) => star);
        const missing = stars.filter(({ star }) => !remaining.includes(star));
        expect(missing.length === 0 || layout.hasMore).toBe(true);
        expect(layout.starFontSize).toBeGreaterThanOrEqual(10);
        expect(missing.filter(({ star, period }) => period || star.type === 'major')).toEqual([]);
        return layout;
      });
    expect(layoutPalaces().filter(({ hasMore }) => hasMore).length).toBeLessThanOrEqual(
      maxShortened,
    );
    board.focusLayer(5);
    layoutPalaces();
  },
);
