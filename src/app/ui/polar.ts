import { toRadians } from '../../calendar_core/core/numbers';

/** Converts polar to Cartesian coordinates. Degrees run clockwise from the top. */
export function polarToCartesian(degrees: number, radius: number) {
  const angle = toRadians(degrees);
  return { x: radius * Math.sin(angle), y: -radius * Math.cos(angle) };
}

/** Returns the SVG path of a ring segment that begins at `from` and is `width` degrees wide. */
export function ringSegmentPath(inner: number, outer: number, from: number, width: number) {
  const corner = (degrees: number, radius: number) => {
    const { x, y } = polarToCartesian(degrees, radius);
    return `${x.toFixed(3)} ${y.toFixed(3)}`;
  };
  const to = from + width;
  const outwards = `M${corner(from, inner)}L${corner(from, outer)}`;
  return `${outwards}A${outer} ${outer} 0 0 1 ${corner(to, outer)}L${corner(to, inner)}A${inner} ${inner} 0 0 0 ${corner(from, inner)}Z`;
}
