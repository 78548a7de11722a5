import type { ReactNode } from 'react';
import styles from './method_icon.module.css';
import { ShuShuType } from './records/shu_shu_type';

/** Icons are drawn on a 48 by 48 grid: outlines, dots and areas in the method's color. */
const dot = (x: number, y: number, r = 1.6) => (
  <circle key={`${x} ${y}`} cx={x} cy={y} r={r} data-fill />
);

/** Returns evenly spaced points on a circle, starting at the top. */
const pointsOnCircle = (count: number, radius: number, turn = 0) =>
  Array.from({ length: count }, (_, i) => {
    const angle = ((i + turn) / count) * 2 * Math.PI;
    return [rounded(24 + radius * Math.sin(angle)), rounded(24 - radius * Math.cos(angle))];
  });
const rounded = (value: number) => Math.round(value * 100) / 100;
const polygon = (points: number[][]) => `M${points.map((point) => point.join(' ')).join('L')}z`;

const petals = pointsOnCircle(5, 8.6).map(([x, y]) => (
  <circle key={x} cx={x} cy={y} r={6.2} data-tint />
));
const lines = [1, 0, 1, 1, 0, 1].map((whole, i) => (
  <path
    key={i}
    d={whole ? `M11 ${9 + i * 6}h26` : `M11 ${9 + i * 6}h10.500M26.500 ${9 + i * 6}h10.500`}
    strokeWidth={2.6}
  />
));
const palaces = [12, 24, 36].flatMap((y) => [12, 24, 36].map((x) => [x, y]));

const ICONS = new Map<ShuShuType, [hue: number, drawing: ReactNode]>([
  [
    ShuShuType.qiMenDunJia,
    [
      262,
      <>
        <path d={polygon(pointsOnCircle(8, 19, 0.5))} data-tint />
        <path d="M17.500 7v34M30.500 7v34M7 17.500h34M7 30.500h34" opacity={0.45} />
        <path d={polygon(pointsOnCircle(4, 7))} data-fill />
      </>,
    ],
  ],
  [
    ShuShuType.daLiuRen,
    [
      210,
      <>
        <rect x={5.5} y={5.5} width={37} height={37} rx={5} />
        <circle cx={24} cy={24} r={15} data-tint />
        <path d="M15 27l5-4.500 4.500 1 3.500 3.500 6.500-1.500-1-6.500-6.500.5" />
        {[
          [15, 27],
          [20, 22.5],
          [24.5, 23.5],
          [28, 27],
          [34.5, 25.5],
          [33.5, 19],
          [27, 19.5],
        ].map(([x, y]) => dot(x, y))}
      </>,
    ],
  ],
  [ShuShuType.liuYao, [350, lines]],
  [
    ShuShuType.meiHuaYiShu,
    [
      330,
      <>
        {petals}
        {pointsOnCircle(5, 4.5).map(([x, y]) => dot(x, y, 1.1))}
        {dot(24, 24, 1.8)}
      </>,
    ],
  ],
  [
    ShuShuType.siZhuBaZi,
    [
      16,
      [8, 17, 26, 35].map((x, i) => (
        <g key={x}>
          <rect
            x={x - 1.5}
            y={8}
            width={7.5}
            height={14}
            rx={2.5}
            data-tint={i !== 2 || undefined}
            data-fill={i === 2 || undefined}
          />
          <rect x={x - 1.5} y={26} width={7.5} height={14} rx={2.5} />
        </g>
      )),
    ],
  ],
  [
    ShuShuType.ziWeiDouShu,
    [
      284,
      <>
        <circle cx={24} cy={24} r={18} opacity={0.5} />
        {pointsOnCircle(12, 18).map(([x, y]) => dot(x, y, 1.2))}
        <path
          d="M24 10.500l3 10.500 10.500 3-10.500 3-3 10.500-3-10.500-10.500-3 10.500-3z"
          data-tint
        />
      </>,
    ],
  ],
  [
    ShuShuType.qiZhengSiYu,
    [
      228,
      <>
        <circle cx={24} cy={24} r={5} data-fill />
        <ellipse cx={24} cy={24} rx={19} ry={8} transform="rotate(-28 24 24)" />
        <ellipse cx={24} cy={24} rx={19} ry={8} transform="rotate(28 24 24)" opacity={0.55} />
        {dot(39.5, 14, 2.6)}
        {dot(9.5, 16.5, 2)}
        {dot(33.5, 36.5, 1.6)}
      </>,
    ],
  ],
  [
    ShuShuType.daoJiaXiaoLiuRen,
    [
      172,
      <>
        <path d={polygon(pointsOnCircle(6, 15))} opacity={0.5} />
        {pointsOnCircle(6, 15).map(([x, y], i) => (
          <circle
            key={i}
            cx={x}
            cy={y}
            r={5}
            data-fill={i === 0 || undefined}
            data-tint={i > 0 || undefined}
          />
        ))}
      </>,
    ],
  ],
  [
    ShuShuType.xuanKongFeiXing,
    [
      42,
      <>
        <path d="M24 24L36 36V24L12 36 24 12" opacity={0.6} />
        {palaces.map(([x, y]) => dot(x, y, x === 24 && y === 24 ? 3.6 : 2.6))}
      </>,
    ],
  ],
  [
    ShuShuType.baZhai,
    [
      140,
      <>
        <path d="M6 22L24 7l18 15" />
        <path d="M10.500 19v21h27V19L24 8z" data-tint />
        <path d="M19.500 40V29h9v11" />
        <path d={polygon(pointsOnCircle(8, 3.6).map(([x, y]) => [x, y - 3]))} data-fill />
      </>,
    ],
  ],
]);
ICONS.set(ShuShuType.jiangShiXiaoLiuRen, ICONS.get(ShuShuType.daoJiaXiaoLiuRen)!);

interface MethodIconProps {
  kind: ShuShuType;
  size?: number;
  /** Fills the frame with a background in the method's color. */
  filled?: boolean;
}

/** Shared by catalog, cards and lists. */
export function MethodIcon({ kind, size, filled }: MethodIconProps) {
  const [hue, drawing] = ICONS.get(kind)!;
  return (
    <span
      className={styles.emblem}
      data-filled={filled || undefined}
      style={{ '--hue': hue, width: size, height: size }}
    >
      <svg viewBox="0 0 48 48" aria-hidden>
        {drawing}
      </svg>
    </span>
  );
}
