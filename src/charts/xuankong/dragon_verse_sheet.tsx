import { useState } from 'react';
import { DialogCard } from '../../app/shell/dialogs';
import { polarToCartesian, ringSegmentPath } from '../../app/ui/polar';
import styles from './dragon_verse_sheet.module.css';
import { computeDragonVerse } from './engine/dragon_verse';

// biome-ignore format: rows of a table
const STAR_COLORS = [
  '#ff5252', '#ff4081', '#e040fb', '#9673ff', '#6f85ff', '#448aff',
  '#40c4ff', '#18ffff', '#7fffd4', '#00fa9a', '#7fff00', '#ffc125',
];
const MOUNTAIN_COLORS = [
  '#ff6f00',
  '#ff8f00',
  '#ffa000',
  '#ffb300',
  '#ffc107',
  '#ffca28',
  '#ffd54f',
  '#ffe082',
];

/** 排龙诀: the 24 mountains, south at the top, surrounded by the stars from the water exit on. */
export function DragonVerseSheet({ waterExit }: { waterExit: string }) {
  const [ring] = useState(() => computeDragonVerse(waterExit));
  const { innerCircle, groupedMountains, outerStars, shuiKouIndex } = ring;
  const [raised, setRaised] = useState(shuiKouIndex);
  const label = groupedMountains.map((pair, i) => `${pair}${outerStars[i]}`).join('，');
  return (
    <DialogCard title="排龙诀" closable width={520}>
      <svg className={styles.ring} viewBox="-200 -200 400 400" role="img" aria-label={label}>
        {outerStars.map((star, i) => (
          <g
            key={groupedMountains[i]}
            onPointerEnter={() => setRaised(i)}
            onPointerLeave={() => setRaised(shuiKouIndex)}
          >
            <path
              d={ringSegmentPath(115, i === raised ? 197 : 185, 30 * i - 7.5, 30)}
              fill={STAR_COLORS[i]}
            />
            <text {...polarToCartesian(30 * i + 7.5, 150)} className={styles.star}>
              {star}
            </text>
          </g>
        ))}
        {innerCircle.map((mountain, i) => (
          <g key={mountain}>
            <path d={ringSegmentPath(55, 107, 15 * i - 7.5, 15)} fill={MOUNTAIN_COLORS[i % 8]} />
            <text {...polarToCartesian(15 * i, 83)}>{mountain}</text>
          </g>
        ))}
        <circle r={53} className={styles.center} />
        <text className={styles.exit}>{waterExit}</text>
      </svg>
    </DialogCard>
  );
}
