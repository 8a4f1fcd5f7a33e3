// Where the holes of a vent or a grille lie: a grid about the middle of an area, whole holes only.
import { boxOf } from '../../../../base/box2';
import { inPoly, polyArea } from '../../../../base/polygon';
import type { Vec2 } from '../../../../base/vec';
import { segDist } from '../../../../base/vec2';
import type { ProfileRegion } from '../../../arrange';

export interface HoleGrid {
  shape?: string;
  size: number;
  spacing: number;
  layout?: string;
  margin?: number;
}

const MOST_HOLES = 1500;
/** Grids with more places than this are judged by their area: trying each would take minutes. */
const MOST_PLACES = 200_000;

/** How far the farthest corner of a hole lies from its centre. */
export const cornerRadius = ({ shape, size }: HoleGrid): number =>
  size * (shape === 'square' ? Math.SQRT1_2 : shape === 'hex' ? 1 / Math.sqrt(3) : 0.5);

export const rowPitch = ({ layout, spacing }: HoleGrid): number =>
  layout === 'grid' ? spacing : (spacing * Math.sqrt(3)) / 2;

/** The centres in sketch coordinates. Fails where there would be none, or too many. */
export function gridCentres(regions: ProfileRegion[], grid: HoleGrid): Vec2[] {
  if (!(grid.size > 0)) throw new Error('The hole size has to be more than zero');
  if (!(grid.spacing > grid.size))
    throw new Error('The spacing is centre to centre, so it has to be bigger than the hole size');
  const places = Math.round(regions.reduce((sum, r) => sum + areaOf(r), 0) / (grid.spacing * rowPitch(grid)));
  const centres = places > MOST_PLACES ? null : regions.flatMap(region => centresIn(region, grid));
  if (!centres || centres.length > MOST_HOLES)
    throw new Error(
      `That would be ${centres?.length ?? places} holes. Use a bigger spacing or a smaller area (${MOST_HOLES} at most)`,
    );
  if (!centres.length)
    throw new Error('No hole fits inside that shape with this size, spacing and edge margin');
  return centres;
}

const areaOf = ({ outer, holes }: ProfileRegion): number =>
  holes.reduce((left, hole) => left - Math.abs(polyArea(hole.pts)), Math.abs(polyArea(outer.pts)));

function centresIn({ outer, holes }: ProfileRegion, grid: HoleGrid): Vec2[] {
  const reach = cornerRadius(grid) + Math.max(0, Number(grid.margin) || 0) - 1e-9;
  const fits = (p: Vec2) =>
    inPoly(p, outer.pts) &&
    !holes.some(hole => inPoly(p, hole.pts)) &&
    [outer, ...holes].every(loop => isClearOf(loop.pts, p, reach));

  const [x0, y0, x1, y1] = boxOf(outer.pts);
  const [dx, dy] = [grid.spacing, rowPitch(grid)];
  const [nx, ny] = [(x1 - x0) / dx, (y1 - y0) / dy].map(steps => Math.ceil(steps / 2) + 1);
  const centres: Vec2[] = [];
  for (let row = -ny; row <= ny; row++) {
    const shift = grid.layout !== 'grid' && row % 2 ? 0.5 : 0;
    for (let i = -nx; i <= nx; i++) {
      const p: Vec2 = [(x0 + x1) / 2 + (i + shift) * dx, (y0 + y1) / 2 + row * dy];
      if (fits(p)) centres.push(p);
    }
  }
  return centres;
}

const isClearOf = (polygon: Vec2[], p: Vec2, reach: number): boolean =>
  polygon.every((b, i) => {
    const a = polygon.at(i - 1)!;
    return segDist(p, a, b) >= reach;
  });
