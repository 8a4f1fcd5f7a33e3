// The lines that finishing strategies lay over the part, seen from above. They come one at a time: a fine
// pattern has millions of points.
import type { Vec2 } from '../../../base/vec';
import { crs, polar, sub, TAU } from '../../../base/vec2';
import { outlineLoops } from '../context';
import { CHORD, closed, densify, offsetRegion } from './regions';
import type { Box, MachiningContext, Region } from '../types';

export interface Layout {
  ctx: MachiningContext;
  /** Of the tool. */
  radius: number;
  /** Between lines, and between the points of a line. */
  step: number;
  cell: number;
}
export type Pattern = (layout: Layout) => Iterable<Vec2[]>;

const centreOf = ({ min, max }: Box): Vec2 => [(min[0] + max[0]) / 2, (min[1] + max[1]) / 2];
const reachOf = ({
  ctx: {
    modelBox: { min, max },
  },
  radius,
}: Layout) => Math.hypot(max[0] - min[0], max[1] - min[1]) / 2 + radius;
const upTo = <T>(last: number, make: (i: number) => T): T[] =>
  Array.from({ length: last + 1 }, (_, i) => make(i));
const toAndFro = (line: Vec2[], i: number) => (i % 2 ? line.reverse() : line);

export function* raster(layout: Layout, angle: number): Iterable<Vec2[]> {
  const { step, cell } = layout;
  const half = reachOf(layout);
  const [[cx, cy], cos, sin] = [centreOf(layout.ctx.modelBox), Math.cos(angle), Math.sin(angle)];
  for (let i = 0; i <= Math.ceil((2 * half) / step); i++) {
    const v = i * step - half;
    yield upTo(Math.ceil((2 * half) / cell), (k): Vec2 => {
      const u = (i % 2 ? -1 : 1) * (k * cell - half);
      return [cx + u * cos - v * sin, cy + u * sin + v * cos];
    });
  }
}

/** An outline of chords may be a little wider about its centre than it was drawn. */
const stepsAcross = (width: number, step: number) => Math.max(1, Math.ceil((width - CHORD) / step));

/** Lines that run along one axis and share the outline's width across it evenly. */
const between = (along: 0 | 1): Pattern =>
  function* ({ ctx, radius, step, cell }) {
    const { min, max } = ctx.modelBox;
    const across = 1 - along;
    const outline = outlineLoops(ctx, ctx.modelBox);
    const rows = upTo(Math.floor((max[along] - min[along] + 2 * radius) / cell + 1e-9), i => {
      const at = min[along] - radius + i * cell;
      const hits = outline.flatMap(loop =>
        loop.flatMap((b, k) => {
          const a = loop.at(k - 1)!;
          if (a[along] > at === b[along] > at) return [];
          return a[across] + ((at - a[along]) / (b[along] - a[along])) * (b[across] - a[across]);
        }),
      );
      const [from, to] = hits.length ? [Math.min(...hits), Math.max(...hits)] : [min[across], max[across]];
      return { at, from: from - radius, width: to - from + 2 * radius };
    });
    const n = stepsAcross(Math.max(...rows.map(({ width }) => width)), step);
    for (let k = 0; k <= n; k++) {
      const line = rows.map(({ at, from, width }) =>
        along ? [from + (width * k) / n, at] : [at, from + (width * k) / n],
      );
      // Where the outline's width jumps, so does the line: it must follow the surface there too.
      yield toAndFro(densify(line, 1.5 * cell), k);
    }
  };
export const blend = between(1);
export const flow = between(0);

export const radial: Pattern = function* (layout) {
  const reach = reachOf(layout);
  const centre = centreOf(layout.ctx.modelBox);
  const n = Math.max(8, Math.ceil((TAU * reach) / layout.step));
  for (let i = 0; i < n; i++)
    yield toAndFro(
      upTo(Math.floor(reach / layout.cell), k => polar(centre, k * layout.cell, (TAU * i) / n)),
      i,
    );
};

/** Points about a cell apart, for a radius that follows the angle. */
function winding(centre: Vec2, total: number, cell: number, radiusAt: (angle: number) => number): Vec2[] {
  const line: Vec2[] = [];
  for (let angle = 0; angle <= total; ) {
    const radius = radiusAt(angle);
    line.push(polar(centre, radius, angle));
    angle += cell / Math.max(radius, cell);
  }
  return densify(line, 1.5 * cell);
}

export const spiral: Pattern = layout => {
  const { ctx, step, cell } = layout;
  return [
    winding(
      centreOf(ctx.modelBox),
      (TAU * reachOf(layout)) / step,
      cell,
      angle => (step * angle) / TAU,
    ).reverse(),
  ];
};

export const scallop: Pattern = function* ({ ctx, radius, step, cell }) {
  const outline = outlineLoops(ctx, ctx.modelBox);
  for (let [d, lines] = [radius, 0]; lines < 400; d -= step) {
    const rings = offsetRegion(outline, d);
    if (!rings.length) return;
    for (const ring of rings) yield densify(closed(ring), cell);
    lines += rings.length;
  }
};

/** How far from a point the ray at an angle last crosses a loop; 0 when it crosses none. */
export function rayHit(region: Region, from: Vec2, angle: number): number {
  const ray = polar([0, 0], 1, angle);
  let far = 0;
  for (const loop of region)
    loop.forEach((b, i) => {
      const a = loop.at(i - 1)!;
      const [side, start] = [sub(b, a), sub(a, from)];
      const turn = crs(ray, side);
      const along = crs(start, ray) / turn;
      if (Math.abs(turn) > 1e-12 && along >= 0 && along <= 1) far = Math.max(far, crs(start, side) / turn);
    });
  return far;
}

/** The part's outline as a radius for each angle about its centre, with the tool beside it. */
function morphOutline({ ctx, radius }: Layout) {
  const RAYS = 720;
  const centre = centreOf(ctx.modelBox);
  const outline = ctx.shadow(ctx.modelBox.min[2]);
  const radii = upTo(RAYS - 1, i => rayHit(outline, centre, (TAU * i) / RAYS) + radius);
  const at = (angle: number) => {
    const place = (angle / TAU) * RAYS;
    const i = Math.floor(place);
    return radii[i % RAYS] + (place - i) * (radii[(i + 1) % RAYS] - radii[i % RAYS]);
  };
  return { centre, at, most: Math.max(...radii) };
}

export const morph: Pattern = function* (layout) {
  const { centre, at, most } = morphOutline(layout);
  const n = stepsAcross(most, layout.step);
  for (let k = 0; k < n; k++) {
    const share = 1 - k / n;
    const sides = Math.max(24, Math.ceil((TAU * most * share) / layout.cell));
    yield densify(
      upTo(sides, i => polar(centre, at((TAU * i) / sides) * share, (TAU * i) / sides)),
      1.5 * layout.cell,
    );
  }
};

export const morphedSpiral: Pattern = layout => {
  const { centre, at, most } = morphOutline(layout);
  const total = TAU * Math.max(1, most / layout.step);
  return [winding(centre, total, layout.cell, angle => at(angle) * (1 - angle / total))];
};
