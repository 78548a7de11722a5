import { mod } from '../../../calendar_core/core/numbers';
import type { AzimuthLists } from '../../../calendar_core/ephemeris/chart_moment';
import type { BodyPlace } from '../../../calendar_core/ephemeris/places';
import type { NearTerm, SolarTermInfo } from '../../../calendar_core/ephemeris/term_info';
import { type MansionPalaceDegree, palaceCuspTable, placeDegrees } from './chart_system';
import { bodyPalaceMap, lifePalaceMap } from './life_body';
import { childYears } from './limits';
import { buildLiurenPanel } from './liuren_panel';
import { dateTextAfterYears, formatYearsMonthsDays, luckPeriodsMap } from './luck_periods';
import type { QizhengChartModel } from './model';
import { mountainMap } from './mountains';
import { palaceShensha } from './palace_shensha';
import { pillarNayinAndVoid, pillarShiXu } from './pillar_notes';
import type { PlacedBody } from './placement';
import { computeQimenPanel } from './qimen_panel';
import { THEME } from './settings';
import type { MomentSky } from './sky';
import { starLabelRows, starLabels } from './star_labels';
import { fixed2, fixed4, palaceIndex } from './tables';
import { topStarMap } from './top_stars';

/**
 * What the screens read and what is stored: texts with fixed decimals, numbers, lists and maps. Keys that begin with
 * "ln" belong to the second moment.
 */
export type QizhengChartMap = ReturnType<typeof toChartMap>;

export function toChartMap(model: QizhengChartModel) {
  const { settings, birth, second, shift, placement, secondPlacement, system, places, secondPlaces, life, body } =
    model;
  const shifted = (longitude: number) => fixed4(mod(longitude - shift, 360));
  const notes = pillarNayinAndVoid(birth.pillars);
  const isRenDun = settings.theme === THEME.renDun;
  const labels = (pillars: readonly string[]) => starLabels(pillars, settings, life.palace);
  return {
    xingdu: longitudeTexts(placement.displayed),
    xingdu2: birth.longitudes.outer.map(fixed4),
    xingdu3: [fixed4(birth.longitudes.perigee)],
    lnxingdu: longitudeTexts(secondPlacement.displayed),
    lnxingdu2: second.longitudes.outer.map(shifted),
    lnxingdu3: [shifted(second.longitudes.perigee)],
    nongli: lunarDateList(birth),
    jieqi: termList(birth.terms),
    bazi: [...birth.pillars, birth.clock],
    lnnongli: lunarDateList(second),
    lnjieqi: termList(second.terms),
    lnbazi: [...second.pillars, second.clock],
    shangS: risingMap(birth),
    lnshangS: risingMap(second),
    shengJ: [...birth.riseSet.apparent, ...birth.riseSet.clock],
    lnshengJ: [...second.riseSet.apparent, ...second.riseSet.clock],
    xingxiu: boundaryMap(birth),
    lnxingxiu: boundaryMap(second),
    fangwei: azimuthMap(birth.azimuths),
    lnfangwei: azimuthMap(second.azimuths),
    xingX: birth.ephemeris.bodyPlaces.map(bodyPlaceTexts),
    yueX: birth.ephemeris.remainderPlaces.map(bodyPlaceTexts),
    juxing: birth.ephemeris.moment.mansionStars.map((star) =>
      [star.rightAscension, star.declination, star.longitude, star.latitude].map(fixed4),
    ),
    hcjj: birth.ephemeris.moment.meanObliquity,
    suicha: [fixed4(birth.precession), fixed4(second.precession)],
    gong: places.map(placeTexts),
    lngong: secondPlaces.map(placeTexts),
    fengong: palaceCuspTable(system),
    mingdu: lifePalaceMap(life),
    shendu: bodyPalaceMap(body),
    shensa: model.shensha,
    lnshensa: palaceShensha(second.pillars, places, settings.yearShensha, body.dayOrNight),
    huayao: starLabelRows(birth.pillars, second.pillars, settings, life.palace),
    huayao2: labels(birth.pillars),
    huayao3: labels(second.pillars),
    zhu: {
      dianyuan: model.dignities.marks,
      tongchan: model.dignities.elementGroups,
      tongluo: model.dignities.groupFellows,
    },
    xingge: { xi: model.patterns.favourable, ji: model.patterns.unfavourable },
    xian: limitsMap(model),
    dayun: luckPeriodsMap(model.luck),
    qzcs: {
      e: system.e,
      f: system.f,
      k: system.k,
      ggong: system.palaceWidths,
      xd: system.mansionWidths,
      xiud: system.boundaries,
    },
    ding: topStarMap(model.topStars),
    daoshan: mountainMap(model.mountains),
    rendun: settings.renDunMode,
    Xsnfl: motionMap(birth),
    Xsnfln: motionMap(second),
    nizhi: placeDegrees(system, birth.motion.stationLongitudes).map(placeTexts),
    lnnizhi: placeDegrees(
      system,
      second.motion.stationLongitudes.map((longitude) => longitude - shift),
    ).map(placeTexts),
    tpshensa: isRenDun ? palaceShensha(birth.pillars, places, settings.heavenPlateShensha, body.dayOrNight) : null,
    bzjs: notes,
    xushi: pillarShiXu(birth.pillars),
    liuren: isRenDun ? buildLiurenPanel(birth.pillars, places[0].palace, notes.kw) : null,
    qimen: isRenDun ? computeQimenPanel(birth, settings.leapMethod) : null,
  };
}

