import type { QizhengChartModel } from './model';
import type { QizhengChartRequest } from './request';
import { BODIES, fixed4 } from './tables';

/** What the top stars were found from, for developers. */
export function topStarTrace(request: QizhengChartRequest, model: QizhengChartModel): string {
  const { birthMoment, latitude, longitude, settings } = request;
  const { birth, second, system, limits, places, topStars } = model;
  const bodies = BODIES.map((name, index) => {
    const { palace, palaceDegree } = places[index];
    const distance = Math.abs(1 - palaceDegree / 30 - limits.limitPalaceDegree / 30) * 30;
    const mark = distance <= settings.topStarOrb ? ' ★顶' : '';
    return `${name}[${index}] ${palace}宫 offset=${fixed4(palaceDegree)} dist=${distance.toFixed(6)}${mark}`;
  });
  const offsets = settings.starOffsets.some((offset) => offset !== 0) ? settings.starOffsets.join(', ') : 'all zero';
  const names = (found: readonly number[]) => `${found.join(' ')}  ${found.map((index) => BODIES[index]).join(' ')}`;
  return [
    '顶星调试',
    `出生: ${birthMoment.secondText}  used: ${birth.pillarTime.secondText}`,
    `目标: ${second.pillarTime.secondText}`,
    `经纬: lat=${fixed4(latitude)} lon=${fixed4(longitude)}`,
    `设置: hc=${settings.coordinateSystem} pz=${settings.chartSystem} dingWidth=${settings.topStarOrb}`,
    `starOffsets: ${offsets}`,
    `qzcs: e=${fixed4(system.e)} k=${fixed4(system.k)}`,
    `限宫: dingg=${limits.limitPalace}  dingd=${fixed4(limits.limitPalaceDegree)}`,
    ...bodies,
    `本命顶星: ${names(topStars.birth)}`,
    `流年顶星: ${names(topStars.second)}`,
  ].join('\n');
}
