// Faces pushed, opened and tilted.
import { notThere, pickGone } from '../../missing';
import { add, cross, dot, len, near3, scale, sub, type Vec3 } from '../../../../base/vec';
import { applyOp, existingBody, kinOf } from '../../bodies';
import { calledBody, evaluation, sizeOr, warn } from '../../evaluation';
import {
  attempt,
  callAfterSkin,
  draft,
  facesOf,
  fuse,
  hasSharpOutside,
  mergeFaces,
  normalAt,
  orElse,
  solidsOf,
  staysShut,
  surfacePoint,
  surfaceType,
  trianglesOf,
  wayOfFace,
} from '../../occt';
import { bodyWithFaces, facesNear, type FoundFace, pickFaces, type Selection } from '../../picks';
import type { BodyRecord, KernelShape, Picked } from '../../types';
import type { PlaneRef } from '../../references';
import { bendsAway, GAP_LEFT, leavesRim, RIM_LEFT, withEndMoved, withoutEnd } from './moved-faces/bent-end';
import { hollow } from './hollow/hollow';
import { onItsFace, piecesOf } from '../picked';
import { describeFeature, feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    presspull: { face: { p: Vec3 }; distance: number };
    shell: { faces?: Picked; thickness: number; direction?: 'inside' | 'outside' | 'center' };
    draft: { faces?: Vec3[]; plane?: PlaneRef; onFaces?: boolean; angle: number; flip?: boolean };
  }
}

describeFeature('presspull', { numbers: ['distance'], wholeFaces: true });
feature('presspull', (f, bodies) => {
  if (!f.face) throw pickGone('Face');
  const pieces = piecesOf(bodies, f.face.p);
  const distance = Number(f.distance) || 0;
  // A missing or unreadable distance has become 0 by here, so it ends in this error too, before
  // any body is touched.
  if (Math.abs(distance) < 1e-6) throw new Error('Distance is zero');
  for (const found of pieces) pushFace(bodies, found, distance, f.id);
});

/** Adds what a face passes through on its way along its normal, or removes it when the way leads inwards. */
export function pushFace(
  bodies: BodyRecord[],
  { body, face, point }: FoundFace,
  distance: number,
  key: string,
) {
  // The direction is taken at the picked point and always points out of the face; the sign of the
  // distance alone decides between adding and removing.
  const out = normalAt(face, point);
  if (!looksAlong(face, out)) throw new Error('This face bends too far round to be pushed — pick a flat one');
  // Asked for inward pushes only, and before the rim check: a face that counts as bent skips that
  // check and is handled by withoutEnd below.
  const isBent = distance < 0 && bendsAway(body.shape, face, distance);
  if (!isBent && leavesRim(body.shape, face, distance)) {
    const moved = withEndMoved(body.shape, face, distance);
    if (moved) {
      body.shape = moved;
      return;
    }
    // Only a warning: where the end could not be moved as a whole, the push still goes on with the
    // straight slab below.
    warn(distance < 0 ? RIM_LEFT : GAP_LEFT);
  }
  // With a normal of (0, 0, 1), a distance of 5 sweeps the face by (0, 0, 5), outside the body,
  // and -5 sweeps it by (0, 0, -5), into it.
  const slab = wayOfFace(face, scale(out, distance));
  // Outward, the slab joins this body alone. The plain inward cut names this body as its one
  // target, so that others in the slab's way are not named for cutting.
  if (distance > 0) body.shape = fuse([body.shape, slab]);
  else if (isBent) body.shape = withoutEnd(body.shape, face, distance);
  else applyOp(bodies, slab, 'cut', key, { targets: [body.key] });
}

/** False for a face that would run through itself on its way, such as the whole wall of a hole. */
function looksAlong(face: KernelShape, way: Vec3): boolean {
  if (surfaceType(face) === 'PLANE') return true;
  // A curved face is judged by its mesh: one triangle that faces against the way is enough to
  // refuse it. Half a cylinder wall pushed along its middle passes, a full one fails on its far
  // side.
  const { pos, idx } = trianglesOf(face);
  // Takes a place in idx, not a point number: where idx[i] is 7, the coordinates are pos[21] to
  // pos[23].
  const corner = (i: number) => [...pos.subarray(3 * idx[i], 3 * idx[i] + 3)] as Vec3;
  for (let i = 0; i < idx.length; i += 3) {
    const a = corner(i);
    const n = cross(sub(corner(i + 1), a), sub(corner(i + 2), a));
    // The normal is not of unit length, so the tolerance grows with it. Triangles edge-on to the
    // way pass, and so do those without area, as both sides are 0 then.
    if (dot(n, way) < -1e-6 * len(n)) return false;
  }
  return true;
}

