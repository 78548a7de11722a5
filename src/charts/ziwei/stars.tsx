import { observer } from 'mobx-react-lite';
import type { CSSProperties } from 'react';
import { stemMarksOf } from './cells';
import type { ZiweiBoardState } from './chart_state';
import type { Palace, Star, StarType } from './engine/model';
import { type Mutagen, mutagenNames, translateKey } from './engine/names';
import { starsOf } from './engine/palaces';
import styles from './stars.module.css';

/** The colour of a star's name. */
const KINDS: Readonly<Record<StarType, string>> = {
  ...{ major: 'major', tough: 'tough', adjective: 'lesser', flower: 'lesser', helper: 'lesser' },
  ...{ soft: 'soft', luCun: 'soft', tianMa: 'soft' },
};

/** Where the ages below leave no room for a second row. */
const MOST_IN_A_ROW = 14;

interface StarsProps {
  board: ZiweiBoardState;
  palace: Palace;
}

/** The stars of a palace side by side, each name from top to bottom with its marks below it. */
export const Stars = observer(function Stars({ board, palace }: StarsProps) {
  const isTriad = board.style === '三合';
  const stars = isTriad ? starsOf(palace) : [...palace.majorStars, ...palace.minorStars];
  const moving = isTriad ? board.shownLayers : [];
  const flown = board.flownMarksIn(palace.index);
  // They float to the right, the last one first.
  const movingStars = moving
    .flatMap(([period, { stars }]) => (stars?.[palace.index] ?? []).map((star) => ({ period, star })))
    .reverse();
  const count = stars.length + movingStars.length;
  const inTwoRows = count > (board.path.length > 0 ? 9 : MOST_IN_A_ROW);
  const perRow = { '--per-row': inTwoRows ? Math.ceil(count / 2) : count } as CSSProperties;
  return (
    <span
      className={styles.stars}
      data-rows={inTwoRows ? 2 : 1}
      data-dense={count > MOST_IN_A_ROW || undefined}
      style={perRow}
    >
      {stars.map((star) => (
        <span key={star.name} className={styles.star} data-kind={KINDS[star.type]}>
          <span className={styles.name} data-mark={flown.get(star.name)}>
            {translateKey(star.name)}
          </span>
          <Marks board={board} palace={palace} star={star} />
        </span>
      ))}
      {movingStars.map(({ period, star }) => (
        <span key={star.name} className={styles.star} data-period={period}>
          <span className={styles.name}>{translateKey(star.name)}</span>
        </span>
      ))}
    </span>
  );
});

interface MarksProps {
  board: ZiweiBoardState;
  palace: Palace;
  star: Star;
}

const Marks = observer(function Marks({ board, palace, star }: MarksProps) {
  const { own, opposite } = stemMarksOf(board, palace.index, star);
  if (board.style === '四化') {
    return (
      <>
        {star.mutagen && <b className={styles.letter}>{letterOf(star.mutagen)}</b>}
        {own && <SelfArrow mark={own} palace={palace.index} />}
      </>
    );
  }
  const arrows = (own || opposite) && (
    <span className={styles.arrows}>
      {own && <Arrow mark={own} />}
      {opposite && <Arrow mark={opposite} out />}
    </span>
  );
  if (board.style === '飞星') {
    const soul = board.stemMarks[board.soulPalace].get(star.name);
    return (
      <>
        {arrows}
        {star.mutagen && <Mark mark={star.mutagen} />}
        {soul && <Mark mark={soul} outlined />}
      </>
    );
  }
  const natal = board.isShown(0) && star.mutagen;
  return (
    <>
      {star.brightness && <small>{translateKey(star.brightness)}</small>}
      {arrows}
      {natal && <Mark mark={natal} period={board.path.length > 0 ? 'birth' : undefined} />}
      {board.shownLayers.map(([period, { marks }]) => {
        const mark = marks.get(star.name);
        return mark && <Mark key={period} mark={mark} period={period} />;
      })}
    </>
  );
});

/** 禄 权 科 忌 in their own colours, or in that of the period that gives them. */
function Mark({ mark, period, outlined }: { mark: Mutagen; period?: string; outlined?: boolean }) {
  return (
    <i
      className={styles.mark}
      data-mark={period ? undefined : mark}
      data-period={period}
      data-outlined={outlined || undefined}
    >
      {translateKey(mark)}
    </i>
  );
}

/** 自化 points into the palace, 飞化 comes out of the opposite one. */
export function Arrow({ mark, out }: { mark?: Mutagen; out?: boolean }) {
  const label = mark && (out ? '飞化' : '自化') + translateKey(mark);
  return (
    <svg
      className={styles.arrow}
      data-mark={mark}
      viewBox="0 0 6 10"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
    >
      <path d={out ? 'M3 9V1.500M.8 4L3 1.500 5.200 4' : 'M3 1v7.500M.8 6L3 8.500 5.200 6'} />
    </svg>
  );
}

/** A to D for 禄 权 科 忌. */
export const letterOf = (mark: Mutagen) => 'ABCD'[mutagenNames.indexOf(mark)];

/** 自化 leaves the board at the side on which the palace stands: up, left, right or down. */
function SelfArrow({ mark, palace }: { mark: Mutagen; palace: number }) {
  const turn = [180, -90, -90, 0, 0, 0, 0, 90, 90, 180, 180, 180][palace];
  return (
    <b className={styles.letter}>
      <svg className={styles.leaving} viewBox="0 0 10 10" role="img" aria-label="自化">
        <path d="M5 9V1.500M2 4.500l3-3 3 3" transform={`rotate(${turn} 5 5)`} />
      </svg>
      {letterOf(mark)}
    </b>
  );
}
