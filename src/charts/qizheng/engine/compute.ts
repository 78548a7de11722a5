import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import type { Trace } from '../../common/trace';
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
import { checkRequest, type QizhengChartRequest } from './request';
import { pillarTimeOf, skyAt } from './sky';
import { computeTopStars } from './top_stars';
import { topStarTrace } from './trace';

export interface QizhengChartResult {
  /** The times by which the pillars go. */
  readonly usedMoment: LocalDateTime;
  readonly usedSecondMoment: LocalDateTime;
  /** Plain data: texts, numbers, lists and maps. */
  readonly map: QizhengChartMap;
}

/** The 七政四余 chart of a request; the same request always gives the same chart. */
export function computeQizhengChart(request: QizhengChartRequest, trace?: Trace): QizhengChartResult {
  checkRequest(request);
  const model = chartModel(request);
  const result = {
    usedMoment: model.birth.pillarTime,
    usedSecondMoment: model.second.pillarTime,
    map: toChartMap(model),
  };
  trace?.(topStarTrace(request, model));
  return result;
}

function chartModel(request: QizhengChartRequest): QizhengChartModel {
  const { settings, birthMoment, secondMoment } = request;
  const birth = skyAt(request, birthMoment);
  const second = secondMoment.equals(birthMoment) ? birth : skyAt(request, secondMoment);

  const shift = epochShift(settings, birth.precession, second.precession);
  const isNight = !isDayByRiseSet(birth.riseSet, birth.solarClock);
  const placement = placeBodies(settings, birth.longitudes, birth.ascendant, isNight);
  const secondPlacement = placeBodies(settings, second.longitudes, second.ascendant, isNight, shift);
  const system = computeChartSystem({
    settings,
    moment: birth.ephemeris.moment,
    terms: birth.terms,
    sun: placement.base[0],
    precession: birth.precession,
    mansions: birth.mansions,
  });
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
  const birthTime = { moment: birthMoment, lunar: birth.lunar, pillars: birth.pillars };
  const secondTime = { moment: secondMoment, lunar: second.lunar, pillars: second.pillars };
  const luck = computeLuckPeriods({
    birth: birthTime,
    birthMoment: birth.ephemeris.moment,
    terms: birth.terms,
    isFemale: request.gender === '女',
    second: secondTime,
    qiMethod: settings.solarTermMethod,
    pillarTimeOf: (time) => pillarTimeOf(request, time),
  });
  const limits = computeChartLimits(facts, life, birthTime, secondTime);
  const shensha = palaceShensha(birth.pillars, places, settings.natalShensha, body.dayOrNight);
  const common = { settings, system, clock: birth.clock };
  return {
    ...{ settings, birth, second, shift, placement, secondPlacement, system, places, secondPlaces },
    ...{ life, body, luck, limits, shensha },
    dignities: computeDignities(
      placement.displayed.map(({ name }) => name),
      places,
    ),
    patterns: evaluatePatterns({ ...birth, life, body, system, places, shensha, margin: settings.topStarOrb }),
    topStars: computeTopStars({ ...common, birthPlaces: places, secondPlaces, limits }),
    mountains: computeMountainArrival({ ...birth, ...common, base: placement.base, k: system.k }),
  };
}
