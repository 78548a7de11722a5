import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef } from 'react';
import { useMouseScroll } from '../../app/ui/mouse_scroll';
import { smallElementColour } from '../common/element_colour';
import type { BaziChartState } from './chart_state';
import type { LuckRow } from './engine/model';
import styles from './strips.module.css';
import { TEN_GOD_LETTERS } from './ten_god_letters';

/** 大运, 流年, 流月 and 流日 from top to bottom; a tap on one opens the next below it. */
export const LuckStrips = observer(function LuckStrips({ state }: { state: BaziChartState }) {
  const { decades, childhood, years, months, days, selectedMonth } = state;
  return (
    <>
      <Strip
        name="大运"
        colour="#2196f3"
        rows={childhood.length > 0 ? [childhood.length, ...decades] : decades}
        linesOf={({ startYear, startAge }) => [`${startYear}年`, `${startAge}岁`]}
        selected={state.selectedDecade}
        pick={state.pickDecade}
      />
      <Strip
        name="流年"
        colour="#e91e63"
        rows={years}
        linesOf={({ year, age }) => [`${year}年`, `${age}岁`]}
        selected={state.selectedYear}
        pick={state.pickYear}
      />
      <Strip
        name="流月"
        colour="#4caf50"
        rows={months}
        linesOf={({ term, date }) => [term.name, `${date.month}/${date.day}`]}
        selected={selectedMonth}
        pick={state.pickMonth}
      />
      <Strip
        name="流日"
        colour="#ff9800"
        rows={days}
        linesOf={({ lunarDay, date }) => [lunarDay, `${date.month}/${date.day}`]}
        selected={state.selectedDay}
        pick={state.pickDay}
        idle={selectedMonth < 0}
      />
    </>
  );
});

interface StripProps<Row extends LuckRow> {
  name: string;
  colour: string;
  /** A number stands for so many years of childhood before the first decade. */
  rows: readonly (Row | number)[];
  linesOf: (row: Row) => [string, string];
  selected: number;
  pick: (index: number) => void;
  /** Nothing can be chosen yet. */
  idle?: boolean;
}

function Strip<Row extends LuckRow>({ name, colour, rows, linesOf, selected, pick, idle }: StripProps<Row>) {
  const list = useRef<HTMLDivElement>(null);
  useMouseScroll(list);
  const [first] = rows;
  const start = typeof first === 'object' ? first.pillar.name : first;

  // New periods come with the chosen one in sight; after that the strip stays where the user left it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a choice among the same periods moves nothing
  useLayoutEffect(() => {
    const element = list.current!;
    const cell = element.children[Math.max(selected, 0)] as HTMLElement | undefined;
    if (cell) element.scrollLeft = cell.offsetLeft - (element.clientWidth - cell.offsetWidth) / 2;
  }, [start]);

  return (
    <section
      className={styles.strip}
      aria-label={name}
      style={{ '--strip': idle ? 'var(--grey)' : colour } as React.CSSProperties}
    >
      <h2>{name}</h2>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the buttons inside */}
      <div ref={list} className={styles.list} inert={idle} onKeyDown={walk}>
        {rows.length === 0 && <p className={styles.hint}>请先选择流月</p>}
        {rows.map((row, i) => (
          <button
            key={i}
            type="button"
            className={styles.cell}
            aria-pressed={i === selected}
            tabIndex={i === Math.max(selected, 0) ? 0 : -1}
            onClick={() => pick(i)}
          >
            {typeof row === 'number' ? <Childhood years={row} /> : <Period row={row} lines={linesOf(row)} />}
          </button>
        ))}
      </div>
    </section>
  );
}

/** The arrow keys choose the period before or after. */
function walk(event: React.KeyboardEvent) {
  const cell = event.target as HTMLElement;
  const next = { ArrowLeft: cell.previousElementSibling, ArrowRight: cell.nextElementSibling }[event.key];
  if (!(next instanceof HTMLElement)) return;
  event.preventDefault();
  next.focus();
  next.click();
}

const Childhood = ({ years }: { years: number }) => (
  <span className={styles.childhood}>
    <b>小运</b>
    <small>0-{years}岁</small>
  </span>
);

function Period({ row: { pillar, stemGod, branchGod }, lines }: { row: LuckRow; lines: [string, string] }) {
  const { stem, branch } = pillar;
  return (
    <>
      {lines.map((line) => (
        <small key={line}>{line}</small>
      ))}
      <span className={styles.pillar}>
        <b style={{ '--element': smallElementColour(stem.element) } as React.CSSProperties}>{stem.name}</b>
        <i>{TEN_GOD_LETTERS[stemGod]}</i>
        <b style={{ '--element': smallElementColour(branch.element) } as React.CSSProperties}>{branch.name}</b>
        <i>{TEN_GOD_LETTERS[branchGod]}</i>
      </span>
    </>
  );
}
