import { useLayoutEffect, useRef } from 'react';
import { prefersReducedMotion } from '../app/ui/reduced_motion';
import { toDegrees, toRadians } from '../calendar_core/core/numbers';
import styles from './moon_image.module.css';

/** Dark seas of the near side: latitude, longitude and radius in degrees. */
const SEAS = [
  [33, -16, 18],
  [28, 18, 11],
  [9, 31, 14],
  [17, 59, 8],
  [-8, 51, 12],
  [-15, 35, 6],
  [-21, -17, 12],
  [-24, -39, 7],
  [18, -57, 15],
  [5, -45, 14],
  [40, -55, 10],
  [-5, -25, 9],
  [12, 4, 6],
  [56, 0, 6],
];
/** Craters with bright rays. */
const CRATERS = [
  [-43, -11, 4],
  [10, -20, 2.5],
];

interface MoonImageProps {
  /** 0 is new, 1 full, 2 new again. */
  phase: number;
  /** Rotation of the face in radians. */
  angle: number;
}

/** The moon as seen from the northern hemisphere. */
export const MoonImage = ({ phase, angle }: MoonImageProps) => (
  <div className={styles.moon}>
    <div className={styles.face} style={{ transform: `rotate(${angle}rad)` }}>
      <MoonFace />
    </div>
    <Shadow phase={phase} />
  </div>
);

function MoonFace() {
  return (
    <svg viewBox="-100 -100 200 200" aria-hidden="true">
      <defs>
        <radialGradient id="moon-disc">
          <stop offset="0.4" stopColor="#f3f0e6" />
          <stop offset="0.85" stopColor="#dfdacb" />
          <stop offset="1" stopColor="#aaa598" />
        </radialGradient>
        <filter id="moon-seas" x="-20%" y="-20%" width="140%" height="140%">
          <feTurbulence type="fractalNoise" baseFrequency="0.045" numOctaves="5" seed="5" />
          <feDisplacementMap
            in="SourceGraphic"
            scale="30"
            xChannelSelector="R"
            yChannelSelector="G"
          />
          <feGaussianBlur stdDeviation="1.8" />
        </filter>
        <filter id="moon-ground" x="0" y="0" width="100%" height="100%">
          <feTurbulence type="fractalNoise" baseFrequency="0.04" numOctaves="5" seed="11" />
          <feColorMatrix values="0 0 0 0 0.25  0 0 0 0 0.23  0 0 0 0 0.2  1.6 0 0 0 -0.6" />
          <feComposite in2="SourceGraphic" operator="in" />
        </filter>
        <clipPath id="moon-rim">
          <circle r={100} />
        </clipPath>
      </defs>
      <g clipPath="url(#moon-rim)">
        <circle r={100} fill="url(#moon-disc)" />
        <g fill="#5b5d66" fillOpacity={0.5} filter="url(#moon-seas)">
          {SEAS.map((sea) => (
            <Spot key={sea.join()} place={sea} />
          ))}
        </g>
        <circle r={100} filter="url(#moon-ground)" opacity={0.4} />
        <g fill="#fffdf4" opacity={0.9} filter="url(#moon-seas)">
          {CRATERS.map((crater) => (
            <Spot key={crater.join()} place={crater} />
          ))}
        </g>
      </g>
    </svg>
  );
}

/** A round spot on the globe, narrower towards the rim. */
function Spot({ place }: { place: readonly number[] }) {
  const [latitude, longitude, radius] = place.map(toRadians);
  const x = Math.cos(latitude) * Math.sin(longitude);
  const y = -Math.sin(latitude);
  const facing = Math.cos(latitude) * Math.cos(longitude);
  const size = 100 * Math.sin(radius);
  const rotation = toDegrees(Math.atan2(y, x));
  return (
    <ellipse
      rx={size * facing}
      ry={size}
      transform={`translate(${100 * x} ${100 * y}) rotate(${rotation})`}
    />
  );
}

const ANIMATION_MS = 500;

function Shadow({ phase }: { phase: number }) {
  const path = useRef<SVGPathElement>(null);
  const shownPhase = useRef(phase);
  useLayoutEffect(() => {
    const draw = (value: number) => {
      shownPhase.current = value;
      path.current!.setAttribute('d', shadowPath(value));
    };
    return animateValue(shownPhase.current, phase, draw);
  }, [phase]);
  return (
    <svg className={styles.shadow} viewBox="-100 -100 200 200" aria-hidden="true">
      <path ref={path} />
    </svg>
  );
}

/** Half of the disc, plus or minus half of the ellipse that forms the terminator. */
export function shadowPath(phase: number) {
  const edge = 2 * Math.abs(phase - 1) - 1; // 1 at the new moon, -1 at the full moon
  const side = phase < 1 ? 0 : 1; // dark on the left while the moon is waxing
  const bulge = edge > 0 ? side : 1 - side;
  return `M0-100A100 100 0 0 ${side} 0 100A${Math.abs(100 * edge).toFixed(2)} 100 0 0 ${bulge} 0-100Z`;
}

/**
 * Animates a value. Changes it immediately if a new moon is in between, or if the user prefers
 * reduced motion.
 */
function animateValue(from: number, to: number, draw: (value: number) => void) {
  const reducedMotion = prefersReducedMotion();
  if (reducedMotion || from === to || Math.abs(to - from) > 1) return draw(to);
  const start = performance.now();
  let frame = requestAnimationFrame(function next(now) {
    const progress = Math.min(Math.max((now - start) / ANIMATION_MS, 0), 1);
    draw(from + (to - from) * (1 - (1 - progress) ** 3));
    if (progress < 1) frame = requestAnimationFrame(next);
  });
  return () => cancelAnimationFrame(frame);
}
