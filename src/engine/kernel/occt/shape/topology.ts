// Shapes as the rest of the program holds them, and the parts that they are made of.
import type {
  NCollection_List_TopoDS_Shape,
  TopAbs_ShapeEnum,
  TopExp_Explorer,
  TopoDS_Shape,
} from 'replicad-opencascadejs';
import { addTo } from '../../../../base/maps';
import type { KernelShape } from '../../types';
import { type Keep, lasting, oc, onKernelReplaced, R } from '../runtime';

export type PartKind = 'vertex' | 'edge' | 'wire' | 'face' | 'shell' | 'solid';
export type ShapeKind = PartKind | 'compsolid' | 'compound';

/** A raw kernel shape as one that frees itself. The raw handle is deleted. */
export function wrap(raw: TopoDS_Shape): KernelShape {
  const shape = R.cast(raw);
  raw.delete();
  return shape;
}

/** Quicker where the kind is known. The raw handle stays the caller's. */
function wrapPart(raw: TopoDS_Shape, kind: PartKind): KernelShape {
  const { TopoDS } = oc();
  if (kind === 'edge') return new R.Edge(TopoDS.Edge(raw));
  if (kind === 'face') return new R.Face(TopoDS.Face(raw));
  if (kind === 'vertex') return new R.Vertex(TopoDS.Vertex(raw));
  if (kind === 'wire') return new R.Wire(TopoDS.Wire(raw));
  return R.cast(raw);
}

/** Another handle on the same geometry, for calls that delete what they are given. Faces keep their hashes. */
export const copyOf = (shape: KernelShape): KernelShape => shape.clone();

const hashes = new WeakMap<KernelShape, number>();

/** Valid within this session only: nothing stored may hold one. */
export function hashOf(shape: KernelShape): number {
  let hash = hashes.get(shape);
  if (hash === undefined) hashes.set(shape, (hash = shape.hashCode as number));
  return hash;
}
export const sameShape = (a: KernelShape, b: KernelShape): boolean => a === b || a.wrapped.IsSame(b.wrapped);

function typeOf(kind: ShapeKind): TopAbs_ShapeEnum {
  const t = oc().TopAbs_ShapeEnum;
  return {
    vertex: t.TopAbs_VERTEX,
    edge: t.TopAbs_EDGE,
    wire: t.TopAbs_WIRE,
    face: t.TopAbs_FACE,
    shell: t.TopAbs_SHELL,
    solid: t.TopAbs_SOLID,
    compsolid: t.TopAbs_COMPSOLID,
    compound: t.TopAbs_COMPOUND,
  }[kind];
}
export const isKind = (shape: KernelShape, kind: ShapeKind): boolean =>
  shape.faceted ? kind === kindOfMesh(shape) : shape.wrapped.ShapeType() === typeOf(kind);

function kindOfMesh(shape: KernelShape): ShapeKind {
  const [first] = solidsOf(shape);
  if (!first) return 'shell';
  return first === shape ? 'solid' : 'compound';
}

/** The parts of one kind, in the kernel's order, an edge once for each face that it borders. */
export function visit(shape: KernelShape, kind: PartKind, see: (part: TopoDS_Shape) => void): void {
  const { TopAbs_SHAPE } = oc().TopAbs_ShapeEnum;
  const { nothing, idle } = explorers();
  const explorer = idle.pop() ?? new (oc().TopExp_Explorer)();
  try {
    explorer.Init(shape.wrapped, typeOf(kind), TopAbs_SHAPE);
    for (; explorer.More(); explorer.Next()) {
      const part = explorer.Current();
      see(part);
      part.delete();
    }
  } catch (error) {
    explorer.delete();
    throw error;
  }
  // It lets go of the shape, and waits for the next one.
  explorer.Init(nothing, TopAbs_SHAPE, TopAbs_SHAPE);
  idle.push(explorer);
}

/** As many as ever worked within each other. */
const explorers = lasting(k => {
  const nothing = new k.TopoDS_Compound();
  new k.TopoDS_Builder().MakeCompound(nothing);
  return { nothing, idle: [] as TopExp_Explorer[] };
});

// Faces and edges that an operation left alone are the same objects before and after, so that what
// is known of them (box, surface, triangles) need not be worked out again.
const interned = new Map<number, WeakRef<KernelShape>[]>();
let sweepAt = 20_000;
onKernelReplaced(() => interned.clear());

