import { observer } from 'mobx-react-lite';
import { Fragment, type ReactNode } from 'react';
import type { IconName } from '../../app/ui/icon';
import type { DisplaySettings } from '../chart_page/display_settings';
import styles from './daojia_panels.module.css';
import type { XiaoliurenDaojiaResult } from './engine/daojia';
import { eightDirections } from './engine/eight_directions';
import type { PalaceName } from './engine/palaces';
import { daojiaPalaceColors, trigramColor } from './palace_colors';

interface PanelProps {
  chart: XiaoliurenDaojiaResult;
  settings: DisplaySettings;
}

const TurnedTaiji = ({ chart: { zhuanTaiJi } }: PanelProps) =>
  Object.entries(zhuanTaiJi).map(([relative, palaces]) => (
    <Chips key={relative} title={relative} palaces={palaces} />
  ));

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
function Chips({
  title,
  palaces,
  trigram,
}: {
  title: string;
  palaces: readonly string[];
  trigram?: string;
}) {
  const chip = (text: string, color?: string) => (
    <span style={{ '--chip': color }} className={styles.chip}>
      {text}
    </span>
  );
  return (
    <div className={styles.row}>
      <b>{title}</b>
      {palaces.map((palace, i) => (
        <Fragment key={i}>
          {chip(palace, daojiaPalaceColors[palace as PalaceName] ?? daojiaPalaceColors.留连)}
        </Fragment>
      ))}
      {trigram && chip(trigram, trigramColor(trigram))}
    </div>
  );
}

/** 天宫 forms the outer ring and 人宫 the inner one, both from the direction of the hour. */
const EightDirections = ({ chart: { tianGong, renGong, shiChen }, settings }: PanelProps) => (
  <figure className={styles.directions}>
    <Ring cells={eightDirections(tianGong, shiChen)} settings={settings}>
      <Ring cells={eightDirections(renGong, shiChen)} settings={settings} />
    </Ring>
    <figcaption>天盘在外 人盘在内</figcaption>
  </figure>
);

/** Grid areas of a ring's cells in a square of three by three, clockwise from the top left. */
const RING_AREAS = ['1 / 1', '1 / 2', '1 / 3', '2 / 3', '3 / 3', '3 / 2', '3 / 1', '2 / 1'];

interface RingProps extends Pick<PanelProps, 'settings'> {
  cells: ReturnType<typeof eightDirections>;
  children?: ReactNode;
}

const Ring = observer(function Ring({ cells, settings, children }: RingProps) {
  const colorsPalaces = settings.isOn('xiaoliuren_daojia_colorful_liushen');
  const colorsTrigrams = settings.isOn('xiaoliuren_daojia_colorful_bagua');
  return (
    <div className={styles.ring}>
      {cells.map(({ palace, trigram }, i) => (
        <p key={RING_AREAS[i]} style={{ gridArea: RING_AREAS[i] }}>
          <b
            style={{ color: colorsPalaces ? daojiaPalaceColors[palace as PalaceName] : undefined }}
          >
            {palace}
          </b>
          <b style={{ color: colorsTrigrams ? trigramColor(trigram) : undefined }}>{trigram}</b>
        </p>
      ))}
      <div className={styles.center}>{children}</div>
    </div>
  );
});

export const DAOJIA_PANELS: {
  title: string;
  icon: IconName;
  Panel: (props: PanelProps) => ReactNode;
}[] = [
  { title: '转换太极', icon: 'turned-taiji', Panel: TurnedTaiji },
  { title: '三宫具象', icon: 'three-palaces', Panel: ThreePlates },
  { title: '八卦八方', icon: 'eight-directions', Panel: EightDirections },
];
