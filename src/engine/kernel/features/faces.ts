// Faces pushed, opened and tilted.
import { scale } from '../../../base/vec';
import { applyOp } from '../bodies';
import { warn } from '../evaluation';
import { draft, extrude, facesOf, fuse, normalAt, shell } from '../occt';
import { bodyWithFaces, facePredicate, findFaceAt, type Selection } from '../picks';
import type { KernelShape } from '../types';
import { feature } from './registry';

feature('presspull', (f, bodies) => {
  const found = findFaceAt(bodies, f.face?.p);
  if (!found) throw new Error('Face not found');
  const distance = Number(f.distance) || 0;
  if (Math.abs(distance) < 1e-6) throw new Error('Distance is zero');
  const { body, face, point } = found;
  const slab = extrude(face, scale(normalAt(face, point), distance));
  if (distance > 0) body.shape = fuse([body.shape, slab]);
  else applyOp(bodies, slab, 'cut', f.id, { targets: [body.key] });
});

feature('shell', (f, bodies) => {
  const body = bodyWithFaces(bodies, f.faces, f.body);
  if (!body) throw new Error('No body');
  const { shape } = body;
  const open = chosenFaces(f.faces, shape);
  const wall = Number(f.thickness) || 1;
  if (f.direction === 'center')
    body.shape = fuse([shell(shape, open, wall / 2), shell(shape, open, -wall / 2)]);
  else body.shape = shell(shape, open, f.direction === 'outside' ? -wall : wall);
});

feature('draft', (f, bodies, _sketches, _ctx, resolve) => {
  const faces = f.faces ?? [];
  const body = bodyWithFaces(bodies, faces, f.body);
  if (!body) throw new Error('No body');
  const angle = Number(f.angle) || 0;
  if (!angle) throw new Error('Angle is zero');
  const tilted = chosenFaces(faces, body.shape);
  if (!tilted.length) warn('No face is picked — nothing was tilted');
  else body.shape = draft(body.shape, tilted, f.flip ? -angle : angle, resolve.planeOf(f.plane ?? 'XY'));
});

/** The faces of a selection. Only an empty list may choose none. */
function chosenFaces(selection: Selection, shape: KernelShape): readonly KernelShape[] {
  const faces = facesOf(shape).filter(facePredicate(selection, shape));
  if (!faces.length && !(Array.isArray(selection) && !selection.length))
    throw new Error('The picked faces are no longer there — edit this feature and pick them again');
  return faces;
}
