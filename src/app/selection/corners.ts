// Edges that can be rounded or cut off. The line at which a round face closes is one to the kernel alone, and what borders
// on a round of the open dialog is there in its preview alone.
import { edgesOf, facesOf, hashOf, namesOf, seamIds } from '../../engine/kernel/occt';
import type { KernelShape } from '../../engine/kernel/types';
import { displayedBody } from '../display/displayed-body';
import { A } from '../state';
import type { PickFilter, SelectionItem } from './types';

interface Made {
  by: string;
  faces: ReadonlySet<number>;
  edges: ReadonlySet<number>;
}
const NOTHING: Made = { by: '', faces: new Set(), edges: new Set() };
const known = new WeakMap<KernelShape, Made>();

/** The faces that the feature of the open dialog has put in the place of edges, and the edges around them. */
export function madeHere(shape: KernelShape): Made {
  const by = A.cmd?.editId ?? A.cmd?.newId;
  if (!by || shape.faceted) return NOTHING;
  const before = known.get(shape);
  if (before?.by === by) return before;
  const faces = facesOf(shape).filter(face => namesOf(face).some(name => name.startsWith(`${by}.`)));
  const ids = (parts: KernelShape[]) => new Set(parts.map(hashOf));
  const made = { by, faces: ids(faces), edges: ids(faces.flatMap(edgesOf)) };
  known.set(shape, made);
  return made;
}

const isThere = (id: number, shape: KernelShape): boolean =>
  !seamIds(shape).has(id) && !madeHere(shape).edges.has(id);

export const isCorner: NonNullable<PickFilter['takes']> = (edge, body) => isThere(edge.id, body.shape);

export function isCornerItem(item: SelectionItem): boolean {
  if (item.kind !== 'edge') return false;
  const shape = displayedBody(item.body)?.shape;
  return !shape || item.id === null || isThere(item.id, shape);
}
