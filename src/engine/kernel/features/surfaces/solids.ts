// From surfaces to solids, by giving them a thickness or by sewing them up, and back.
import { applyOp, existingBody, lastingNumbers } from '../../bodies';
import { nextBodyName, sizeOr, warn } from '../../evaluation';
import {
  facesOf,
  freeEdges,
  hollowedOut,
  partsOf,
  runsThroughItself,
  sew,
  shellOf,
  solidOf,
  volume,
} from '../../occt';
import { unite } from '../../profiles';
import type { BodyRecord, KernelShape } from '../../types';
import { pickedBodies } from '../picked';
import { feature } from '../registry';
import { SEAM } from './edges';
import { type Range, wallOn } from './walls';

declare module '../../types' {
  interface FeatureFields {
    thicken: { bodies?: string[]; thickness?: number; symmetric?: boolean; keep?: boolean };
    stitch: { bodies?: string[] };
    unstitch: { body?: string | null };
  }
}

/** Every surface body where none is named. */
function targetsIn(bodies: BodyRecord[], names: string[] | undefined, none: string): BodyRecord[] {
  const targets = names?.length ? pickedBodies(bodies, names, none) : bodies.filter(body => body.surface);
  if (!targets.length) throw new Error(none);
  return targets;
}

/**
 * Changes the list in place, since the callers push to that same array afterwards. Each body has
 * to be in it: for one that is not, indexOf gives -1 and splice would take away the last body
 * instead.
 */
function takeOut(bodies: BodyRecord[], gone: BodyRecord[]): void {
  for (const body of gone) bodies.splice(bodies.indexOf(body), 1);
}

feature('thicken', (f, bodies) => {
  const named = f.bodies ?? (f.body ? [f.body] : []);
  const targets = targetsIn(bodies, named, 'Select a surface body to thicken');
  const thickness = sizeOr(f.thickness, 1, 'thickness');
  // Both numbers are distances along the normal. A thickness of 2 gives [0, 2], or [1, -1] when
  // symmetric, and a negative one lands on the other side.
  const range: Range = f.symmetric ? [thickness / 2, -thickness / 2] : [0, thickness];
  const solid = unite(targets.flatMap(({ shape }) => sheetsOf(shape).map(sheet => wallOn(sheet, range))));
  // The surfaces take no part in the boolean, and stay where it fails.
  const others = bodies.filter(body => !targets.includes(body));
  applyOp(others, solid, f.op ?? 'new', f.id);
  const kept = bodies.filter(body => (targets.includes(body) ? f.keep : others.includes(body)));
  // kept holds the old bodies in their old order, less those that the boolean took out of others.
  // The Set then adds what the boolean put in, without listing a body twice.
  bodies.splice(0, bodies.length, ...new Set([...kept, ...others]));
});

/** The parts of a surface that hang together. */
function sheetsOf(shape: KernelShape): KernelShape[] {
  const shells = partsOf(shape, 'shell');
  // Faces are compared by identity, so both calls of facesOf have to hand out the same object for
  // a face. Otherwise it would be listed within its shell and once more alone.
  const inShell = new Set(shells.flatMap(facesOf));
  return [...shells, ...facesOf(shape).filter(face => !inShell.has(face))];
}

feature('stitch', (f, bodies) => {
  const targets = targetsIn(bodies, f.bodies, 'Select surface bodies to stitch');
  const sewn = sew(
    targets.flatMap(({ shape }) => facesOf(shape)),
    SEAM,
  );
  // One open sheet is enough to leave the whole result a surface: six faces of a cube sew into one
  // shut sheet and become a solid, five do not.
  const sheets = sheetsOf(sewn);
  // The kernel gives an open sheet some volume or other, so that tells nothing.
  const solids = sheets.every(isShut) ? sheets.map(sheet => solidOf([shellOf([sheet])])) : [];
  if (!solids.length && sheets.length > 1) warn('The surfaces do not all meet');
  takeOut(bodies, targets);
  // With no solids the shape is undefined, and the sewn sheet itself is pushed as a surface below.
  const shape = solids.length > 1 ? hollowedOut(solids) : solids[0];
  if (solids.length > 1 && runsThroughItself(shape))
    warn('The surfaces run through each other — trim them where they cross, then stitch them');
  bodies.push({ key: f.id, name: nextBodyName(), ...(shape ? { shape } : { shape: sewn, surface: true }) });
});

const isShut = (sheet: KernelShape): boolean => !freeEdges(sheet).length && Math.abs(volume(sheet)) > 1e-6;

feature('unstitch', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  if (body.shape.faceted?.dense) throw new Error('The mesh has too many faces to unstitch — reduce it first');
  const faces = facesOf(body.shape);
  // numbers[k] belongs to faces[k] and ends the key by which later features name the piece, such
  // as u:0 for a feature u.
  const numbers = lastingNumbers(f, faces, body);
  takeOut(bodies, [body]);
  for (const [k, shape] of faces.entries())
    bodies.push({
      key: `${f.id}:${numbers[k]}`,
      name: nextBodyName(),
      shape,
      surface: true,
      from: body.key,
      piece: true,
      ...(body.comp && { comp: body.comp }),
    });
});
