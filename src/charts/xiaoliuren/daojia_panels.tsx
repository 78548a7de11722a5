import { Fragment, type ReactNode } from 'react';
import type { IconName } from '../../app/ui/icon';
import styles from './daojia_panels.module.css';
import type { XiaoliurenDaojiaResult } from './engine/daojia';
import { eightDirections } from './engine/eight_directions';
import type { PalaceName } from './engine/palaces';
import { daojiaPalaceColors, trigramColor } from './palace_colors';

interface PanelProps {
  chart: XiaoliurenDaojiaResult;
}

const TurnedTaiji = ({ chart: { zhuanTaiJi } }: PanelProps) =>
  Object.entries(zhuanTaiJi).map(([relative, palaces]) => <Chips key={relative} title={relative} palaces={palaces} />);

const PLATES = [
  ['天盘', 'tianPan'],
  ['地盘', 'diPan'],
  ['人盘', 'renPan'],
] as const;

const ThreePlates = ({ chart: { sanGongJuXiang } }: PanelProps) =>
  PLATES.map(([title, plate]) => {
    const { liuShen, baGua } = sanGongJuXiang[plate];
    return <Chips key={title} title={title} palaces={liuShen} trigram={baGua} />;
  });

/** A row of palaces, each in its color, followed by a trigram. */
function Chips({ title, palaces, trigram }: { title: string; palaces: readonly string[]; trigram?: string }) {
  const chip = (text: string, color?: string) => (
    <span style={{ '--chip': color }} className={styles.chip}>
      {text}
    </span>
  );
  return (
    <div className={styles.row}>
      <b>{title}</b>
      {palaces.map((palace, i) => (
        <Fragment key={i}>{chip(palace, daojiaPalaceColors[palace as PalaceName] ?? daojiaPalaceColors.留连)}</Fragment>
      ))}
      {trigram && chip(trigram, trigramColor(trigram))}
    </div>
  );
}

/** 天宫 forms the outer ring and 人宫 the inner one, both from the direction of the hour. */
const EightDirections = ({ chart: { tianGong, renGong, shiChen } }: PanelProps) => (
  <figure className={styles.directions}>
    <Ring cells={eightDirections(tianGong, shiChen)}>
      <Ring cells={eightDirections(renGong, shiChen)} />
    </Ring>
    <figcaption>天盘在外 人盘在内</figcaption>
  </figure>
);

/** Grid areas of a ring's cells in a square of three by three, clockwise from the top left. */
const RING_AREAS = ['1 / 1', '1 / 2', '1 / 3', '2 / 3', '3 / 3', '3 / 2', '3 / 1', '2 / 1'];

function Ring({ cells, children }: { cells: ReturnType<typeof eightDirections>; children?: ReactNode }) {
  return (
    <div className={styles.ring}>
      {cells.map(({ palace, trigram }, i) => (
        <p key={RING_AREAS[i]} style={{ gridArea: RING_AREAS[i] }}>
          <b style={{ color: daojiaPalaceColors[palace as PalaceName] }}>{palace}</b>
          <b style={{ color: trigramColor(trigram) }}>{trigram}</b>
        </p>
      ))}
      <div className={styles.center}>{children}</div>
    </div>
  );
}

export const DAOJIA_PANELS: { title: string; icon: IconName; Panel: (props: PanelProps) => ReactNode }[] = [
  { title: '转换太极', icon: 'turned-taiji', Panel: TurnedTaiji },
  { title: '三宫具象', icon: 'three-palaces', Panel: ThreePlates },
  { title: '八卦八方', icon: 'eight-directions', Panel: EightDirections },
];
