import { useLayoutEffect, useRef } from 'react';
import styles from './moon_picture.module.css';

/** The dark seas of the near side: latitude, longitude and radius in degrees. */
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
];
/** Craters with bright rays. */
const CRATERS = [
  [-43, -11, 4],
  [10, -20, 3],
];

interface MoonPictureProps {
  /** 0 new moon, 1 full moon, 2 the next new moon. */
  progress: number;
  /** How far the face is turned, in radians. */
  angle: number;
}

/** The moon as it is seen from the northern half of the earth. */
export const MoonPicture = ({ progress, angle }: MoonPictureProps) => (
  <div className={styles.moon}>
    <div className={styles.face} style={{ transform: `rotate(${angle}rad)` }}>
      <MoonFace />
    </div>
    <Shadow progress={progress} />
  </div>
);

function MoonFace() {
  return (
    <svg viewBox="-100 -100 200 200" aria-hidden="true">
      <defs>
        <radialGradient id="moon-disc">
          <stop offset="0.5" stopColor="#f4f1e6" />
          <stop offset="0.9" stopColor="#dcd7c8" />
          <stop offset="1" stopColor="#b9b4a6" />
        </radialGradient>
        <filter id="moon-seas" x="-20%" y="-20%" width="140%" height="140%">
          <feTurbulence type="fractalNoise" baseFrequency="0.035" numOctaves="4" seed="5" />
          <feDisplacementMap in="SourceGraphic" scale="26" xChannelSelector="R" yChannelSelector="G" />
          <feGaussianBlur stdDeviation="1.6" />
        </filter>
        <filter id="moon-ground" x="0" y="0" width="100%" height="100%">
          <feTurbulence type="fractalNoise" baseFrequency="0.09" numOctaves="4" seed="11" />
          <feColorMatrix values="0 0 0 0 0.25  0 0 0 0 0.23  0 0 0 0 0.2  1.6 0 0 0 -0.68" />
          <feComposite in2="SourceGraphic" operator="in" />
        </filter>
        <clipPath id="moon-rim">
          <circle r={100} />
        </clipPath>
      </defs>
      <g clipPath="url(#moon-rim)">
        <circle r={100} fill="url(#moon-disc)" />
        <circle r={100} filter="url(#moon-ground)" opacity={0.5} />
        <g fill="#6f6e70" opacity={0.62} filter="url(#moon-seas)">
          {SEAS.map((sea) => (
            <Spot key={sea.join()} place={sea} />
          ))}
        </g>
        <g fill="#fffdf4" opacity={0.9} filter="url(#moon-seas)">
          {CRATERS.map((crater) => (
            <Spot key={crater.join()} place={crater} />
          ))}
        </g>
      </g>
    </svg>
  );
}

/** A round spot on the globe, narrowed towards the rim. */
function Spot({ place }: { place: readonly number[] }) {
  const [latitude, longitude, radius] = place.map((degrees) => (degrees * Math.PI) / 180);
  const x = Math.cos(latitude) * Math.sin(longitude);
  const y = -Math.sin(latitude);
  const facing = Math.cos(latitude) * Math.cos(longitude);
  const size = 100 * Math.sin(radius);
  const turn = (Math.atan2(y, x) * 180) / Math.PI;
  return <ellipse rx={size * facing} ry={size} transform={`translate(${100 * x} ${100 * y}) rotate(${turn})`} />;
}

const MOVE_MS = 500;
/** The edge of the shadow is soft: three shadows, each a little further on. */
const EDGE = [-0.012, 0, 0.012];

function Shadow({ progress }: { progress: number }) {
  const layers = useRef<SVGSVGElement>(null);
  const seen = useRef(progress);
  useLayoutEffect(() => {
    const draw = (value: number) => {
      seen.current = value;
      EDGE.forEach((shift, i) => {
        layers.current!.children[i].setAttribute('d', shadowPath(value + shift));
      });
    };
    return glide(seen.current, progress, draw);
  }, [progress]);
  return (
    <svg ref={layers} className={styles.shadow} viewBox="-100 -100 200 200" aria-hidden="true">
      {EDGE.map((shift) => (
        <path key={shift} />
      ))}
    </svg>
  );
}

/** The unlit part: half the disc, more or less the half of an ellipse that is the edge of the light. */
function shadowPath(progress: number) {
  const edge = Math.cos(Math.PI * progress); // 1 at the new moon, -1 at the full moon
  const side = progress < 1 ? 0 : 1; // dark at the left while the moon grows
  const bulge = edge > 0 ? side : 1 - side;
  return `M0-100A100 100 0 0 ${side} 0 100A${Math.abs(100 * edge).toFixed(2)} 100 0 0 ${bulge} 0-100Z`;
}

/** Moves a value in a moment; at once when the new moon lies between, and for those who want no motion. */
function glide(from: number, to: number, draw: (value: number) => void) {
  const calm = matchMedia('(prefers-reduced-motion: reduce)').matches;
  if (calm || from === to || Math.abs(to - from) > 1) return draw(to);
  const start = performance.now();
  let frame = requestAnimationFrame(function next(now) {
    const share = Math.min(Math.max((now - start) / MOVE_MS, 0), 1);
    draw(from + (to - from) * (1 - (1 - share) ** 3));
    if (share < 1) frame = requestAnimationFrame(next);
  });
  return () => cancelAnimationFrame(frame);
}
