import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { ZiweiBoardState } from './chart_state';
import type { Palace, StarType } from './engine/model';
import { type Mutagen, mutagenKeys, translateKey } from './engine/names';
import type { PalaceLayout } from './palace_layout';
import { PERIOD_TEXTS } from './palace_texts';
import styles from './stars.module.css';
import type { VisibleMutagen, VisibleStar } from './visible_stars';

/** Determines the color of a star's name. */
// biome-ignore format: rows of a table
const KINDS: Readonly<Record<StarType, string>> = {
  major: 'major', tough: 'tough', adjective: 'lesser', flower: 'lesser', helper: 'lesser',
  soft: 'soft', luCun: 'soft', tianMa: 'soft',
};

interface StarsProps {
  board: ZiweiBoardState;
  palace: Palace;
  layout: PalaceLayout;
}

/** The stars of a palace side by side, as vertical names with the mutagens below them. */
export const Stars = observer(function Stars({ board, palace, layout }: StarsProps) {
  const flown = board.flownMutagensIn(palace.index);
  const usesLetters = board.drawing === '四化';
  return (
    <span className={styles.stars} style={{ fontSize: layout.starFontSize }}>
      {layout.columns.map((column) => (
        <span key={keyOf(column[0])} className={styles.column} data-moving={column[0].period && ''}>
          {column.map((shown) => (
            <StarView
              key={keyOf(shown)}
              shown={shown}
              flown={flown.get(shown.star.name)}
              below={
                usesLetters ? (
                  <MutagenLetters shown={shown} palace={palace.index} />
                ) : (
                  <BrightnessAndMutagens shown={shown} />
                )
              }
            />
          ))}
        </span>
      ))}
    </span>
  );
});

/** 年解 can be in a palace twice, by birth and by year. */
const keyOf = ({ star, period }: VisibleStar) => star.name + period;

interface StarViewProps {
  shown: VisibleStar;
  /** The mutagen that the stem of the selected palace gives to the star. */
  flown?: Mutagen;
  below: ReactNode;
}

function StarView({ shown: { star, period }, flown, below }: StarViewProps) {
  return (
    <span
      className={styles.star}
      data-kind={period ? undefined : KINDS[star.type]}
      data-period={period}
    >
      <span className={styles.name} data-mutagen={flown}>
        {translateKey(star.name)}
      </span>
      {below}
    </span>
  );
}

const BrightnessAndMutagens = ({
  shown: { star, hasBrightness, own, opposite, mutagens },
}: {
  shown: VisibleStar;
}) => (
  <>
    {hasBrightness && <small>{translateKey(star.brightness!)}</small>}
    {(own || opposite) && (
      <span className={styles.arrows}>
        {own && <MutagenArrow mutagen={own} />}
        {opposite && <MutagenArrow mutagen={opposite} out />}
      </span>
    )}
    {mutagens.map(({ mutagen, period, outlined }, i) => (
      <i
        key={i}
        role="img"
        aria-label={describeMutagen({ mutagen, period, outlined })}
        className={styles.mutagen}
        data-mutagen={period ? undefined : mutagen}
        data-period={period}
        data-outlined={outlined || undefined}
      >
        {translateKey(mutagen)}
      </i>
    ))}
  </>
);

/**
 * Names the source of a mutagen for screen readers: 大限禄. Visually, color and outline show it.
 */
function describeMutagen({ mutagen, period = 'birth', outlined }: VisibleMutagen) {
  let source = period === 'birth' ? '生年' : PERIOD_TEXTS[period];
  if (outlined) source = '命宫';
  return source + translateKey(mutagen);
}

/** 自化 points into the palace, 飞化 comes from the opposite one. */
export function MutagenArrow({ mutagen, out }: { mutagen?: Mutagen; out?: boolean }) {
  const label = mutagen && (out ? '飞化' : '自化') + translateKey(mutagen);
  return (
    <svg
      className={styles.arrow}
      data-mutagen={mutagen}
      viewBox="0 0 6 10"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
    >
      <path d={out ? 'M3 9V1.500M.8 4L3 1.500 5.200 4' : 'M3 1v7.500M.8 6L3 8.500 5.200 6'} />
    </svg>
  );
}

/** Returns A to D for 禄 权 科 忌. */
export const mutagenLetterOf = (mutagen: Mutagen) => 'ABCD'[mutagenKeys.indexOf(mutagen)];

/** The rotation in degrees with which 自化 points out of the board, by palace. */
const ROTATIONS = [180, -90, -90, 0, 0, 0, 0, 90, 90, 180, 180, 180];

const MutagenLetters = ({
  shown: { own, mutagens },
  palace,
}: {
  shown: VisibleStar;
  palace: number;
}) => (
  <>
    {mutagens.map(({ mutagen }) => (
      <b
        key={mutagen}
        className={styles.letter}
        role="img"
        aria-label={describeMutagen({ mutagen })}
      >
        {mutagenLetterOf(mutagen)}
      </b>
    ))}
    {own && (
      <b className={styles.letter} role="img" aria-label={`自化${translateKey(own)}`}>
        <svg className={styles.leaving} viewBox="0 0 10 10" aria-hidden>
          <path d="M5 9V1.500M2 4.500l3-3 3 3" transform={`rotate(${ROTATIONS[palace]} 5 5)`} />
        </svg>
        {mutagenLetterOf(own)}
      </b>
    )}
  </>
);
