// What is done to one solid, at random: faces moved and tilted, edges rounded, posts and walls put on, threads cut.
// Where material has to be afterwards is told by the solid before, and by sizes.
import type { Dice } from '../../../../base/dice.test-kit';
import { dist, dot, scale, segDist, sub, type Vec3 } from '../../../../base/vec';
import {
  axisOfFace,
  compound,
  distanceTo,
  edgesOf,
  facesOf,
  isFlatFace,
  nearestTo,
  normalAt,
  planeOfFace,
  pointOnEdge,
  roughBounds,
  surfaceType,
} from '../../occt';
import { pointsWithin } from '../../occt/meshing/within';
import type { KernelShape } from '../../types';
import { bendsAway, leavesRim } from '../../features/modify/moved-faces/bent-end';
import { type Depth, NEAR, joined, unsureWhere, without } from '../judges/depths.test-kit';
import { KINDS, randomPart } from './solids.test-kit';
import { hollowed, type Plan, type Step } from './vessels.test-kit';

type Change = (d: Dice, shape: KernelShape) => Step | undefined;

/** What lies between a face and its offset; nothing is sure at the rim of a bent one, and where walls lean beside it. */
function layer(shape: KernelShape, face: KernelShape, distance: number): Depth {
  const leans = leavesRim(shape, face, distance) || bendsAway(shape, face, distance);
  const found = new Map<string, { gap: number; way: number }>();
  const at = (p: Vec3) => {
    const key = p.join();
    let known = found.get(key);
    if (!known) {
      const { distance: gap, a: foot } = nearestTo(face, p);
      const way = gap < 1e-9 ? 1 : dot(sub(p, foot), normalAt(face, foot)) / gap;
      found.set(key, (known = { gap, way: way * Math.sign(distance) }));
    }
    return known;
  };
  const thick = Math.abs(distance);
  const rims = compound([...edgesOf(face)]);
  // What stands at the rim of a round face goes on straight, not square to the face.
  const isAtRim = (p: Vec3) => !isFlatFace(face) && distanceTo(rims, p) < 1.5 * thick;
  return p => {
    const { gap, way } = at(p);
    const isBeside = way > 0 && way < 0.9999 && gap * Math.sqrt(1 - way * way) < 2 * NEAR;
    if (gap < thick + NEAR && (isBeside || isAtRim(p))) return 0;
    if (leans && way > 0.3 && way < 0.9999 && gap * way < thick + NEAR) return 0;
    return Math.min(way > 0.9999 ? gap : -gap, thick - gap);
  };
}

const moveFace: Change = (d, shape) => {
  const face = d.pick(facesOf(shape).filter(one => isFlatFace(one) || surfaceType(one) === 'CYLINDRE'));
  const [p] = face ? pointsWithin(face) : [];
  if (!p) return undefined;
  const distance = d.between(0.5, 4) * d.pick([1, -1]);
  const between = layer(shape, face, distance);
  return {
    name: `offset ${surfaceType(face)} ${distance}`,
    records: [{ type: 'offsetface', faces: [p], distance }],
    wanted: before => (distance > 0 ? joined(before, between) : without(before, between)),
  };
};

const post: Change = (d, shape) => {
  const face = d.pick(facesOf(shape).filter(isFlatFace));
  const [p] = face ? pointsWithin(face) : [];
  if (!p) return undefined;
  const { n } = planeOfFace(face);
  const [od, height] = [d.between(2, 8), d.between(2, 15)];
  const hd = d.between(0.2, 0.8) * od;
  const solid: Depth = q => {
    const up = dot(sub(q, p), n);
    const r = dist(sub(q, scale(n, up)), p);
    return Math.min(up, height - up, od / 2 - r, r - hd / 2);
  };
  return {
    name: 'boss',
    records: [{ type: 'boss', p, n, height, od, hd }],
    wanted: before => joined(before, solid),
  };
};

const wall: Change = (d, shape) => {
  const [low, high] = roughBounds(shape);
  const [a, b] = [0, 1].map(() => low.map((v, i) => d.between(v, high[i])) as Vec3);
  const [thickness, depth, z] = [d.between(0.8, 4), d.between(2, 15), a[2]];
  b[2] = z;
  if (dist(a, b) < 2) return undefined;
  const solid: Depth = q => {
    const aside = segDist([q[0], q[1], z], a, b);
    return Math.min(thickness / 2 - aside, q[2] - z, z + depth - q[2]);
  };
  const line = { id: 'l', t: 'line', a: [a[0], a[1]], b: [b[0], b[1]] };
  return {
    name: 'rib',
    records: [
      {
        id: 's',
        type: 'sketch',
        plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] },
        constraints: [],
        entities: [line],
      },
      { type: d.pick(['rib', 'web']), sketch: 's', thickness, depth },
    ],
    wanted: before => joined(before, solid),
  };
};

