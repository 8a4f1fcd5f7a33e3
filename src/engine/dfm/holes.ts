// The round holes of a body: hollow cylinder walls that go all the way round, in one face or several.
import { addTo } from '../../base/maps';
import { inSteps, roundTo } from '../../base/numbers';
import { angleAbout, dot, scale, squareTo, sub, type Vec3 } from '../../base/vec';
import {
  attempt,
  axisOfFace,
  facesOf,
  hashOf,
  middleOf,
  normalAt,
  parameterRange,
  pointAt,
  surfaceKey,
  surfaceType,
} from '../kernel/occt';
import type { KernelShape } from '../kernel/types';

export interface Hole {
  dia: number;
  depth: number;
  /** It runs along Z. */
  upright: boolean;
  dir: Vec3;
  faces: number[];
  /** A point on its wall. */
  at: Vec3;
}

export const cylindersOf = (shape: KernelShape): KernelShape[] =>
  facesOf(shape).filter(face => surfaceType(face) === 'CYLINDRE');

export function holes(shape: KernelShape): Hole[] {
  const bores = new Map<string, KernelShape[]>();
  for (const face of cylindersOf(shape))
    if (attempt(() => isHollow(face))) addTo(bores, surfaceKey(face), face);
  return [...bores.values()].flatMap(holesOfBore);
}

function isHollow(face: KernelShape): boolean {
  const { o, d } = axisOfFace(face)!;
  const out = sub(middleOf(face), o);
  return dot(normalAt(face), sub(out, scale(d, dot(out, d)))) < 0;
}

/** Each face is sampled at most 10° apart. */
const SAMPLES = 36;
const WIDEST_GAP = 10.01;

/** Faces of one cylinder may be holes through several walls. */
function holesOfBore(faces: KernelShape[]): Hole[] {
  const { o, d, r } = axisOfFace(faces[0])!;
  const walls = faces.map(face => {
    const { u, v } = parameterRange(face);
    const [from, to] = v.map(end => dot(pointAt(face, u[0], end), d)).sort((a, b) => a - b);
    const round = inSteps(SAMPLES).map(part => pointAt(face, u[0] + (u[1] - u[0]) * part, v[0]));
    return { face, from, to, angles: round.map(p => angleAbout(d, squareTo(d), sub(p, o))) };
  });
  const runs: (typeof walls)[] = [];
  let end = -Infinity;
  for (const wall of walls.sort((a, b) => a.from - b.from)) {
    if (wall.from > end + 1e-4) runs.push([]);
    runs[runs.length - 1].push(wall);
    end = Math.max(end, wall.to);
  }
  const goesRound = (run: typeof walls) => {
    const angles = run.flatMap(wall => wall.angles).sort((a, b) => a - b);
    return angles.every((angle, i) => (angles[i + 1] ?? angles[0] + 360) - angle < WIDEST_GAP);
  };
  return runs.filter(goesRound).map(run => ({
    // Without the noise of the measuring, which would tip a hole of 2 mm over a limit of 2 mm.
    dia: roundTo(2 * r, 6),
    depth: roundTo(Math.max(...run.map(wall => wall.to)) - run[0].from, 6),
    upright: Math.abs(d[2]) > 0.9999,
    dir: d,
    faces: run.map(wall => hashOf(wall.face)),
    at: middleOf(run[0].face),
  }));
}
