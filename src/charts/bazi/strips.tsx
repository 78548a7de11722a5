import { observer } from 'mobx-react-lite';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import type { TenGod } from '../../calendar_core/core/cycle';
import { elementColour } from '../common/element_colour';
import type { BaziChartState } from './chart_state';
import type { LuckRow } from './engine/model';
import styles from './strips.module.css';

const ABBREVIATIONS: Record<TenGod, string> = {
  ...{ 比肩: '比', 劫财: '劫', 食神: '食', 伤官: '伤', 偏财: '才' },
  ...{ 正财: '财', 七杀: '杀', 正官: '官', 偏印: '枭', 正印: '印' },
};

/** 大运, 流年, 流月 and 流日 from top to bottom; a tap on one opens the next below it. */
export const LuckStrips = observer(function LuckStrips({ state }: { state: BaziChartState }) {
  const { decades, childhood, years, months, days, selectedMonth } = state;
  const before = childhood.length > 0 ? 1 : 0;
  return (
    <>
      <Strip name="大运" colour="#2196f3" selected={state.selectedDecade}>
        {before > 0 && (
          <button
            type="button"
            className={styles.childhood}
            aria-pressed={state.childhoodSelected}
            onClick={() => state.pickDecade(0)}
          >
            <b>小运</b>
            <small>0-{childhood.length}岁</small>
          </button>
        )}
        {decades.map((row, i) => (
          <LuckCell
            key={row.startYear}
            row={row}
            lines={[`${row.startYear}年`, `${row.startAge}岁`]}
            selected={state.selectedDecade === i + before}
            onClick={() => state.pickDecade(i + before)}
          />
        ))}
      </Strip>
      <Strip name="流年" colour="#e91e63" selected={state.selectedYear}>
        {years.map((row, i) => (
          <LuckCell
            key={row.year}
            row={row}
            lines={[`${row.year}年`, `${row.age}岁`]}
            selected={state.selectedYear === i}
            onClick={() => state.pickYear(i)}
          />
        ))}
      </Strip>
      <Strip name="流月" colour="#4caf50" selected={selectedMonth}>
        {months.map((row, i) => (
          <LuckCell
            key={row.term}
            row={row}
            lines={[row.term, `${row.date.month}/${row.date.day}`]}
            selected={selectedMonth === i}
            onClick={() => state.pickMonth(i)}
          />
        ))}
      </Strip>
      <Strip name="流日" colour="#ff9800" selected={state.selectedDay} idle={selectedMonth < 0}>
        {days.length === 0 && <p className={styles.hint}>请先选择流月</p>}
        {days.map((row, i) => (
          <LuckCell
            key={row.date.text}
            row={row}
            lines={[row.lunarDay, `${row.date.month}/${row.date.day}`]}
            selected={selectedMonth >= 0 && state.selectedDay === i}
            onClick={() => state.pickDay(i)}
          />
        ))}
      </Strip>
    </>
  );
});

interface StripProps {
  name: string;
  colour: string;
  selected: number;
  /** Nothing can be chosen yet. */
  idle?: boolean;
  children: ReactNode;
}

function Strip({ name, colour, selected, idle, children }: StripProps) {
  const list = useRef<HTMLDivElement>(null);

  // The present period is in sight when the chart opens; later the strip stays where the user left it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only at the beginning
  useLayoutEffect(() => {
    const element = list.current!;
    const cell = element.children[selected] as HTMLElement | undefined;
    if (cell) element.scrollLeft = cell.offsetLeft - (element.clientWidth - cell.offsetWidth) / 2;
  }, []);

  return (
    <section
      className={styles.strip}
      aria-label={name}
      data-idle={idle}
      style={{ '--strip': colour } as React.CSSProperties}
    >
      <h2>{name}</h2>
      <div ref={list} className={styles.list} inert={idle}>
        {children}
      </div>
    </section>
  );
}

interface LuckCellProps {
  row: LuckRow;
  lines: [string, string];
  selected: boolean;
  onClick: () => void;
}

function LuckCell({ row: { pillar, stemGod, branchGod }, lines, selected, onClick }: LuckCellProps) {
  const { stem, branch } = pillar;
  return (
    <button type="button" className={styles.cell} aria-pressed={selected} onClick={onClick}>
      {lines.map((line) => (
        <small key={line}>{line}</small>
      ))}
      <span className={styles.pillar}>
        <b style={{ '--element': elementColour(stem.element) } as React.CSSProperties}>{stem.name}</b>
        <i>{ABBREVIATIONS[stemGod]}</i>
        <b style={{ '--element': elementColour(branch.element) } as React.CSSProperties}>{branch.name}</b>
        <i>{ABBREVIATIONS[branchGod]}</i>
      </span>
    </button>
  );
}
