// Edges put together to closed outlines on a face.
import { inPoly, polyArea } from '../../../../base/polygon';
import type { Vec2 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { giveOrigins, isNamed, originsOf } from '../names';
import { KernelFailure, oc, scoped } from '../runtime';
import { wrap } from '../shape';

/** An edge with the area on its left. */
export interface Piece {
  from: KernelShape;
  to: KernelShape;
  edge: KernelShape;
  /** Points along it, but for the last one. */
  path: Vec2[];
}

export interface Loop {
  edges: KernelShape[];
  outline: Vec2[];
}

export function loopsOf(pieces: readonly Piece[]): Loop[] {
  const from = new Map(pieces.map(piece => [piece.from, piece]));
  if (from.size < pieces.length) throw new KernelFailure('outlines touch');
  const loops: Loop[] = [];
  for (const start of pieces) {
    if (!from.has(start.from)) continue;
    const ring: Piece[] = [];
    for (let at = start.from; from.has(at); ) {
      const piece = from.get(at)!;
      from.delete(at);
      ring.push(piece);
      at = piece.to;
    }
    if (ring.at(-1)!.to !== start.from) throw new KernelFailure('an outline does not close');
    loops.push({ edges: ring.map(({ edge }) => edge), outline: ring.flatMap(({ path }) => path) });
  }
  return loops;
}

/** The smallest of the loops around another one. */
export const innermostAround = <T extends Pick<Loop, 'outline'>>(
  loops: readonly T[],
  inner: Loop,
): T | undefined =>
  loops
    .filter(({ outline }) => inPoly(inner.outline[0], outline))
    .sort((a, b) => Math.abs(polyArea(a.outline)) - Math.abs(polyArea(b.outline)))[0];

/** The same surface within other outlines, with the same name. */
export const faceLike = (face: KernelShape, wires: readonly KernelShape[]): KernelShape =>
  scoped(keep => {
    const copy = face.wrapped.EmptyCopied();
    const builder = keep(new (oc().TopoDS_Builder)());
    for (const wire of wires) builder.Add(copy, wire.wrapped);
    const made = wrap(copy);
    if (isNamed(face)) giveOrigins(made, originsOf(face));
    return made;
  });

export const closedWire = (edges: readonly KernelShape[], turned = false): KernelShape =>
  scoped(keep => {
    const k = oc();
    const wire = new k.TopoDS_Wire();
    const builder = keep(new k.TopoDS_Builder());
    builder.MakeWire(wire);
    for (const edge of edges) builder.Add(wire, edge.wrapped);
    wire.Closed(true);
    return wrap(turned ? wire.Reversed() : wire);
  });