/** Far from all edges nothing changes; a sharp corner loses its tip, an inner one is filled. */
const edges: Change = (d, shape) => {
  const size = d.between(0.3, 2);
  const own = [...edgesOf(shape)];
  const picked = Array.from({ length: d.whole(1, 3) }, () => d.pick(own));
  const rims = compound(own);
  const points = picked.map(edge => pointOnEdge(edge, 0.5));
  const round = d.next() < 0.5;
  return {
    name: round ? `fillet ${size}` : `chamfer ${size}`,
    records: [
      round
        ? { type: 'fillet', edges: points, radius: size }
        : { type: 'chamfer', edges: points, distance: size },
    ],
    wanted: before => unsureWhere(p => distanceTo(rims, p) < 3 * size + NEAR, before),
  };
};

/** One flat side of a solid, tilted about the line where it meets a level plane. Rounds beside it would go along. */
const tilt: Change = (d, shape) => {
  if (facesOf(shape).some(face => !isFlatFace(face))) return undefined;
  const side = d.pick(
    facesOf(shape).filter(face => isFlatFace(face) && Math.abs(planeOfFace(face).n[2]) < 1e-6),
  );
  const [p] = side ? pointsWithin(side) : [];
  if (!p) return undefined;
  const { n } = planeOfFace(side);
  const [angle, z] = [
    d.between(1, 12) * d.pick([1, -1]),
    d.between(roughBounds(shape)[0][2], roughBounds(shape)[1][2]),
  ];
  const slope = Math.tan((angle * Math.PI) / 180);
  const beside = (q: Vec3) => dot(sub(q, p), n) + slope * (q[2] - z);
  const isGone = (q: Vec3) => beside(q) > 0 && distanceTo(side, q) < Math.abs(slope * (q[2] - z));
  const isPastEnd = (q: Vec3) => distanceTo(side, sub(q, scale(n, dot(sub(q, p), n)))) > 1e-6;
  return {
    name: `draft ${angle}`,
    records: [{ type: 'draft', faces: [p], angle, plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] } }],
    // What the side leaves behind is gone; where it grows, its neighbours go along.
    wanted: before => q => {
      if (Math.abs(beside(q)) < NEAR) return 0;
      if (isGone(q)) return isPastEnd(q) ? 0 : -Infinity;
      return beside(q) < 0 && dot(sub(q, p), n) > -NEAR ? Math.max(0, before(q)) : before(q);
    },
  };
};

const hollowOut: Change = (d, shape) => {
  const isTop = facesOf(shape).some(face => isFlatFace(face) && planeOfFace(face).n[2] > 0.99);
  return isTop ? hollowed(d.between(0.5, 3)) : undefined;
};

/** Cut into any round shaft that is there. */
const screw: Change = (d, shape) => {
  const shafts = facesOf(shape).filter(face => surfaceType(face) === 'CYLINDRE');
  const face = d.pick(shafts);
  const [p] = face ? pointsWithin(face) : [];
  if (!p) return undefined;
  const { o, d: axis, r } = axisOfFace(face)!;
  const internal = dot(normalAt(face, p), sub(p, o)) < 0;
  const [pitch, length] = [d.pick([0.8, 1, 1.5, 2]), d.between(2, 12)];
  const deep = Math.min(0.62 * pitch, 0.45 * r);
  const radius = (q: Vec3) => dist(sub(q, scale(axis, dot(sub(q, o), axis))), o);
  return {
    name: `thread ${pitch} x ${length} ${internal ? 'in' : 'on'} ${r}`,
    records: [{ type: 'thread', modeled: true, internal, pitch, length, face: { o: p } }],
    wanted: before =>
      unsureWhere(
        q => Math.abs(radius(q) - r) < deep + NEAR && distanceTo(face, q) < deep + 2 * NEAR,
        before,
      ),
  };
};

const CHANGES: Change[] = [moveFace, moveFace, post, wall, edges, edges, tilt, hollowOut, screw];

const PARTS = KINDS.filter(kind => !['copper', 'text', 'thread'].includes(kind));

export function changedPart(d: Dice): Plan {
  const kind = d.pick(PARTS);
  const change = (n: number) => (_: Depth, shape: KernelShape) => {
    const step = shape && d.pick(CHANGES)(d, shape);
    return step && { ...step, records: named(step.records, n) };
  };
  return { base: { name: kind, records: randomPart('a', d, kind) }, next: [0, 1, 2].map(change) };
}

/** Called by their number in the timeline. */
const named = (records: object[], n: number): object[] =>
  records.map((f: { type?: string; sketch?: string }) => ({
    ...f,
    id: f.type === 'sketch' ? `c${n}s` : `c${n}`,
    ...(f.sketch && { sketch: `c${n}s` }),
  }));
