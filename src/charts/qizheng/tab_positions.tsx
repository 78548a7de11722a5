import { observer } from 'mobx-react-lite';
import { themeStore } from '../../app/stores/theme_store';
import type { QizhengChartState } from './chart_state';
import { BODIES } from './engine/tables';
import styles from './tabs.module.css';
import { type WheelPalette, wheelPalette } from './wheel/palette';

const MOTIONS = ['', '伏', '留', '速', '迟', '逆'];

/** How a body moves, with its colour. Sun, moon and the four remainders have no motion of this kind. */
export function motionOf(codes: readonly number[], body: number, { motion }: WheelPalette) {
  return [motionName(codes, body), motion[codes[body - 2] ?? 0]] as const;
}

export const motionName = (codes: readonly number[], body: number) => MOTIONS[codes[body - 2] ?? 0] ?? '';

const MARK_TONES: Record<string, string> = { 殿: 'var(--orange)', 垣: 'var(--good)', 旺: 'var(--bad)' };

/** The palace and the mansion of 命 and 身, with the degrees in them. */
export const lifeAndBody = ({ mingdu, shendu }: QizhengChartState['chart']) =>
  [
    ['立命', `${mingdu.mgm}${mingdu.mgds}° ${mingdu.mdx}${mingdu.mdxs}°`],
    ['安身', `${shendu.sgm}${shendu.sgd}° ${shendu.sdx}${shendu.sds}°`],
  ] as const;

/** Where the bodies stand among mansions and palaces, and how. */
export const PositionsTab = observer(function PositionsTab({ state }: { state: QizhengChartState }) {
  const { chart, flow } = state;
  return (
    <>
      <dl className={styles.points}>
        {lifeAndBody(chart).map(([name, place]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{place}</dd>
          </div>
        ))}
      </dl>
      <Places title="星相位置" places={chart.gong} motions={chart.Xsnfl.xingL} marks={chart.zhu.dianyuan} />
      {flow && <Places title="流年星相" places={chart.lngong} motions={chart.Xsnfln.xingL} flow />}
    </>
  );
});

interface PlacesProps {
  title: string;
  places: readonly (readonly string[])[];
  motions: readonly number[];
  marks?: readonly (readonly string[])[];
  flow?: boolean;
}

const Places = observer(function Places({ title, places, motions, marks, flow }: PlacesProps) {
  const palette = wheelPalette(themeStore.dark);
  return (
    <table className={styles.places} data-flow={flow}>
      <caption>{title}</caption>
      <thead>
        <tr>
          <th scope="col">星</th>
          <th scope="col">宿度</th>
          <th scope="col">宫度</th>
          <th scope="col">{marks ? '行度 庙旺' : '行度'}</th>
        </tr>
      </thead>
      <tbody>
        {BODIES.map((body, i) => {
          const [mansion, mansionDegree, palace, palaceDegree] = places[i];
          const [motion, motionColour] = motionOf(motions, i, palette);
          return (
            <tr key={body}>
              <th scope="row" style={{ color: palette.bodies[i] }}>
                {body}
              </th>
              <td>{`${mansion}${mansionDegree}°`}</td>
              <td>{`${palace}${palaceDegree}°`}</td>
              <td>
                {motion && <span style={{ color: motionColour }}>{motion}</span>}
                {marks?.[i].map((mark) => (
                  <span key={mark} style={{ color: MARK_TONES[mark] }}>
                    {mark}
                  </span>
                ))}
              </td>
            </tr>
          );
        })}
      </tbody>
    </table>
  );
});
