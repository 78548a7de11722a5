import { observer } from 'mobx-react-lite';
import type { QizhengChartState } from '../chart_state';
import { isShown, type QizhengSettings } from '../engine/settings';
import { type NumberRange, polar, WHEEL_SIZE } from './pen';

/** Radii of the thin spokes in each theme. */
const REACH: Readonly<Record<QizhengSettings['theme'], NumberRange>> = {
  七政四余: [180, 320],
  天星择日: [190, 460],
  壬遁七政: [180, 420],
  星官政余: [0, 0],
};
const OUTER: NumberRange = [460, 500];
/** The first spoke with its 三合 and 对冲. */
const STRONG = [0, 4, 6, 8];
const SPOKES = Array.from({ length: 12 }, (_, i) => i);

const path = (spokes: readonly number[], [from, to]: NumberRange) =>
  spokes
    .map((spoke) => {
      const start = polar(spoke * 30, from);
      const end = polar(spoke * 30, to);
      return `M${start.x} ${start.y}L${end.x} ${end.y}`;
    })
    .join('');

/** The sky map of 星官政余 has none. */
export const hasAngleLine = (settings: QizhengSettings) =>
  isShown(settings, '角距线') && settings.theme !== '星官政余';

/** 角距线: twelve spokes, 30 degrees apart, that follow the pointer. */
export const AngleLine = observer(function AngleLine({ state, className }: AngleLineProps) {
  const half = WHEEL_SIZE / 2;
  return (
    <svg
      className={className}
      viewBox={`${-half} ${-half} ${WHEEL_SIZE} ${WHEEL_SIZE}`}
      aria-hidden="true"
    >
      <g transform={`rotate(${state.angleLine})`}>
        <path d={path(SPOKES, REACH[state.settings.theme]) + path(SPOKES, OUTER)} />
        <path d={path(STRONG, OUTER)} strokeWidth={4} />
      </g>
    </svg>
  );
});

interface AngleLineProps {
  state: QizhengChartState;
  className?: string;
}
