import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { type QizhengChartMap, toChartMap } from './chart_map';
import { computeChartSystem, epochShift, placeDegrees } from './chart_system';
import { computeDignities } from './dignities';
import { type BirthFacts, computeBodyPalace, computeLifePalace, isDayByRiseSet } from './life_body';
import { computeChartLimits } from './limits';
import { computeLuckPeriods } from './luck_periods';
import type { QizhengChartModel } from './model';
import { computeMountainArrival } from './mountains';
import { palaceShensha } from './palace_shensha';
import { evaluatePatterns } from './patterns';
import { type ChartBodyPlacement, placeBodies } from './placement';
import { type QizhengChartRequest, soundRequest } from './request';
import { skyAt } from './sky';
import { computeTopStars } from './top_stars';

export interface QizhengChartResult {
  /** The times by which the pillars go. */
  readonly usedMoment: LocalDateTime;
  readonly usedSecondMoment: LocalDateTime;
  /** Plain data: texts, numbers, lists and maps. */
  readonly map: QizhengChartMap;
  /** The numbers that the map is written from. */
  readonly model: QizhengChartModel;
}

/** The 七政四余 chart of a request; the same request always gives the same chart. */
export function computeQizhengChart(request: QizhengChartRequest): QizhengChartResult {
  const model = chartModel(soundRequest(request));
  const map = toChartMap(model);
  return { usedMoment: model.birth.pillarTime, usedSecondMoment: model.second.pillarTime, map, model };
}

function chartModel(request: QizhengChartRequest): QizhengChartModel {
  const { settings, birthMoment, secondMoment } = request;
  const birth = skyAt(request, birthMoment);
  const second = secondMoment.equals(birthMoment) ? birth : skyAt(request, secondMoment);

  const shift = epochShift(settings, birth.precession, second.precession);
  const isNight = !isDayByRiseSet(birth.riseSet, birth.solarClock);
  const placement = placeBodies(settings, birth.longitudes, birth.ascendant, isNight);
  const secondPlacement = placeBodies(settings, second.longitudes, second.ascendant, isNight, shift);
  const system = computeChartSystem({ ...birth, settings, sun: birth.longitudes.main[0] });
  const placesOf = ({ displayed }: ChartBodyPlacement) =>
    placeDegrees(
      system,
      displayed.map(({ longitude }) => longitude),
    );
  const places = placesOf(placement);
  const secondPlaces = placesOf(secondPlacement);

  const facts: BirthFacts = { ...birth, settings, system, base: placement.base };
  const body = computeBodyPalace(facts);
  const life = computeLifePalace(facts, birth.ascendant.first);
  const luck = computeLuckPeriods({
    birth,
    secondMoment,
    isFemale: request.gender === '女',
    qiMethod: settings.solarTermMethod,
  });
  const limits = computeChartLimits(facts, life, birth, second);
  const shensha = palaceShensha(birth.pillars, places, settings.natalShensha, body.dayOrNight);
  return {
    settings,
    birth,
    second,
    shift,
    placement,
    secondPlacement,
    system,
    places,
    secondPlaces,
    life,
    body,
    luck,
    limits,
    shensha,
    dignities: computeDignities(
      placement.displayed.map(({ name }) => name),
      places,
    ),
    patterns: evaluatePatterns({ ...birth, life, body, system, places, shensha, margin: settings.topStarOrb }),
    topStars: computeTopStars({ settings, system, clock: birth.clock, birthPlaces: places, secondPlaces, limits }),
    mountains: computeMountainArrival({ ...birth, settings, base: placement.base, k: system.k }),
  };
}
