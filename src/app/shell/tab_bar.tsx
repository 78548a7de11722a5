import { observer } from 'mobx-react-lite';
import { type CSSProperties, useEffect, useRef } from 'react';
import { prefersReducedMotion } from '../ui/reduced_motion';
import { pages } from './pages';
import { selectSection } from './select_section';
import styles from './tab_bar.module.css';
import { TABS, TabIcon } from './tab_icons';

/** Shape and position of a block behind a tab, relative to the tab's center and the bar's top. */
interface BlockShape {
  dx: number;
  top: number;
  width: number;
  height: number;
  radius: string;
  turn?: number;
}

/**
 * Three blocks that glide to the selected tab and change their shape. `shapes` follows the order of
 * the tabs.
 */
const BLOCKS: { glideMs: number; hop: number; drift: number; shapes: BlockShape[] }[] = [
  {
    glideMs: 600,
    hop: 50,
    drift: -6,
    shapes: [
      { dx: 7.5, top: 4.5, width: 6, height: 6, radius: '3px' },
      { dx: 0, top: 6.3, width: 5, height: 5, radius: '4px' },
      { dx: 0, top: 10, width: 12, height: 4, radius: '5px' },
      { dx: -3.5, top: 10, width: 3, height: 6, radius: '4px' },
    ],
  },
  {
    glideMs: 400,
    hop: 40,
    drift: 0,
    shapes: [
      { dx: 0, top: 13, width: 9, height: 3, radius: '2px' },
      { dx: -8.5, top: 22, width: 5, height: 5, radius: '4px' },
      { dx: -2, top: 17, width: 8, height: 4, radius: '5px' },
      { dx: 3, top: 10, width: 3, height: 6, radius: '4px' },
    ],
  },
  {
    glideMs: 200,
    hop: 30,
    drift: 6,
    shapes: [
      { dx: 0, top: 18, width: 8, height: 10, radius: '4px 4px 0 0' },
      { dx: 8, top: 22, width: 5, height: 5, radius: '4px' },
      { dx: 5, top: 21, width: 20, height: 3, radius: '5px', turn: 130 },
      { dx: 0, top: 18, width: 11, height: 5, radius: '0 0 5px 5px' },
    ],
  },
];

export const AnimatedTabBar = observer(function AnimatedTabBar() {
  const current = Math.max(
    TABS.findIndex((tab) => tab.section === pages.section),
    0,
  );
  return (
    <nav className={styles.bar} aria-label="主导航" inert={pages.openPages.length > 0}>
      <div className={styles.row}>
        {BLOCKS.map((_, i) => (
          <Block key={i} block={i} tab={current} />
        ))}
        {TABS.map((tab, i) => (
          <button
            key={tab.section}
            type="button"
            className={styles.tab}
            aria-current={i === current ? 'page' : undefined}
            onClick={() => selectSection(tab.section)}
          >
            <TabIcon tab={tab} variant={i === current ? 'open' : 'plain'} />
            {tab.label}
          </button>
        ))}
      </div>
    </nav>
  );
});

function Block({ block, tab }: { block: number; tab: number }) {
  const { glideMs, hop, drift, shapes } = BLOCKS[block];
  const { dx, top, width, height, radius, turn = 0 } = shapes[tab];
  const element = useRef<HTMLSpanElement>(null);
  const shownTab = useRef(tab);

  useEffect(() => {
    if (shownTab.current === tab) return;
    shownTab.current = tab;
    if (prefersReducedMotion()) return;
    const rest = `translate(0, 0) rotate(${turn}deg)`;
    element.current?.animate(
      [
        { transform: rest, easing: 'cubic-bezier(0, 0, 0.58, 1)' },
        {
          transform: `translate(${drift}px, ${-hop}px) scale(1.25) rotate(${turn}deg)`,
          easing: 'cubic-bezier(0.42, 0, 1, 1)',
        },
        { transform: rest },
      ],
      glideMs,
    );
  }, [tab, turn, drift, hop, glideMs]);

  const style = {
    left: `calc(${(100 * (tab + 0.5)) / TABS.length}% + ${dx - width / 2}px)`,
    top,
    width,
    height,
    borderRadius: radius,
    transform: `rotate(${turn}deg)`,
    transitionDuration: `${glideMs}ms`,
  } satisfies CSSProperties;
  return <span ref={element} className={styles.block} data-block={block} style={style} />;
}
