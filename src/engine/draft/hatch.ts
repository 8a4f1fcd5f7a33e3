// The lines of a hatch pattern, cut to its loops by the even-odd rule.
import { toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { dot, mul, perp } from '../../base/vec2';
import { along, heading, loopPoly } from './curves';
import { HATCHES, own } from './document';
import type { Family, Hatch } from './types';

export const turnFamilies = (families: Family[], degrees: number, scale: number): Family[] =>
  families.map(([angle, spacing, shift]) =>
    shift ? [angle + degrees, spacing * scale, shift * scale] : [angle + degrees, spacing * scale],
  );

/** At their final angle and spacing; none for a solid fill. */
export const familiesOf = ({ fam, pat = 'SOLID', ang = 0, sc }: Hatch): Family[] =>
  fam?.length ? fam : turnFamilies(own(HATCHES, pat.toUpperCase()) ?? [], ang, sc || 1);

export const isSolid = (e: Hatch): boolean => !familiesOf(e).length;

/** Lines stand on a grid through the origin, so that the hatches of neighbouring areas line up. */
function familyLines(loops: Vec2[][], [degrees, spacing, shift = 0]: Family, maxLines: number): Vec2[][] {
  const u = heading(toRadians(degrees));
  const n = perp(u);
  const turned = loops.map(loop => loop.map((p): Vec2 => [dot(p, u), dot(p, n) - shift]));
  let [low, high] = [Infinity, -Infinity];
  for (const [, y] of turned.flat()) [low, high] = [Math.min(low, y), Math.max(high, y)];
  const step = Math.max(1e-6, spacing, (high - low) / maxLines);
  const first = Math.ceil(low / step);
  const rows = Array.from({ length: Math.floor(high / step) - first + 1 }, (): number[] => []);
  for (const loop of turned)
    loop.forEach(([x0, y0], i) => {
      const [x1, y1] = loop[(i + 1) % loop.length];
      const [from, to] = [Math.min(y0, y1), Math.max(y0, y1)].map(y => Math.ceil(y / step) - first);
      for (let row = from; row < to; row++)
        rows[row].push(x0 + ((x1 - x0) * ((first + row) * step - y0)) / (y1 - y0));
    });
  return rows.flatMap((crossings, row) => {
    const origin = mul(n, (first + row) * step + shift);
    const pts = crossings.sort((a, b) => a - b).map(x => along(origin, u, x));
    return pts.flatMap((p, i) => (i % 2 ? [[pts[i - 1], p]] : []));
  });
}

/** A pattern from a file may have a dozen families. */
const FILE_LINES = 1500;

/** Pairs of points. A family that would have more than `maxLines` is spread out. */
export function hatchLines(e: Hatch, maxLines = 4000): Vec2[][] {
  const loops = e.loops.map(loop => loopPoly(loop, 0.05));
  return familiesOf(e).flatMap(family => familyLines(loops, family, e.fam ? FILE_LINES : maxLines));
}
