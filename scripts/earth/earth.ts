/**
 * Generates the outlines of the land as seen from high above the north pole, from the public data of the world's land
 * beside this file (Natural Earth, 1:110 million; TopoJSON). The southern hemisphere is not visible.
 * Run: npx tsx scripts/earth/earth.ts
 */
import { readFileSync, writeFileSync } from 'node:fs';

interface Topology {
  transform: { scale: [number, number]; translate: [number, number] };
  arcs: [number, number][][];
  objects: { land: { geometries: { arcs: number[][][] }[] } };
}

/** Radius of the Earth in units of the outlines. */
const RADIUS = 1000;
const { transform, arcs, objects }: Topology = JSON.parse(readFileSync(new URL('land.json', import.meta.url), 'utf8'));

/** Longitudes and latitudes of each arc, decoded from deltas. */
const arcPoints = arcs.map((deltas) => {
  let [x, y] = [0, 0];
  return deltas.map(([deltaX, deltaY]) => {
    [x, y] = [x + deltaX, y + deltaY];
    return [x * transform.scale[0] + transform.translate[0], y * transform.scale[1] + transform.translate[1]];
  });
});

/** Projects a point onto the plane of the equator, with longitude 0 to the right and east counterclockwise. */
function project([longitude, latitude]: number[]) {
  const radius = RADIUS * Math.cos((Math.max(latitude, 0) * Math.PI) / 180);
  const angle = (-longitude * Math.PI) / 180;
  return [Math.round(radius * Math.cos(angle)), Math.round(radius * Math.sin(angle))].join(' ');
}

const rings = objects.land.geometries.flatMap(({ arcs: polygons }) => polygons.flat());
const outlines = rings
  .map((ring) => ring.flatMap((arc) => (arc < 0 ? arcPoints[~arc].toReversed() : arcPoints[arc])))
  .filter((ring) => ring.some(([, latitude]) => latitude > 0))
  .map((ring) => ring.map(project).filter((point, i, all) => point !== all[i - 1]))
  .filter((ring) => ring.length > 3);

const text = outlines.map((ring) => ring.join(' ')).join('\n');
writeFileSync(
  new URL('../../src/charts/qizheng/data/earth.generated.ts', import.meta.url),
  `// Made by scripts/earth/earth.ts.\n\n/** Outlines of the land, one a line: x and y of each point; the equator lies at ${RADIUS}. */\nexport const LAND = \`\n${text}\n\`;\n`,
);
