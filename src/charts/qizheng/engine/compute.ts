import type { ChartMoment, QizhengChart } from './chart';
import { computeChartSystem, placeLongitude, precessionSinceBirth } from './chart_system';
import { computeDignities } from './dignities';
import { type BirthFacts, computeBodyPalace, computeLifePalace, isDayByRiseSet } from './life_body';
import { computeChartLimits } from './limits';
import { buildLiurenPanel } from './liuren_panel';
import { computeLuckPeriods } from './luck_periods';
import { computeMountainArrival } from './mountain_arrival';
import { palaceShensha } from './palace_shensha';
import { evaluatePatterns } from './patterns';
import { placeBodies } from './placement';
import { computeQimenPanel } from './qimen_panel';
import { type QizhengChartRequest, validateRequest } from './request';
import { type QizhengSettings, type SwitchStates, settingIndexOf } from './settings';
import { type MomentSky, skyAt } from './sky';
import { starLabels } from './star_labels';
import { BODIES } from './tables';
import { computeTopStars } from './top_stars';

/**
 * Computes the 七政四余 chart of a request; the same request always gives the same chart.
 * `chart.ts` describes its data and the terms of this method. Each step below has its own file.
 */
export function computeQizhengChart(requested: QizhengChartRequest): QizhengChart {
  const request = validateRequest(requested);
  const { settings, birthMoment, secondMoment } = request;
  const sky = skyAt(request, birthMoment);
  const secondSky = secondMoment.equals(birthMoment) ? sky : skyAt(request, secondMoment);

  const shift = precessionSinceBirth(settings, sky.precession, secondSky.precession);
  const isNight = !isDayByRiseSet(sky.riseSet, sky.solarClock);
  const system = computeChartSystem({ ...sky, settings, sun: sky.longitudes.main[0] });
  const bodiesOf = (momentSky: MomentSky, offset: number) =>
    placeBodies(settings, momentSky, isNight, offset).map((body) => ({
      ...body,
      ...placeLongitude(system, body.longitude),
    }));
  const bodies = bodiesOf(sky, 0);
  const secondBodies = bodiesOf(secondSky, shift);

  const bodyDegrees = bodies.slice(0, BODIES.length).map(({ longitude }) => longitude);
  const facts: BirthFacts = { ...sky, settings, system, bodyDegrees };
  const body = computeBodyPalace(facts);
  const life = computeLifePalace(facts, sky.ascendant);
  const limits = computeChartLimits(facts, life, sky, secondSky);
  const shenshaOf = ({ pillars }: MomentSky, switches: SwitchStates) =>
    palaceShensha(pillars, bodies, switches, body.dayOrNight);
  const shensha = {
    本命: shenshaOf(sky, settings.natalShensha),
    流年: shenshaOf(secondSky, settings.yearShensha),
    天盘: shenshaOf(sky, settings.heavenPlateShensha),
  };
  const labelsOf = ({ pillars }: MomentSky) => starLabels(pillars, settings, life.palace);
  const birth: ChartMoment = { ...sky, bodies, labels: labelsOf(sky) };
  return {
    settings,
    birth,
    second: { ...secondSky, bodies: secondBodies, labels: labelsOf(secondSky) },
    shift,
    system,
    life,
    body,
    luck: computeLuckPeriods({
      birth: sky,
      secondMoment,
      isFemale: request.gender === '女',
      qiMethod: settingIndexOf('solarTermMethod', settings),
    }),
    limits,
    shensha,
    dignities: computeDignities(bodies),
    patterns: evaluatePatterns({
      ...sky,
      life,
      body,
      system,
      bodies,
      shensha: shensha.本命,
      margin: settings.topStarOrb,
    }),
    topStars: computeTopStars({ settings, system, hours: sky.hours, bodies, secondBodies, limits }),
    mountains: computeMountainArrival({
      ...sky,
      settings,
      bodyDegrees,
      palaceShift: system.palaceShift,
    }),
    ...(settings.theme === '壬遁七政' && platesOf(birth, settings)),
  };
}

/** 六壬 and 奇门. */
const platesOf = (birth: ChartMoment, { leapMethod }: QizhengSettings) => ({
  liuren: buildLiurenPanel(birth.pillars, birth.bodies[0].palace),
  qimen: computeQimenPanel(birth, leapMethod),
});
