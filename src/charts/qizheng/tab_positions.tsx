import { observer } from 'mobx-react-lite';
import { themeStore } from '../../app/stores/theme_store';
import type { QizhengChartState } from './chart_state';
import type { ChartMoment, QizhengChart } from './engine/chart';
import type { MansionPalaceDegree } from './engine/chart_system';
import { BODIES, fixed2 } from './engine/tables';
import styles from './tabs.module.css';
import { type WheelPalette, wheelPalette } from './wheel/palette';

const MOTIONS = ['', '伏', '留', '速', '迟', '逆'];

/** Returns the motion of a body with its color. Sun, moon and the four remainders have none. */
export function motionOf(moment: ChartMoment, body: number, { motion }: WheelPalette) {
  return [motionName(moment, body), motion[codeOf(moment, body)]] as const;
}

const codeOf = ({ motion }: ChartMoment, body: number) => motion.codes[body - 2] ?? 0;
export const motionName = (moment: ChartMoment, body: number) =>
  MOTIONS[codeOf(moment, body)] ?? '';

const MARK_TONES: Record<string, string> = {
  殿: 'var(--orange)',
  垣: 'var(--good)',
  旺: 'var(--bad)',
};

/** The palace and the mansion of 命 and 身, with the degrees in them. */
export const lifeAndBodyTexts = ({ life, body }: QizhengChart) =>
  [
    ['立命', `${palaceDegreeText(life)} ${mansionDegreeText(life)}`],
    ['安身', `${palaceDegreeText(body)} ${mansionDegreeText(body)}`],
  ] as const;

export const palaceDegreeText = ({ palace, palaceDegree }: MansionPalaceDegree) =>
  `${palace}${fixed2(palaceDegree)}°`;
export const mansionDegreeText = ({ mansion, mansionDegree }: MansionPalaceDegree) =>
  `${mansion}${fixed2(mansionDegree)}°`;

/** Positions of the bodies, with their motion and dignities. */
export const PositionsTab = observer(function PositionsTab({
  state,
}: {
  state: QizhengChartState;
}) {
  const { chart, isComparing } = state;
  return (
    <>
      <dl className={styles.points}>
        {lifeAndBodyTexts(chart).map(([name, place]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{place}</dd>
          </div>
        ))}
      </dl>
      <Places title="星相位置" moment={chart.birth} marks={chart.dignities.marks} />
      {isComparing && <Places title="流年星相" moment={chart.second} isSecond />}
    </>
  );
});

interface PlacesProps {
  title: string;
  moment: ChartMoment;
  marks?: readonly (readonly string[])[];
  isSecond?: boolean;
}

const Places = observer(function Places({ title, moment, marks, isSecond }: PlacesProps) {
  const palette = wheelPalette(themeStore.dark);
  return (
    <table className={styles.places} data-second={isSecond}>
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
          const [motion, motionColor] = motionOf(moment, i, palette);
          return (
            <tr key={body}>
              <th scope="row" style={{ color: palette.bodies[i] }}>
                {body}
              </th>
              <td>{mansionDegreeText(moment.bodies[i])}</td>
              <td>{palaceDegreeText(moment.bodies[i])}</td>
              <td>
                {motion && <span style={{ color: motionColor }}>{motion}</span>}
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
