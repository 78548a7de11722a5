import { LocalDateTime } from '../../src/calendar_core/core/local_date_time';
import { computeDragonVerse } from '../../src/charts/xuankong/engine/dragon_verse';
import { nameXuankongYunStars } from '../../src/charts/xuankong/engine/plate';
import { astrolabeFromSpiritPalace, buildAstrolabe } from '../../src/charts/ziwei/engine/astrolabe';
import { astrolabeHoroscopeAt } from '../../src/charts/ziwei/engine/horoscope';
import type { Measure } from '../bench';

/** Another birthday on each run, so that nothing remembered helps. */
let births = 0;
const nextBirth = () => ({
  date: LocalDateTime.of(1930, 1, 1).plusDays((births++ * 397) % 40_000).date,
  timeIndex: births % 13,
  gender: 'female' as const,
});

const astrolabe = buildAstrolabe(nextBirth());
const now = LocalDateTime.of(2026, 12, 30, 4, 43);

export const measures: Measure[] = [
  { name: '紫微斗数', aim: '5 ms', run: () => buildAstrolabe(nextBirth()) },
  { name: '紫微斗数, the chart of 福德', aim: '5 ms', run: () => astrolabeFromSpiritPalace(nextBirth()) },
  { name: '紫微斗数, the periods at a moment', aim: '5 ms', run: () => astrolabeHoroscopeAt(astrolabe, now) },
  {
    name: '玄空飞星 with 排龙诀',
    aim: '5 ms',
    run: () => {
      nameXuankongYunStars({ period: '下元·九紫离火运', shanXiang: '子山午向', type: '替卦' });
      computeDragonVerse('水口在壬');
    },
  },
];