function intern(raw: TopoDS_Shape, hash: number, kind: PartKind): KernelShape {
  const oriented = kind !== 'edge' && kind !== 'vertex';
  const alike = interned.get(hash);
  for (const ref of alike ?? []) {
    const shape = ref.deref();
    // Two faces see their common edge from either end; it is one edge all the same.
    if (shape && (oriented ? shape.wrapped.IsEqual(raw) : shape.wrapped.IsSame(raw))) return shape;
  }
  const shape = wrapPart(raw, kind);
  const ref = new WeakRef(shape);
  if (alike) alike.push(ref);
  else interned.set(hash, [ref]);
  if (interned.size > sweepAt) sweep();
  return shape;
}

/** The same faces seen from their other side. */
export const twinsOf = (part: KernelShape): KernelShape[] =>
  (interned.get(hashOf(part)) ?? []).flatMap(ref => {
    const other = ref.deref();
    return other && other !== part && other.wrapped.IsSame(part.wrapped) ? [other] : [];
  });

function sweep(): void {
  for (const [hash, refs] of interned) {
    const left = refs.filter(ref => ref.deref());
    if (left.length) interned.set(hash, left);
    else interned.delete(hash);
  }
  sweepAt = Math.max(20_000, 2 * interned.size);
}

const known = new WeakMap<KernelShape, Partial<Record<PartKind, readonly KernelShape[]>>>();

/** The parts of one kind, each once, in the kernel's order. They are shared: never give one to a call that uses it up. */
export function partsOf(shape: KernelShape, kind: PartKind): readonly KernelShape[] {
  let lists = known.get(shape);
  if (!lists) known.set(shape, (lists = {}));
  if (kind === 'edge' && !shape.faceted && shape instanceof R.Face) return (lists.edge ??= edgesAlong(shape));
  if (kind === 'edge' && hasOnlyFaces(shape))
    return (lists.edge ??= [...new Set(facesOf(shape).flatMap(edgesOf))]);
  return (lists[kind] ??= shape.faceted && kind === 'solid' ? shape.faceted.solids() : explore(shape, kind));
}

/** Faces are mostly known already, with what borders them. A solid may also hold loose edges. */
const hasOnlyFaces = (shape: KernelShape): boolean =>
  !shape.faceted &&
  (isKind(shape, 'shell') ||
    (isKind(shape, 'solid') && partsOf(shape, 'shell').length === shape.wrapped.NbChildren()));

export const facesOf = (shape: KernelShape) => partsOf(shape, 'face');
export const edgesOf = (shape: KernelShape) => partsOf(shape, 'edge');
export const wiresOf = (shape: KernelShape) => partsOf(shape, 'wire');
export const solidsOf = (shape: KernelShape) => partsOf(shape, 'solid');

const wires = new WeakMap<KernelShape, number>();

/** One more than a face has holes. */
export function wireCount(face: KernelShape): number {
  let count = wires.get(face);
  if (!count) wires.set(face, (count = face.wrapped.NbChildren() as number));
  return count;
}

export interface Border {
  edge: KernelShape;
  /** 1 where the face goes along the edge, -1 where it goes back, 0 for a line inside the face. */
  way: -1 | 0 | 1;
}
const borders = new WeakMap<KernelShape, readonly Border[]>();

/** Around a face, with the line at which it closes twice. */
export function bordersOf(face: KernelShape): readonly Border[] {
  if (!borders.has(face)) edgesAlong(face);
  return borders.get(face)!;
}

/** What borders a face is asked of it by many, so it is walked around once. */
function edgesAlong(face: KernelShape): KernelShape[] {
  const { TopAbs_FORWARD, TopAbs_REVERSED } = oc().TopAbs_Orientation;
  const around: Border[] = [];
  const edges = explore(face, 'edge', (edge, raw) => {
    const turn = raw.Orientation();
    around.push({ edge, way: turn === TopAbs_FORWARD ? 1 : turn === TopAbs_REVERSED ? -1 : 0 });
  });
  borders.set(face, around);
  return edges;
}

const sides = new WeakMap<KernelShape, Map<KernelShape, KernelShape[]>>();

/** The faces that meet at each edge: one at the rim of a sheet, and at the seam of a round face. */
export function facesByEdge(shape: KernelShape): ReadonlyMap<KernelShape, readonly KernelShape[]> {
  let around = sides.get(shape);
  if (!around) {
    sides.set(shape, (around = new Map()));
    for (const face of facesOf(shape)) for (const edge of edgesOf(face)) addTo(around, edge, face);
  }
  return around;
}

