// The sides of a mesh have no names. Where some of its corners are tells where it has gone, also once it was worked on.
import { m4Inverse, m4Mul, m4Pt, type Mat4, type Vec3 } from '../../../../base/vec';
import { placeOf } from '../../bodies/carry';
import { evaluation } from '../../evaluation';
import { meshOf } from '../../occt';
import type { BodyRecord, KernelShape } from '../../types';

type Marks = Record<string, Vec3>;

/** Of solids that were meshes before something was done to them. */
const handedOn = new WeakMap<KernelShape, Marks>();

export const keyOf = (shape: KernelShape): string | undefined =>
  evaluation.bodies.find(body => body.shape === shape)?.key;

export function marksOfMesh(shape: KernelShape): Marks | undefined {
  const mesh = meshOf(shape);
  if (!mesh) return handedOn.get(shape) ?? marksAtWork(shape);
  const count = mesh.pos.length / 3;
  const some = [0, 0.23, 0.46, 0.71, 0.99].map(share => Math.floor(share * count));
  return Object.fromEntries(
    some.map(i => [`${count}.${i}`, [...mesh.pos.subarray(3 * i, 3 * i + 3)] as Vec3]),
  );
}

/** Halfway through a feature, a body has a shape that nothing is known of. Most designs have no mesh to look for. */
const marksAtWork = (shape: KernelShape): Marks | undefined =>
  evaluation.marks.size ? evaluation.marks.get(keyOf(shape) ?? '') : undefined;

/** Notes them before a feature. What it gives hands them on to what the feature has made of the meshes. */
export function marksKept(bodies: readonly BodyRecord[]): () => void {
  const all = bodies.flatMap(body => {
    const marks = marksOfMesh(body.shape);
    return marks ? [{ ...body, marks }] : [];
  });
  const were = new Map(all.map(body => [body.key, body]));
  evaluation.marks = new Map(all.map(({ key, marks }) => [key, marks]));
  return () => {
    for (const body of were.size ? bodies : []) {
      const own = were.get(body.key) ?? (body.piece && were.get(body.from!));
      if (meshOf(body.shape) || own?.shape === body.shape) continue;
      const move = own && m4Mul(placeOf(body), m4Inverse(placeOf(own)));
      const taken = (body.took ?? []).flatMap(key => were.get(key) ?? []).map(({ marks }) => marks);
      const parts = [...(own ? [moved(own.marks, move!)] : []), ...taken];
      if (parts.length) handedOn.set(body.shape, together(parts));
    }
  };
}

/** Also to a copy, which lies elsewhere. */
export function copyMarks(source: KernelShape, copy: KernelShape, m: Mat4): void {
  const marks = meshOf(copy) ? undefined : marksOfMesh(source);
  if (marks) handedOn.set(copy, moved(marks, m));
}

const moved = (marks: Marks, move: Mat4): Marks =>
  Object.fromEntries(Object.entries(marks).map(([name, p]) => [name, m4Pt(move, p)]));

/** Two meshes that are alike have marks of the same names. */
const together = (parts: Marks[]): Marks =>
  Object.fromEntries(
    parts.flatMap((marks, i) => Object.entries(marks).map(([name, p]) => [i ? `${name}/${i}` : name, p])),
  );
