// A round neck on a loft has one side, and a rim that the sides of the loft cut up. Parted at their corners, each of its
// pieces has four sides like theirs.
import { cross, dist, len, near3, sub } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { arcThrough, line } from '../../build';
import {
  cornerPlaces,
  facesOf,
  isSameFlat,
  parameterRange,
  parametersAt,
  pointAt,
  solidsOf,
  surfaceType,
  wrap,
} from '../../shape';
import { splitBy } from '../../boolean';
import { KernelFailure, oc, scoped } from '../../runtime';

interface Opened {
  solid: KernelShape;
  open: readonly KernelShape[];
}

/** The same where there is nothing to part. A new line may end within a side of the next face: then that is parted, too. */
export function withPartedRings(solid: KernelShape, open: readonly KernelShape[], turns = 4): Opened {
  const lines = facesOf(solid)
    .filter(face => !open.includes(face))
    .flatMap(face => {
      if (surfaceType(face) === 'BSPLINE_SURFACE') return linesFromSides(face);
      return ['CYLINDRE', 'CONE', 'TORUS'].includes(surfaceType(face)) ? linesAcross(face) : [];
    });
  if (!lines.length || !turns) return { solid, open };
  const [parted, ...others] = solidsOf(splitBy(solid, lines));
  const opened = open.map(face => facesOf(parted).find(other => isSameFlat(face, other)));
  if (others.length || !opened.every(face => !!face)) throw new KernelFailure('a ring cannot be parted');
  return withPartedRings(parted, opened as KernelShape[], turns - 1);
}

/** From the corners of one rim to the other, where that has none. Other faces than rings between two rims have no such lines. */
function linesAcross(face: KernelShape): KernelShape[] {
  const [low, high] = parameterRange(face).v;
  const corners = cornerPlaces(face);
  const places = corners.map(p => parametersAt(face, p));
  const isOn = (rim: number, [u, v]: [number, number]) => dist(...([pointAt(face, u, v), pointAt(face, u, rim)] as const)) < 1e-6; // biome-ignore format: one test
  if (!places.every(place => isOn(low, place) || isOn(high, place))) return [];
  return corners.flatMap((p, i) => {
    const [u] = places[i];
    const end = pointAt(face, u, isOn(low, places[i]) ? high : low);
    if (corners.some(other => near3(other, end, 1e-6))) return [];
    const middle = pointAt(face, u, (low + high) / 2);
    const bend = len(cross(sub(middle, p), sub(end, p)));
    return bend < 1e-9 * dist(p, end) ** 2 ? line(p, end) : arcThrough(p, middle, end);
  });
}

/** The neck's own seam may end within a side of a face of the loft, which then has five. */
function linesFromSides(face: KernelShape): KernelShape[] {
  const corners = cornerPlaces(face);
  if (corners.length < 5) return [];
  const { u, v } = parameterRange(face);
  return corners.flatMap(p => {
    const [x, y] = parametersAt(face, p);
    const [column, row] = [v.map(end => pointAt(face, x, end)), u.map(end => pointAt(face, end, y))];
    const ends = [column, row].filter(line => line.some(end => near3(end, p, 1e-5)));
    // Of a true corner both are borders. And between two that lie across from each other one line is enough.
    if (ends.length !== 1 || (corners.some(q => near3(q, ends[0][0], 1e-5)) && !near3(p, ends[0][0], 1e-5)))
      return [];
    return ends[0] === column ? lineOn(face, 'UIso', x, v) : lineOn(face, 'VIso', y, u);
  });
}

const lineOn = (face: KernelShape, way: 'UIso' | 'VIso', at: number, [from, to]: number[]): KernelShape =>
  scoped(keep => {
    const surface = keep(oc().BRep_Tool.Surface(face.wrapped));
    return wrap(keep(new (oc().BRepBuilderAPI_MakeEdge)(keep(surface[way](at)), from, to)).Edge());
  });
