// Bodies hollowed out, and opened at the faces that were picked.
import { add, near3, scale, type Vec3 } from '../../../../../base/vec';
import { kinOf } from '../../../bodies';
import { calledBody, evaluation, keepInRecord, sizeOr, warn } from '../../../evaluation';
import { notThere } from '../../../missing';
import {
  attempt,
  callAfterSkin,
  callBySides,
  facesOf,
  hasSharpOutside,
  mergeFaces,
  normalAt,
  solidsOf,
  staysShut,
  surfacePoint,
  withWholeSides,
} from '../../../occt';
import { bodyWithFaces, facesNear, pickFaces, type Selection } from '../../../picks';
import type { BodyRecord, KernelShape, Picked } from '../../../types';
import { describeFeature, feature } from '../../registry';
import { changeAll } from '../change-all';
import { hollow } from './hollow';

declare module '../../../types' {
  interface FeatureFields {
    shell: {
      faces?: Picked;
      thickness: number;
      direction?: 'inside' | 'outside' | 'center';
      /** Its faces are called after the side that they are on. Older walls outside lack this. */
      bySides?: boolean;
      /** A fine mesh has whole sides, and its wall in seconds or not at all. Older records lack this, and stay as they are. */
      isQuick?: boolean;
    };
  }
}

describeFeature('shell', { numbers: ['thickness'], wholeFaces: true });
feature('shell', (f, bodies) => {
  const body = bodyWithFaces(bodies, f.faces, f.body);
  if (!body) throw notThere(f.body, 'No body');
  // Triangles that lie in one plane are one wall, and open as one.
  const merge = () => (f.isQuick && withWholeSides(body.shape)) || mergeFaces(body.shape);
  const shape = (body.shape.faceted && attempt(merge)) || body.shape;
  const wall = sizeOr(f.thickness, 1, 'thickness');
  const outwards = { outside: wall, center: wall / 2 }[f.direction as string] ?? 0;
  const home = { ...body, shape };
  const kin = kinOf(bodies, body).map(one => (one === body ? home : one));
  const opened = pickFaces(underWall(f.faces, shape, outwards), home, kin);
  for (const [one, open] of opened) tellFull(one, open);
  const reach = { inwards: wall - outwards, outwards };
  const before = new Map([...opened].map(([{ key, shape }, open]) => [key, { shape, open }]));
  const isBySides = f.bySides || !f.refs || !outwards;
  changeAll(bodies, opened, (one, open) => {
    const made = hollow(one.shape, open, reach, f.isQuick);
    if (staysShut(open, made, reach)) warn(SHUT);
    if (hasSharpOutside(one.shape, open, made, reach)) warn(SHARP);
    return made;
  });
  for (const { key, shape } of bodies) {
    const was = before.get(key);
    if (!was) continue;
    callAfterSkin(shape, was.shape, was.open, reach);
    if (isBySides) callBySides(shape, was.shape, was.open);
  }
  if (isBySides) keepInRecord(f, { bySides: true });
});

const SHARP =
  'The outer edges of this wall are sharp — round ones, as a wall outside mostly has, do not work out here';

const SHUT =
  'The wall is so thick that it closes over a face that was to be open — try a thinner wall, or pick the faces beside it too';

/** Of a body in loose pieces, only those with an open face are hollowed out. */
function tellFull(body: BodyRecord, open: KernelShape[]): void {
  const pieces = solidsOf(body.shape);
  const full = pieces.filter(piece => !facesOf(piece).some(face => open.includes(face))).length;
  if (open.length && full && pieces.length > 1)
    warn(
      `${calledBody(body)} is in ${pieces.length} pieces that do not hang together. ${full} of them ${full > 1 ? 'have' : 'has'} no open face and ${full > 1 ? 'stay' : 'stays'} full`,
    );
}

/** Faces picked while a preview showed the wall outside them: those points lie that much too far out. */
function underWall(selection: Selection, shape: KernelShape, out: number): Selection {
  if (!out || !Array.isArray(selection)) return selection;
  return selection.map((p: Vec3) => {
    if (!facesNear(shape, p, 0.001).next().done) return p;
    for (const face of facesNear(shape, p, out + 0.001)) {
      const under = surfacePoint(face, p);
      if (!near3(add(under, scale(normalAt(face, under), out)), p, 1e-3)) continue;
      evaluation.CUR?.remap.push([[...p], [...under]]);
      return under;
    }
    return p;
  });
}
