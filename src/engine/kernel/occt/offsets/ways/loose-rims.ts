// Behind corners of a few degrees, as between the cones of a bent shoulder, the kernel lets the faces of a wall run on
// past their edges, by some hundredths: they look right, and weigh up to a tenth too much or too little. So they are made
// anew, each up to where it meets the next one.
import { dot, len, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import {
  arcOf,
  edgesOf,
  facesByEdge,
  facesOf,
  isValid,
  parameterRange,
  parametersAt,
  pointAt,
  pointOnEdge,
  surfaceType,
  wrap,
} from '../../shape';
import { giveOrigins, isNamed, originsOf } from '../../names';
import { attempt, oc, scoped } from '../../runtime';
import { sew, solidInside } from '../../build';

/** Edges meet the faces beside them more closely. */
const CLOSE = 1e-3;

export function endedAtRims(solid: KernelShape): KernelShape {
  const faces = facesOf(solid);
  if (!faces.some(face => surfaceType(face) === 'CONE')) return solid;
  const bands = new Map(faces.flatMap(face => bandOf(face) ?? []).map(band => [band.face, band]));
  if (![...bands.values()].some(isLoose)) return solid;
  const besides = facesByEdge(solid);
  const endedAnew = (face: KernelShape): KernelShape => {
    const band = bands.get(face);
    if (!band) return face;
    const ends = band.rims.map(rim => {
      const next = besides.get(rim.edge)?.find(one => one !== face);
      return next && bands.has(next) ? endAt(band, rim, next) : rim.at;
    });
    return between(face, ends);
  };
  const whole = attempt(() => solidInside(sew(faces.map(endedAnew))));
  return whole && isValid(whole) ? whole : solid;
}

interface Rim {
  edge: KernelShape;
  /** The second parameter of the surface there. */
  at: number;
}

/** A cone or a cylinder once around its axis, between two circles. */
interface Band {
  face: KernelShape;
  rims: Rim[];
}

function bandOf(face: KernelShape): Band | null {
  const edges = edgesOf(face);
  if (!['CONE', 'CYLINDRE'].includes(surfaceType(face)) || edges.length !== 3) return null;
  const circles = edges.filter(edge => (arcOf(edge)?.sweep ?? 0) > 2 * Math.PI - 1e-9);
  if (circles.length !== 2) return null;
  return { face, rims: circles.map(edge => ({ edge, at: parametersAt(face, pointOnEdge(edge, 0.3))[1] })) };
}

function isLoose({ face, rims }: Band): boolean {
  const ends = rims.map(({ at }) => at).sort((a, b) => a - b);
  return parameterRange(face).v.some((v, i) => Math.abs(v - ends[i]) > CLOSE);
}

/** Where the lines meet from which both are turned. */
function endAt({ face }: Band, { edge, at }: Rim, next: KernelShape): number {
  const { o, n } = arcOf(edge)!;
  const flat = (p: Vec3) => {
    const height = dot(sub(p, o), n);
    return [len(sub(sub(p, o), scale(n, height))), height];
  };
  const lineOf = (one: KernelShape) => {
    const { u, v } = parameterRange(one);
    return v.map(end => flat(pointAt(one, u[0], end)));
  };
  const { v } = parameterRange(face);
  const [[a, b], [c, d]] = [lineOf(face), lineOf(next)];
  const [way, other] = [[b[0] - a[0], b[1] - a[1]], [d[0] - c[0], d[1] - c[1]]]; // biome-ignore format: a pair
  const turn = way[0] * other[1] - way[1] * other[0];
  if (Math.abs(turn) < 1e-6 * Math.hypot(...way) * Math.hypot(...other)) return at;
  const t = ((c[0] - a[0]) * other[1] - (c[1] - a[1]) * other[0]) / turn;
  return v[0] + t * (v[1] - v[0]);
}

const between = (face: KernelShape, ends: number[]): KernelShape =>
  scoped(keep => {
    const k = oc();
    const { u } = parameterRange(face);
    const surface = keep(k.BRep_Tool.Surface(face.wrapped));
    const [from, to] = [Math.min(...ends), Math.max(...ends)];
    const made = wrap(keep(new k.BRepBuilderAPI_MakeFace(surface, u[0], u[1], from, to, 1e-7)).Face());
    if (isNamed(face)) giveOrigins(made, originsOf(face));
    return made;
  });
