/*
 * Draws the rows of color buttons for text and for highlight backgrounds. Both palettes hand a
 * table of colors to `Swatches`, which reports the hex key of the clicked one through `onSelect`;
 * nothing is stored here.
 */
import { Icon } from '../../app/ui/icon';
import { parseHexColor, textColour } from '../color';
import styles from './toolbar.module.css';

const TEXT_COLORS = {
  '#000000': '默认',
  '#E53935': '红',
  '#E67E22': '橙',
  '#F1C40F': '黄',
  '#27AE60': '绿',
  '#3498DB': '蓝',
  '#8E44AD': '紫',
  '#E91E63': '粉',
  '#795548': '棕',
  '#607D8B': '灰蓝',
};

/**
 * Keys must be uppercase, because `current` is converted to uppercase and compared exactly:
 * `#e3f2fd` becomes `#E3F2FD` and marks the first swatch.
 */
const HIGHLIGHT_COLORS = {
  '#E3F2FD': '浅蓝',
  '#E8F5E8': '浅绿',
  '#FFF3E0': '浅橙',
  '#F3E5F5': '浅紫',
  '#E0F2F1': '浅青',
  '#FCE4EC': '浅粉',
  '#F1F8E9': '嫩绿',
  '#FFF8E1': '浅黄',
  '#EDE7F6': '淡紫',
  '#E8EAF6': '靛蓝',
  '#E0F7FA': '天青',
  '#F5F5F5': '浅灰',
};

/**
 * Clearing calls `onSelect` without a color, whereas the black swatch passes `#000000`. The arrow
 * function around that call keeps the click event from arriving as the color.
 */
export function TextColourPalette({ onSelect }: { onSelect: (color?: string) => void }) {
  return (
    <div className={styles.palette} role="toolbar" aria-label="文字颜色">
      <button
        type="button"
        className={styles.clear}
        title="清除颜色"
        aria-label="清除颜色"
        onClick={() => onSelect()}
      >
        <Icon name="close" size={16} />
      </button>
      <Swatches colors={TEXT_COLORS} onSelect={onSelect} />
    </div>
  );
}

interface HighlightColourPaletteProps {
  current: string;
  onSelect: (color: string) => void;
}

export function HighlightColourPalette({ current, onSelect }: HighlightColourPaletteProps) {
  return (
    <div className={styles.palette} role="toolbar" aria-label="背景颜色">
      <Swatches
        colors={HIGHLIGHT_COLORS}
        current={parseHexColor(current)?.toUpperCase()}
        onSelect={onSelect}
      />
    </div>
  );
}

interface SwatchesProps {
  colors: Record<string, string>;
  /**
   * If left out, or not among the keys of `colors`, no swatch is marked as pressed.
   */
  current?: string;
  onSelect: (color: string) => void;
}

/**
 * Swatches appear in the order of the table's keys.
 */
const Swatches = ({ colors, current, onSelect }: SwatchesProps) =>
  Object.entries(colors).map(([color, name]) => (
    <button
      key={color}
      type="button"
      className={styles.swatch}
      style={{ '--color': textColour(color) ?? 'var(--text)' }}
      title={name}
      aria-label={name}
      aria-pressed={current && current === color ? true : undefined}
      onClick={() => onSelect(color)}
    />
  ));