/** The part of a shape that the kernel means by a handle of its own. */
export function finder(shape: KernelShape, kind: PartKind): (raw: TopoDS_Shape) => KernelShape | undefined {
  const byHash = new Map<number, KernelShape[]>();
  for (const part of partsOf(shape, kind)) addTo(byHash, hashOf(part), part);
  return raw => {
    const hash = oc().ReplicadShapeHasher.HashCode(raw, R.HASH_CODE_MAX);
    return byHash.get(hash)?.find(part => part.wrapped.IsSame(raw));
  };
}

/** The hashes of the edges at which a surface ends. The seam of a round face is none of them. */
export function freeEdgeIds(shape: KernelShape): Set<number> {
  const uses = new Map<number, number>();
  visit(shape, 'edge', raw => {
    const hash = oc().ReplicadShapeHasher.HashCode(raw, R.HASH_CODE_MAX);
    uses.set(hash, (uses.get(hash) ?? 0) + 1);
  });
  return new Set([...uses.keys()].filter(hash => uses.get(hash) === 1));
}

const closing = new WeakMap<KernelShape, ReadonlySet<number>>();

/** The hashes of the lines at which round faces close: edges to the kernel alone. */
export function seamIds(shape: KernelShape): ReadonlySet<number> {
  let ids = closing.get(shape);
  if (ids) return ids;
  ids = new Set(shape.faceted ? [] : facesOf(shape).flatMap(seamIdsOfFace));
  closing.set(shape, ids);
  return ids;
}

const closingFace = new WeakMap<KernelShape, number[]>();

function seamIdsOfFace(face: KernelShape): number[] {
  let ids = closingFace.get(face);
  if (ids) return ids;
  // A line with the same face on either side is there twice.
  const all = bordersOf(face).map(({ edge }) => hashOf(edge));
  ids = all.filter((id, i) => all.indexOf(id) < i);
  closingFace.set(face, ids);
  return ids;
}

function explore(
  shape: KernelShape,
  kind: PartKind,
  see?: (part: KernelShape, raw: TopoDS_Shape) => void,
): KernelShape[] {
  const { ReplicadShapeHasher } = oc();
  const found = new Map<number, KernelShape | KernelShape[]>();
  const parts: KernelShape[] = [];
  visit(shape, kind, raw => {
    const hash = ReplicadShapeHasher.HashCode(raw, R.HASH_CODE_MAX);
    const alike = found.get(hash);
    const others = Array.isArray(alike) ? alike : alike ? [alike] : [];
    const again = others.find(other => other.wrapped.IsSame(raw));
    const part = again ?? intern(raw, hash, kind);
    see?.(part, raw);
    if (again) return;
    found.set(hash, alike ? [...others, part] : part);
    parts.push(part);
  });
  return parts;
}

/** A copy of each solid when there are several, else the shape itself. */
export function solidsIn(shape: KernelShape): KernelShape[] {
  const solids = solidsOf(shape);
  return solids.length > 1 ? solids.map(copyOf) : [shape];
}

/** One shape that holds several, whether they meet or not. */
export function compound(shapes: readonly KernelShape[]): KernelShape {
  const k = oc();
  const whole = new k.TopoDS_Compound();
  const builder = new k.TopoDS_Builder();
  builder.MakeCompound(whole);
  for (const shape of shapes) builder.Add(whole, shape.wrapped);
  builder.delete();
  return wrap(whole);
}

/** The kernel's own list of shapes. */
export function listOf(keep: Keep, shapes: readonly KernelShape[]): NCollection_List_TopoDS_Shape {
  const list = keep(new (oc().NCollection_List_TopoDS_Shape)());
  for (const shape of shapes) keep(list.Append(shape.wrapped));
  return list;
}

/** Out of the kernel's compounds of one thing, that thing. */
export function unpack(shape: KernelShape): KernelShape {
  if (!isKind(shape, 'compound') || shape.wrapped.NbChildren() !== 1) return shape;
  for (const kind of ['solid', 'shell', 'face', 'wire', 'edge'] as const) {
    const parts = partsOf(shape, kind);
    if (parts.length) return parts.length === 1 ? copyOf(parts[0]) : shape;
  }
  return shape;
}
