import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { Page } from '../../app/shell/page';
import { ToggleGroup } from '../../app/ui/toggles';
import { isWide, useLayout } from '../../app/ui/use_layout';
import { BRANCHES } from '../../calendar_core/core/cycle';
import { WheelColumn } from '../../date_picker/wheel_column';
import styles from './liuren_board_page.module.css';
import { LiurenBoardState } from './liuren_board_state';

const CELL = 35;
const CENTER = 4.5 * CELL;
/** The outermost ring, clockwise from the second cell of the top row. The corners stay empty. */
const MANSIONS = '轸翼张星柳鬼井参觜毕昴胃娄奎壁室危虚女牛斗箕尾心房氐亢角';
const EARTH_RING = '巳丙午丁未申庚酉辛戌亥壬子癸丑寅甲卯乙辰';
const GATES = ['斗', '日', '月', '豦'];
/** Positions of the dipper's stars, relative to the pole. */
const DIPPER = [
  [-40, -10],
  [-20, 0],
  [0, 0],
  [15, -5],
  [25, -20],
  [45, -10],
  [40, 10],
];

/** 六壬式盘: the user selects general and hour, and the heaven plate turns. */
export function LiurenBoardPage() {
  const [state] = useState(() => new LiurenBoardState());
  const layout = useLayout();
  return (
    <Page>
      <div className={styles.page}>
        <Board state={state} />
        {isWide(layout) ? <Lists state={state} /> : <Wheels state={state} />}
      </div>
    </Page>
  );
}

const Lists = observer(function Lists({ state }: { state: LiurenBoardState }) {
  return (
    <div className={styles.lists}>
      <BranchList title="月将" suffix="将" branch={state.general} onChange={state.setGeneral} />
      <BranchList title="占时" suffix="时" branch={state.hour} onChange={state.setHour} />
    </div>
  );
});

interface BranchListProps {
  title: string;
  suffix: string;
  branch: number;
  onChange: (branch: number) => void;
}

function BranchList({ title, suffix, branch, onChange }: BranchListProps) {
  const options = BRANCHES.map((name, i) => ({ value: String(i), label: name + suffix }));
  return (
    <section>
      <h2>{title}</h2>
      <ToggleGroup
        variant="chips"
        label={title}
        options={options}
        value={String(branch)}
        onChange={(next) => onChange(Number(next))}
      />
    </section>
  );
}

const Wheels = observer(function Wheels({ state }: { state: LiurenBoardState }) {
  const wheelProps = { count: 12, rowHeight: 44, height: 132, fontSize: 20 };
  return (
    <div className={styles.wheels}>
      <WheelColumn
        {...wheelProps}
        label="将"
        row={state.general}
        text={(row) => BRANCHES[row]}
        onChange={state.setGeneral}
      />
      <WheelColumn
        {...wheelProps}
        label="时"
        row={state.hour}
        text={(row) => BRANCHES[row]}
        onChange={state.setHour}
      />
      <p>上下滚动进行选择</p>
    </div>
  );
});

const Board = observer(function Board({ state }: { state: LiurenBoardState }) {
  return (
    <svg
      className={styles.board}
      viewBox={`0 0 ${9 * CELL} ${9 * CELL}`}
      role="img"
      aria-label={labelOfBoard(state)}
    >
      {ringPoints(4).map(([x, y], i) => (
        <text key={MANSIONS[i]} x={x} y={y} className={styles.minor}>
          {MANSIONS[i]}
        </text>
      ))}
      {ringPoints(3).map(([x, y], i) => (
        <text
          key={EARTH_RING[i]}
          x={x}
          y={y}
          className={BRANCHES.some((name) => name === EARTH_RING[i]) ? styles.branch : styles.minor}
        >
          {EARTH_RING[i]}
        </text>
      ))}
      {GATES.map((name, i) => (
        <text
          key={name}
          x={CENTER + (i % 2 ? 79 : -79)}
          y={CENTER + (i < 2 ? -79 : 79)}
          className={styles.gate}
        >
          {name}
        </text>
      ))}
      <g transform={`translate(${CENTER} ${CENTER})`}>
        <circle r={88} className={styles.rim} />
        {BRANCHES.map((name, i) => (
          <text
            key={name}
            className={styles.heaven}
            style={{ '--angle': `${(i - state.turn) * 30}deg` }}
          >
            {name}
          </text>
        ))}
        <g className={styles.dipper} style={{ transform: `rotate(${state.dipperAngle}rad)` }}>
          <polyline points={DIPPER.join(' ')} />
          {DIPPER.map(([x, y]) => (
            <circle key={x} cx={x} cy={y} r={2.5} />
          ))}
        </g>
      </g>
    </svg>
  );
});

const labelOfBoard = ({ general, hour }: LiurenBoardState) =>
  `${BRANCHES[general]}将加${BRANCHES[hour]}时`;

/**
 * Returns the cell centers of a square ring, `radius` cells from the center, clockwise and without
 * the corners.
 */
function ringPoints(radius: number): [x: number, y: number][] {
  const side = Array.from({ length: 2 * radius - 1 }, (_, i) => i + 1 - radius);
  const ring = [
    ...side.map((step) => [step, -radius]),
    ...side.map((step) => [radius, step]),
    ...side.map((step) => [-step, radius]),
    ...side.map((step) => [-radius, -step]),
  ];
  return ring.map(([x, y]) => [CENTER + x * CELL, CENTER + y * CELL]);
}
