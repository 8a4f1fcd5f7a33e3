// The lines down the middle of a thin region: where the centre of a tool runs that just fits between two walls.
import { boxesMeet, boxOf } from '../../../base/box2';
import type { Vec2 } from '../../../base/vec';
import { add, crs, mid, mul, perp, sub, unit } from '../../../base/vec2';
import type { Region } from '../types';
import { densify, simplifyLine } from './regions';

interface Side {
  a: Vec2;
  b: Vec2;
  /** Into the region. */
  inwards: Vec2;
  /** Its place on the way round all loops. */
  at: number;
}

function sidesOf(region: Region, spacing: number): Side[][] {
  let at = 0;
  return region.map(loop => {
    const points = densify([...loop, loop[0]], spacing);
    return points.slice(1).map((b, i) => {
      const a = points[i];
      return { a, b, inwards: unit(perp(sub(b, a))), at: at++ };
    });
  });
}

/** The first side across from the middle of one, and how far away it is. */
function across(from: Side, sides: Side[], most: number): { far: number; at: number } | null {
  const start = mid(from.a, from.b);
  const reach = boxOf([start, add(start, mul(from.inwards, most))]);
  let best: { far: number; at: number } | null = null;
  for (const { a, b, at } of sides) {
    if (at === from.at || !boxesMeet(reach, boxOf([a, b]))) continue;
    const [side, to] = [sub(b, a), sub(a, start)];
    const turn = crs(from.inwards, side);
    const [far, along] = [crs(to, side) / turn, crs(to, from.inwards) / turn];
    if (far > 0 && far < (best?.far ?? most) && along >= 0 && along <= 1) best = { far, at };
  }
  return best;
}

/**
 * For regions of which no place that matters is narrower than `least` or wider than `most`, by points up to `spacing`
 * apart. Each stretch comes once, and a ring ends where it began.
 */
export function middleLines(region: Region, [least, most]: [number, number], spacing: number): Vec2[][] {
  const loops = sidesOf(region, spacing);
  const sides = loops.flat();
  return loops.flatMap(loop => {
    const met = loop.map(side => across(side, sides, most));
    // From an end of the region, one side of it gives the whole line.
    const end = Math.max(0, met.indexOf(null));
    const lines: Vec2[][] = [[]];
    for (let k = 0; k < loop.length; k++) {
      const i = (end + k) % loop.length;
      const [side, hit] = [loop[i], met[i]];
      const ahead = hit && (hit.at - loop[end].at + loop.length) % loop.length;
      const isFirst = hit && (loop.some(({ at }) => at === hit.at) ? ahead! > k : hit.at > side.at);
      if (!hit || hit.far < least || !isFirst) {
        if (lines.at(-1)!.length) lines.push([]);
        continue;
      }
      lines.at(-1)!.push(add(mid(side.a, side.b), mul(side.inwards, hit.far / 2)));
    }
    const found = lines.filter(({ length }) => length);
    const isRing = found.length === 1 && found[0].length === loop.length;
    return found.map(line => simplifyLine(isRing ? [...line, line[0]] : line, 1e-3));
  });
}
