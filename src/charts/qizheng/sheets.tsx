import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { DialogCard } from '../../app/shell/dialogs';
import { openDialog, openSheet } from '../../app/shell/open';
import { themeStore } from '../../app/stores/theme_store';
import { currentLayout, isWide } from '../../app/ui/use_layout';
import { BRANCHES } from '../../calendar_core/core/cycle';
import type { QizhengChartState } from './chart_state';
import type { ShenshaRingName } from './engine/chart';
import { BODIES, fixed2 } from './engine/tables';
import styles from './sheets.module.css';
import { shenshaNote } from './shensha_notes';
import { motionOf } from './tab_positions';
import { wheelPalette } from './wheel/palette';

/** Opens a full-width sheet on phones, otherwise a centered dialog. */
function openCard(title: string, content: ReactNode) {
  const wide = isWide(currentLayout());
  const card = (
    <DialogCard title={title} closable width={wide ? 480 : 640}>
      {content}
    </DialogCard>
  );
  void (wide ? openDialog : openSheet)(card, { label: title });
}

/** 神煞注解: shows the shensha of a palace, counted from 子, with their meanings. */
export function openPalaceShensha(
  { chart }: QizhengChartState,
  palace: number,
  ring: ShenshaRingName,
) {
  const title = `${BRANCHES[palace]}宫 ${ring}神煞`;
  const names = chart.shensha[ring][palace];
  openCard(
    title,
    names.length > 0 ? (
      <>
        <p className={styles.note}>古籍原语，仅供参考。</p>
        <ul className={styles.shensha}>
          {names.map((name, i) => (
            <li key={i}>
              <b>{name}</b>
              <span>{shenshaNote(name)}</span>
            </li>
          ))}
        </ul>
      </>
    ) : (
      <p className={styles.nothing}>该宫无神煞</p>
    ),
  );
}

/** 星耀参数: position, motion and labels of each body, and the bodies that share its lord. */
export const openBodiesSheet = (state: QizhengChartState) =>
  openCard('星耀参数', <BodyList state={state} />);

const BodyList = observer(function BodyList({ state: { chart } }: { state: QizhengChartState }) {
  const palette = wheelPalette(themeStore.dark);
  return (
    <ul className={styles.bodies}>
      {BODIES.map((body, i) => {
        const { mansion, mansionDegree, palace, palaceDegree } = chart.birth.bodies[i];
        const [motion, motionColor] = motionOf(chart.birth, i, palette);
        return (
          <li key={body} style={{ '--tone': palette.bodies[i] }}>
            <b className={styles.body}>{body}</b>
            <span className={styles.place}>
              {`${palace}宫 ${fixed2(palaceDegree)}°`}
              <small>{`${mansion}宿 ${fixed2(mansionDegree)}°`}</small>
            </span>
            {motion && <span style={{ color: motionColor }}>{motion}</span>}
            <Tags label="化曜" texts={chart.birth.labels[i].slice(1)} />
            <Tags label="同经" texts={chart.dignities.groupFellows[i]} />
          </li>
        );
      })}
    </ul>
  );
});

const Tags = ({ label, texts }: { label: string; texts: readonly string[] }) =>
  texts.length > 0 && (
    <p className={styles.tags}>
      <small>{label}</small>
      {texts.map((text) => (
        <span key={text}>{text}</span>
      ))}
    </p>
  );