describeFeature('shell', { numbers: ['thickness'], wholeFaces: true });
feature('shell', (f, bodies) => {
  const body = bodyWithFaces(bodies, f.faces, f.body);
  if (!body) throw notThere(f.body, 'No body');
  // Triangles that lie in one plane are one wall, and open as one.
  const shape = (body.shape.faceted && attempt(() => mergeFaces(body.shape))) || body.shape;
  const wall = sizeOr(f.thickness, 1, 'thickness');
  // A wall of 2 goes 2 outwards for outside, 1 for center, and 0 for inside or when no direction
  // is given; the rest goes inwards.
  const outwards = { outside: wall, center: wall / 2 }[f.direction as string] ?? 0;
  // A copy with the same key, so the merged shape serves for picking while the real record stays
  // as it is until changeAll finds it by that key.
  const home = { ...body, shape };
  // The copy must stand in for its record here as well, or faces would be looked up on the
  // unmerged shape.
  const kin = kinOf(bodies, body).map(one => (one === body ? home : one));
  const opened = pickFaces(underWall(f.faces, shape, outwards), home, kin);
  for (const [one, open] of opened) tellFull(one, open);
  const reach = { inwards: wall - outwards, outwards };
  // Taken before changeAll puts the new shapes in place, and kept by key because the copy is not
  // the record that sits in bodies.
  const before = new Map([...opened].map(([{ key, shape }, open]) => [key, { shape, open }]));
  changeAll(bodies, opened, (one, open) => {
    const made = hollow(one.shape, open, reach);
    // Neither of these checks stops the hollowing; the shape is used as made and the user is told.
    if (staysShut(open, made, reach)) warn(SHUT);
    if (hasSharpOutside(one.shape, open, made, reach)) warn(SHARP);
    return made;
  });
  for (const { key, shape } of bodies) {
    const was = before.get(key);
    if (was) callAfterSkin(shape, was.shape, was.open, reach);
  }
});

const SHARP =
  'The outer edges of this wall are sharp — round ones, as a wall outside mostly has, do not work out here';

const SHUT =
  'The wall is so thick that it closes over a face that was to be open — try a thinner wall, or pick the faces beside it too';

/** Of a body in loose pieces, only those with an open face are hollowed out. */
function tellFull(body: BodyRecord, open: KernelShape[]): void {
  const pieces = solidsOf(body.shape);
  // Faces are compared as objects, so the open ones must stem from this same shape. With three
  // pieces and one open face, two count as full.
  const full = pieces.filter(piece => !facesOf(piece).some(face => open.includes(face))).length;
  if (open.length && full && pieces.length > 1)
    warn(
      `${calledBody(body)} is in ${pieces.length} pieces that do not hang together. ${full} of them ${full > 1 ? 'have' : 'has'} no open face and ${full > 1 ? 'stay' : 'stays'} full`,
    );
}

/** All of them, or none where one cannot be changed. */
function changeAll(
  bodies: BodyRecord[],
  picked: Map<BodyRecord, KernelShape[]>,
  change: (body: BodyRecord, faces: KernelShape[]) => KernelShape,
): void {
  // Every new shape is made before the first is stored, so an error thrown by a change leaves all
  // bodies as they were.
  const changed = [...picked].map(([body, faces]) => ({ key: body.key, shape: change(body, faces) }));
  for (const { key, shape } of changed) existingBody(bodies, key).shape = shape;
}

/** Faces picked while a preview showed the wall outside them: those points lie that much too far out. */
function underWall(selection: Selection, shape: KernelShape, out: number): Selection {
  if (!out || !Array.isArray(selection)) return selection;
  return selection.map((p: Vec3) => {
    // A point that already lies on a face is kept, so picks made without the preview do not move.
    if (!facesNear(shape, p, 0.001).next().done) return p;
    for (const face of facesNear(shape, p, out + 0.001)) {
      const under = surfacePoint(face, p);
      // Stepping back out from the face must land on the pick. With out at 2 and a face at height
      // 10, a pick at 12 fits; one at 11.5 is within reach but misses by 0.5.
      if (!near3(add(under, scale(normalAt(face, under), out)), p, 1e-3)) continue;
      // Notes the old and new place of the pick as copies; without a current evaluation nothing is
      // noted.
      evaluation.CUR?.remap.push([[...p], [...under]]);
      return under;
    }
    return p;
  });
}

describeFeature('draft', { wholeFaces: true });
feature('draft', (f, bodies, _sketches, _ctx, resolve) => {
  const faces = f.faces ?? [];
  const body = bodyWithFaces(bodies, faces, f.body);
  if (!body) throw notThere(f.body, 'No body');
  const angle = Number(f.angle) || 0;
  if (!angle) throw new Error('Angle is zero');
  const onFace = { field: 'plane', isPick: f.onFaces };
  const neutral = onItsFace(resolve.planeOf(f.plane ?? 'XY'), f, onFace, bodies, 'plane');
  if (!faces.length) warn('No face is picked — nothing was tilted');
  else
    changeAll(bodies, pickFaces(faces, body, kinOf(bodies, body)), ({ shape }, tilted) => {
      // A share of 0.75 of 10 degrees tilts by 7.5, or by -7.5 when flipped. Each call starts from
      // the untouched shape.
      const by = (share: number) => draft(shape, tilted, share * (f.flip ? -angle : angle), neutral);
      return orElse(
        () => by(1),
        () => {
          // The smaller shares are tried only once the full angle has failed, and only to word the
          // message; their results are thrown away.
          throw new Error(reasonFor(share => !!attempt(() => by(share))));
        },
      );
    });
});

/** Why faces cannot be tilted by an angle, told by whether they can by a share of it. */
function reasonFor(fits: (share: number) => boolean): string {
  // If 20 degrees fail, 15 are tried, then 10, then 5; the first that fits is suggested.
  const share = SHARES.find(([share]) => fits(share));
  if (share)
    return `The faces do not fit with so much draft — try a smaller angle, such as ${share[1]} of it`;
  // A hundredth of the angle tells a tilt that is merely too large from faces that take none at
  // all.
  return fits(0.01)
    ? 'The faces do not fit with so much draft — try a much smaller angle'
    : 'These faces cannot be tilted — pick those that run along the pull direction, each with the rounds beside it';
}
/**
 * Largest first, since the search stops at the first share that fits.
 */
const SHARES: [number, string][] = [[0.75, 'three quarters'], [0.5, 'half'], [0.25, 'a quarter']]; // biome-ignore format: pairs
