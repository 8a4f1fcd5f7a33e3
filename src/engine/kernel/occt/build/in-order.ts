// The kernel finds the faces of an offset by way of tables that are ordered by addresses in its memory, so they come in
// another order each time. Whatever is then cut, joined or looked up with them could end differently too.
import type { KernelShape } from '../../types';
import { compound, edgesOf, facesOf, isKind, isPole, partsOf, pointOnEdge, solidsOf, wrap } from '../shape';
import { oc, scoped } from '../runtime';
import { shellOf } from './sewing';

/** Askew, so that no two faces of an ordinary part are as far along it. */
const ALONG = [0.5371, 0.7193, 0.4408];

/** The same shape with its faces in an order that follows from where they are. */
export function inOrder(shape: KernelShape): KernelShape {
  const solids = isKind(shape, 'solid') ? [shape] : solidsOf(shape);
  const count = solids.reduce((sum, solid) => sum + facesOf(solid).length, 0);
  if (count && count === facesOf(shape).length) {
    const sorted = byPlace(solids).map(solidInOrder);
    return isKind(shape, 'solid') ? sorted[0] : compound(sorted);
  }
  return isKind(shape, 'shell') ? shellOf(byPlace(facesOf(shape))) : shape;
}

const solidInOrder = (solid: KernelShape): KernelShape =>
  scoped(keep => {
    const k = oc();
    const whole = new k.TopoDS_Solid();
    const builder = keep(new k.TopoDS_Builder());
    builder.MakeSolid(whole);
    for (const shell of byPlace(partsOf(solid, 'shell')))
      builder.Add(whole, shellOf(byPlace(facesOf(shell))).wrapped);
    return wrap(whole);
  });

function byPlace(parts: readonly KernelShape[]): KernelShape[] {
  if (parts.length === 1) return [...parts];
  const places = new Map(parts.map(part => [part, placeOf(part)]));
  return parts.toSorted((a, b) => places.get(a)! - places.get(b)!);
}

function placeOf(part: KernelShape): number {
  const edges = edgesOf(part).filter(edge => !isPole(edge));
  const along = edges.map(edge => pointOnEdge(edge, 0.5).reduce((sum, v, i) => sum + v * ALONG[i], 0));
  return along.sort((a, b) => a - b).reduce((sum, v) => sum + v, 0) / (edges.length || 1);
}
