import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { Icon } from '../../app/ui/icon';
import type { EarthlyBranch, HeavenlyStem } from '../../calendar_core/core/cycle';
import { elementColor, smallElementColor } from '../components/element_color';
import hiddenStyles from '../components/visually_hidden.module.css';
import styles from './board.module.css';
import type { BaziChartState, BoardColumn } from './chart_state';
import { TEN_GOD_ABBREVIATIONS } from './ten_god_abbreviations';

interface CardProps {
  state: BaziChartState;
  /** Shows a button that keeps the upper part in place while the rest scrolls. */
  pinnable?: boolean;
}

/** The pillars with ten gods, stems, branches and hidden stems. */
export const PillarsCard = observer(function PillarsCard({ state, pinnable }: CardProps) {
  const { columns, pinTopSections } = state;
  return (
    <Board columns={columns} label="四柱">
      <BoardRow label="日期" columns={columns} className={styles.title} isHead>
        {({ title }) => title}
      </BoardRow>
      <BoardRow label="主星" columns={columns} className={styles.star}>
        {({ star }) => <span>{star}</span>}
      </BoardRow>
      <BoardRow label="天干" columns={columns} className={styles.character}>
        {({ details }) => <ColoredCharacter item={details.pillar.stem} />}
      </BoardRow>
      <BoardRow label="地支" columns={columns} className={styles.character}>
        {({ details }) => <ColoredCharacter item={details.pillar.branch} />}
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
              <b style={{ color: smallElementColor(stem.element) }}>{stem.name}</b>
              <span className={styles.tenGod} data-abbreviation={TEN_GOD_ABBREVIATIONS[tenGod]}>
                {tenGod}
              </span>
            </span>
          ))
        }
      </BoardRow>
    </Board>
  );
});

/** The life stages, void branches, nayin and shensha of each pillar. */
export const StagesAndShenshaCard = observer(function StagesAndShenshaCard({ state }: CardProps) {
  const { columns } = state;
  return (
    <Board columns={columns} label="星运与神煞" head={<HiddenTableHead columns={columns} />}>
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

function ColoredCharacter({ item }: { item: HeavenlyStem | EarthlyBranch }) {
  return <b style={{ color: elementColor(item.element) }}>{item.name}</b>;
}

interface BoardProps {
  columns: BoardColumn[];
  label: string;
  head?: ReactNode;
  children: ReactNode;
}

function Board({ columns, label, head, children }: BoardProps) {
  return (
    <div className={styles.card}>
      <table className={styles.board} aria-label={label} style={{ '--columns': columns.length }}>
        {head}
        <tbody>{children}</tbody>
      </table>
    </div>
  );
}

/** Repeats the column titles of the card above for screen readers. */
const HiddenTableHead = ({ columns }: { columns: BoardColumn[] }) => (
  <thead className={hiddenStyles.spoken}>
    <tr>
      <td />
      {columns.map(({ title }) => (
        <th key={title} scope="col">
          {title}
        </th>
      ))}
    </tr>
  </thead>
);

interface BoardRowProps {
  label: ReactNode;
  columns: BoardColumn[];
  className?: string;
  /** Contains the titles of the columns. */
  isHead?: boolean;
  children: (column: BoardColumn) => ReactNode;
}

function BoardRow({ label, columns, className, isHead, children }: BoardRowProps) {
  const Cell = isHead ? 'th' : 'td';
  return (
    <tr className={styles.row}>
      <th className={styles.label} scope="row">
        {label}
      </th>
      {columns.map((column, i) => (
        <Cell
          key={column.title}
          scope={isHead ? 'col' : undefined}
          className={[styles.cell, className].join(' ')}
          data-day={column.isDay || undefined}
          data-edge={(i > 0 && column.natal !== columns[i - 1].natal) || undefined}
        >
          {children(column)}
        </Cell>
      ))}
    </tr>
  );
}
