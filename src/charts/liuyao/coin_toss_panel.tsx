import { observer } from 'mobx-react-lite';
import { haptic } from '../../app/platform/haptic';
import { confirmDialog } from '../../app/shell/dialogs';
import { useScreen } from '../../app/ui/use_screen';
import { HexagramEditor } from '../forms/hexagram_editor';
import { CoinToss } from './coin_toss';
import styles from './coin_toss_panel.module.css';
import { type CoinThrow, linesOfThrows } from './engine/cast';

/** What a tap does before the first throw and after the last. */
const HINTS: Record<number, string> = { 0: '点击铜钱', 6: '点击重新开始' };

interface CoinTossPanelProps {
  throws: readonly CoinThrow[];
  onThrow: (value: CoinThrow) => void;
  onRestart: () => void;
}

/** Three coins for six throws, which form the hexagram from the bottom up. */
export const CoinTossPanel = observer(function CoinTossPanel({
  throws,
  onThrow,
  onRestart,
}: CoinTossPanelProps) {
  const coins = useScreen(() => new CoinToss(onThrow));
  const { lines, dongYao } = linesOfThrows(throws);
  const tap = async () => {
    if (throws.length < 6) return coins.toss();
    haptic('medium');
    if (
      await confirmDialog({ title: '已摇卦完成', text: '是否重新摇卦？', confirmLabel: '重新摇卦' })
    ) {
      onRestart();
    }
  };
  return (
    <div ref={scrollIntoView} className={styles.toss}>
      <button
        type="button"
        className={styles.panel}
        data-tossing={coins.tossing || undefined}
        onClick={tap}
      >
        <span aria-live="polite">
          在线摇卦（{throws.length}/6）{HINTS[throws.length]}
        </span>
        <span className={styles.coins}>
          {coins.halfTurns.map((turns, coin) => (
            <span key={coin} className={styles.arc}>
              <span className={styles.coin} style={{ transform: `rotateX(${turns * 180}deg)` }}>
                <Obverse />
                <Reverse />
              </span>
            </span>
          ))}
        </span>
      </button>
      <HexagramEditor lines={lines} moving={dongYao} />
    </div>
  );
});

/** Scrolls the coins into view when they appear, so that the user sees each throw added below. */
const scrollIntoView = (element: HTMLElement | null) =>
  element?.scrollIntoView({ block: 'nearest' });

/** The side with the inscription, read from top to bottom, then from right to left. */
const Obverse = () => (
  <svg viewBox="0 0 64 64" className={styles.obverse} aria-hidden>
    <CoinShape />
    <text x="32" y="15.5">
      开
    </text>
    <text x="32" y="49.5">
      元
    </text>
    <text x="49" y="32.5">
      通
    </text>
    <text x="15" y="32.5">
      宝
    </text>
  </svg>
);

const Reverse = () => (
  <svg viewBox="0 0 64 64" className={styles.reverse} aria-hidden>
    <CoinShape />
    <path d="M25 13a8 8 0 0 0 14 0" />
  </svg>
);

/** A disc with a rim and a square hole. */
const CoinShape = () => (
  <>
    <path
      className={styles.metal}
      fillRule="evenodd"
      d="M32 2a30 30 0 1 0 0 60a30 30 0 0 0 0-60zM24.500 24.500h15v15h-15z"
    />
    <circle cx="32" cy="32" r="27" />
    <path d="M22.500 22.500h19v19h-19z" />
  </>
);