const longitudeTexts = (bodies: readonly PlacedBody[]) => bodies.map(({ longitude }) => fixed4(longitude));

const lunarDateList = ({ lunar }: MomentSky) =>
  [lunar.leapPrefix, lunar.year, lunar.monthName, lunar.dayName, lunar.dayOfYear] as const;

/** Names with days, then the times. */
function termList({ previous, next, previousJie, nextJie }: SolarTermInfo) {
  const nameAndDays = ({ name, days }: NearTerm) => [name, days] as const;
  return [
    ...nameAndDays(previous),
    ...nameAndDays(next),
    ...nameAndDays(previousJie),
    ...nameAndDays(nextJie),
    ...([previous.time, next.time, previousJie.time, nextJie.time] as const),
  ] as const;
}

/** Ascendant and midheaven. */
const risingMap = ({ ascendant: { first, second } }: MomentSky) => ({ ss: fixed4(first), td: fixed4(second) });

const boundaryMap = ({ mansions }: MomentSky) => ({
  esbx: mansions.boundaries.map(fixed4),
  k: fixed4(mansions.zeroPoint),
});

const azimuthMap = ({ main, outer, perigee }: AzimuthLists) => ({
  fangwei: main.map(fixed4),
  fangwei2: outer.map(fixed4),
  fangwei3: perigee.map(fixed4),
});

const bodyPlaceTexts = (place: BodyPlace) =>
  [place.longitude, place.latitude, place.rightAscension, place.declination, place.azimuth].map(fixed4);

const placeTexts = (place: MansionPalaceDegree) => [
  place.mansion,
  fixed2(place.mansionDegree),
  place.palace,
  fixed2(place.palaceDegree),
];

const motionMap = ({ motion }: MomentSky) => ({
  xingL: motion.codes,
  nizhi: motion.stationLongitudes.map(fixed4),
});

function limitsMap({ settings, birth, placement, system, life, luck, limits }: QizhengChartModel) {
  const width = system.palaceWidths[palaceIndex(life.palace)];
  const years = childYears(settings, placement.base[0]) + (10 * life.palaceDegree) / width;
  return {
    xgcx: limits.starts,
    xg: limits.lengths,
    chuxian: limits.childLimit,
    xs: limits.nominalAge,
    yi: limits.birthYearFraction,
    zs: limits.age,
    xx: limits.minorLimit,
    fx: limits.tableLimit,
    yx: limits.monthLimit,
    xds: limits.limitDegree,
    dingg: limits.limitPalace,
    dingd: limits.limitPalaceDegree,
    xds2: limits.covered,
    xds1: limits.remaining,
    dx: limits.limitMansion,
    jiaoxian: [
      formatYearsMonthsDays(years),
      dateTextAfterYears(birth.ephemeris.moment.utDays, years),
      luck.handoverText,
      luck.secondHandoverText,
    ],
  };
}
