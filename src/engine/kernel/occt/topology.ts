// Shapes as the rest of the program holds them, and the parts that they are made of.
import type { TopoDS_Shape } from 'replicad-opencascadejs';
import type { KernelShape } from '../types';
import { oc, R } from './kernel';

export type ShapeKind = 'vertex' | 'edge' | 'wire' | 'face' | 'shell' | 'solid' | 'compsolid' | 'compound';
export type PartKind = 'vertex' | 'edge' | 'wire' | 'face' | 'shell' | 'solid';

/** A raw kernel shape as one that frees itself. The raw handle is deleted. */
export function wrap(raw: TopoDS_Shape): KernelShape {
  const shape = R.cast(raw);
  raw.delete();
  return shape;
}

/** Another handle on the same geometry, for calls that delete what they are given. Faces keep their hashes. */
export const copyOf = (shape: KernelShape): KernelShape => shape.clone();

export const hashOf = (shape: KernelShape): number => shape.hashCode;
export const sameShape = (a: KernelShape, b: KernelShape): boolean => a.wrapped.IsSame(b.wrapped);

export function kindOf(shape: KernelShape): ShapeKind {
  const t = oc().TopAbs_ShapeEnum;
  switch (shape.wrapped.ShapeType()) {
    case t.TopAbs_COMPOUND:
      return 'compound';
    case t.TopAbs_COMPSOLID:
      return 'compsolid';
    case t.TopAbs_SOLID:
      return 'solid';
    case t.TopAbs_SHELL:
      return 'shell';
    case t.TopAbs_FACE:
      return 'face';
    case t.TopAbs_WIRE:
      return 'wire';
    case t.TopAbs_EDGE:
      return 'edge';
    default:
      return 'vertex';
  }
}

const known = new WeakMap<KernelShape, Partial<Record<PartKind, readonly KernelShape[]>>>();

/** The parts of one kind, each once, in the kernel's order. Remembered with the shape: do not consume them. */
export function partsOf(shape: KernelShape, kind: PartKind): readonly KernelShape[] {
  let lists = known.get(shape);
  if (!lists) known.set(shape, (lists = {}));
  return (lists[kind] ??= explore(shape, kind));
}
export const facesOf = (shape: KernelShape) => partsOf(shape, 'face');
export const edgesOf = (shape: KernelShape) => partsOf(shape, 'edge');
export const wiresOf = (shape: KernelShape) => partsOf(shape, 'wire');
export const solidsOf = (shape: KernelShape) => partsOf(shape, 'solid');

function explore(shape: KernelShape, kind: PartKind): KernelShape[] {
  const k = oc();
  const t = k.TopAbs_ShapeEnum;
  const type = {
    vertex: t.TopAbs_VERTEX,
    edge: t.TopAbs_EDGE,
    wire: t.TopAbs_WIRE,
    face: t.TopAbs_FACE,
    shell: t.TopAbs_SHELL,
    solid: t.TopAbs_SOLID,
  }[kind];
  const explorer = new k.TopExp_Explorer(shape.wrapped, type, t.TopAbs_SHAPE);
  // An edge is met once for each face that it borders.
  const seen = new Map<number, TopoDS_Shape[]>();
  const found: KernelShape[] = [];
  for (; explorer.More(); explorer.Next()) {
    const part = explorer.Current();
    const hash = k.ReplicadShapeHasher.HashCode(part, R.HASH_CODE_MAX);
    const alike = seen.get(hash);
    if (alike?.some(other => other.IsSame(part))) {
      part.delete();
      continue;
    }
    const wrapped = wrap(part);
    if (alike) alike.push(wrapped.wrapped);
    else seen.set(hash, [wrapped.wrapped]);
    found.push(wrapped);
  }
  explorer.delete();
  return found;
}

/** A copy of each solid when there are several, else the shape itself. */
export function solidsIn(shape: KernelShape): KernelShape[] {
  const solids = solidsOf(shape);
  return solids.length > 1 ? solids.map(copyOf) : [shape];
}
