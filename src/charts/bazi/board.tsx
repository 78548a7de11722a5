import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { Icon } from '../../app/ui/icon';
import type { EarthlyBranch, HeavenlyStem } from '../../calendar_core/core/cycle';
import { elementColour, smallElementColour } from '../blocks/element_colour';
import styles from './board.module.css';
import type { BaziChartState, BoardColumn } from './chart_state';
import { TEN_GOD_LETTERS } from './ten_god_letters';

interface BoardProps {
  state: BaziChartState;
  /** Offers to keep the upper part in place while the rest scrolls. */
  pinnable?: boolean;
}

/** The pillars with ten gods, stems, branches and hidden stems. */
export const PillarCard = observer(function PillarCard({ state, pinnable }: BoardProps) {
  const { columns, pinTopSections } = state;
  return (
    <Board columns={columns} label="四柱">
      <BoardRow label="日期" columns={columns} className={styles.title}>
        {({ title }) => title}
      </BoardRow>
      <BoardRow label="主星" columns={columns} className={styles.star}>
        {({ star }) => <span>{star}</span>}
      </BoardRow>
      <BoardRow label="天干" columns={columns} className={styles.character}>
        {({ details }) => <Coloured item={details.pillar.stem} />}
      </BoardRow>
      <BoardRow label="地支" columns={columns} className={styles.character}>
        {({ details }) => <Coloured item={details.pillar.branch} />}
      </BoardRow>
      <BoardRow
        label={
          <>
            藏干
            {pinnable && (
              <button
                type="button"
                className={styles.pin}
                aria-pressed={pinTopSections}
                aria-label="固定上方内容"
                onClick={() => state.toggle('pinTopSections')}
              >
                <Icon name="pin" size={13} />
              </button>
            )}
          </>
        }
        columns={columns}
        className={styles.hidden}
      >
        {({ details }) =>
          details.hiddenStems.map(({ stem, tenGod }) => (
            <span key={stem.name}>
              <b style={{ color: smallElementColour(stem.element) }}>{stem.name}</b>
              <span className={styles.tenGod} data-letter={TEN_GOD_LETTERS[tenGod]}>
                {tenGod}
              </span>
            </span>
          ))
        }
      </BoardRow>
    </Board>
  );
});

/** Where each pillar stands in life and cycle, and its shensha. */
export const StageCard = observer(function StageCard({ state }: BoardProps) {
  const { columns } = state;
  return (
    <Board columns={columns} label="星运与神煞">
      <BoardRow label="星运" columns={columns}>
        {({ details }) => details.lifeStage}
      </BoardRow>
      <BoardRow label="自坐" columns={columns}>
        {({ details }) => details.ownStage}
      </BoardRow>
      <BoardRow label="空亡" columns={columns}>
        {({ details }) => details.voidBranches}
      </BoardRow>
      <BoardRow label="纳音" columns={columns} className={styles.nayin}>
        {({ details }) => <span>{details.nayin}</span>}
      </BoardRow>
      <BoardRow label="神煞" columns={columns} className={styles.shensha}>
        {({ details }) => details.shensha.map((name) => <span key={name}>{name}</span>)}
      </BoardRow>
    </Board>
  );
});

function Coloured({ item }: { item: HeavenlyStem | EarthlyBranch }) {
  return <b style={{ color: elementColour(item.element) }}>{item.name}</b>;
}

function Board({ columns, label, children }: { columns: BoardColumn[]; label: string; children: ReactNode }) {
  return (
    <div className={styles.card}>
      <table className={styles.board} aria-label={label} style={{ '--columns': columns.length }}>
        <tbody>{children}</tbody>
      </table>
    </div>
  );
}

interface BoardRowProps {
  label: ReactNode;
  columns: BoardColumn[];
  className?: string;
  children: (column: BoardColumn) => ReactNode;
}

function BoardRow({ label, columns, className, children }: BoardRowProps) {
  return (
    <tr className={styles.row}>
      <th className={styles.label} scope="row">
        {label}
      </th>
      {columns.map((column, i) => (
        <td
          key={column.title}
          className={[styles.cell, className].join(' ')}
          data-day={column.isDay || undefined}
          data-edge={(i > 0 && column.natal !== columns[i - 1].natal) || undefined}
        >
          {children(column)}
        </td>
      ))}
    </tr>
  );
}
