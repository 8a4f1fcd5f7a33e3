// A raised lip, or the groove that takes it, along the rim of a hollow part.
import { orNone, sizeOr, warn } from '../../evaluation';
import { notThere } from '../../missing';
import { inSteps } from '../../../../base/numbers';
import { add, cross, dot, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import { applyOp } from '../../bodies';
import {
  area,
  cut,
  detached,
  digest,
  distance,
  distanceTo,
  edgesOf,
  extrude,
  faceIn,
  facesByEdge,
  isFlatFace,
  namesOf,
  nearestTo,
  normalAt,
  pointOnEdge,
  pointsOnEdge,
  wiresOf,
  wiresOfFace,
} from '../../occt';
import type { KernelShape } from '../../types';
import { facesNear, type FoundFace } from '../../picks';
import type { FaceRef } from '../../references';
import { callByLines, type Line } from '../beside-lines';
import { offsetFaces } from '../outlines';
import { faceOnBody } from '../picked';
import { describeFeature, feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    lip: { face: FaceRef; kind?: string; side?: string; width?: number; height?: number; clearance?: number };
  }
}

const CLEAR = 1e-3; // millimetres

describeFeature('lip', { wholeFaces: true });
feature('lip', (f, bodies) => {
  const found = faceOnBody(bodies, f.face?.o, f.body);
  if (!found) throw notThere(f.body, 'Pick the flat rim face of the part');
  if (!isFlatFace(found.face)) throw new Error('Pick a flat rim face');
  // What grows from the body's own edges changes them, and the next lip would not fit.
  const { outer, holes } = wiresOfFace(detached(found.face));
  if (!holes.length) throw new Error('Pick the rim of a hollow part (a face with a hole in it)');

  const groove = f.kind === 'groove';
  const clearance = groove ? orNone(f.clearance, 'clearance') : 0;
  const width = sizeOr(f.width, 1, 'width') + clearance;
  const height = sizeOr(f.height, 2, 'height') + clearance;
  // A rim may have screw holes too: its inner edge is that of the largest opening.
  const opening = largest(holes.map(hole => faceIn(hole)));
  const edge = f.side === 'outer' ? faceIn(outer) : opening;
  const beside = offsetFaces(edge, f.side === 'outer' ? -width : width);
  if (!beside.length || width < 0) throw new Error('Could not offset the rim — try a smaller width');
  const wall = distance(outer, opening);
  if (groove && width > wall - CLEAR)
    warn('The groove with its clearance is as wide as the rim, and takes it away — choose a smaller width');
  if (!groove && width > wall + CLEAR) warn('The lip is wider than the rim and stands out beyond it');
  const up = scale(normalAt(found.face), groove ? -height : height);
  const past = groove ? drafted(found.body.shape, edge, normalAt(found.face), height) : 0;
  const open = past > CLEAR ? offsetFaces(edge, f.side === 'outer' ? past : -past) : [edge];
  const lines = rimLines(found, edge);
  const [wide, ...narrow] = (
    f.side === 'outer' ? [largest(open), ...beside] : [largest(beside), ...open]
  ).map((face, i) =>
    callByLines(
      extrude(face, up),
      face,
      normalAt(found.face),
      lines.map(line => ({ ...line, name: `${i ? 'in' : 'out'}/${line.name}` })),
    ),
  );
  // The other half of a housing lies against the rim, and must stay a body of its own.
  applyOp(bodies, cut(wide, narrow), groove ? 'cut' : 'join', f.id, { targets: [found.body.key] });
});

/** One outline of the rim, by the walls below it. */
function rimLines({ body, face }: FoundFace, outline: KernelShape): Line[] {
  const sides = facesByEdge(body.shape);
  const up = normalAt(face);
  const [rim] = wiresOf(outline);
  return edgesOf(face).flatMap(edge => {
    const pts = pointsOnEdge(edge, inSteps(16));
    const wall = sides.get(edge)?.find(one => one !== face);
    const name = wall && namesOf(wall).find(one => !one.endsWith('.?'));
    if (!name || distanceTo(rim, pts[7]) > CLEAR) return [];
    const left = add(pts[8], scale(norm(cross(up, sub(pts[9], pts[7]))), CLEAR));
    return { name: digest(name), pts: distanceTo(face, left) < CLEAR / 2 ? pts : pts.toReversed() };
  });
}

/**
 * How far the wall below an edge of the rim comes out past that edge, down to a depth. A groove no wider than the rim
 * would leave that part of a drafted wall standing as a fin. A bevel, which ends above that depth, is no draft.
 */
function drafted(body: KernelShape, rim: KernelShape, up: Vec3, depth: number): number {
  const isDeep = (wall: KernelShape, p: Vec3) =>
    edgesOf(wall).some(edge => dot(sub(p, pointOnEdge(edge, 0.5)), up) > depth);
  const pasts = edgesOf(rim).flatMap(edge =>
    pointsOnEdge(edge, PLACES).flatMap(p =>
      [...facesNear(body, p, 1e-4)]
        .filter(face => dot(normalAt(face, p), up) < (isDeep(face, p) ? 0.95 : 0.5))
        .flatMap(face => DEPTHS.map(share => pastAt(face, add(p, scale(up, -share * depth)), up))),
    ),
  );
  // A free-form wall may lean more in between.
  return 1.5 * Math.max(0, ...pasts);
}
const PLACES = [0.1, 0.3, 0.5, 0.7, 0.9];
const DEPTHS = [0.3, 0.6, 1];

/** How far a point lies behind a wall, measured square to `up`. */
function pastAt(wall: KernelShape, p: Vec3, up: Vec3): number {
  const { a } = nearestTo(wall, p);
  const n = normalAt(wall, a);
  const sine = dot(n, up);
  return Math.abs(sine) < 0.9 ? dot(sub(a, p), n) / Math.sqrt(1 - sine * sine) : 0;
}

const largest = (faces: KernelShape[]): KernelShape => faces.reduce((a, b) => (area(b) > area(a) ? b : a));
