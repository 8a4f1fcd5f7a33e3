// Points and directions between lists of numbers and the kernel's own objects.
import type {
  NCollection_Array1_gp_Pnt,
  gp_Ax1,
  gp_Ax2,
  gp_Ax3,
  gp_Dir,
  gp_Pnt,
  gp_Trsf,
  gp_Vec,
} from 'replicad-opencascadejs';
import type { Mat4, Vec3 } from '../../../../base/vec';
import { type Keep, oc, scoped } from '../runtime';

interface Xyz {
  X(): number;
  Y(): number;
  Z(): number;
  delete(): void;
}

/** The numbers of a kernel point or vector, which is deleted. */
export function take(p: Xyz): Vec3 {
  const v: Vec3 = [p.X(), p.Y(), p.Z()];
  p.delete();
  return v;
}

export const pnt = ([x, y, z]: Vec3): gp_Pnt => new (oc().gp_Pnt)(x, y, z);
export const vec = ([x, y, z]: Vec3): gp_Vec => new (oc().gp_Vec)(x, y, z);
export const dir = ([x, y, z]: Vec3): gp_Dir => new (oc().gp_Dir)(x, y, z);

export function pointList(keep: Keep, points: readonly Vec3[]): NCollection_Array1_gp_Pnt {
  const list = keep(new (oc().NCollection_Array1_gp_Pnt)(1, points.length));
  points.forEach((p, i) => {
    list.SetValue(i + 1, keep(pnt(p)));
  });
  return list;
}

interface NumberList {
  Lower(): number;
  Length(): number;
  Value(index: number): number;
}
export const numbersOf = (list: NumberList): number[] =>
  Array.from({ length: list.Length() }, (_, i) => list.Value(list.Lower() + i));

export const axis = (keep: Keep, o: Vec3, d: Vec3): gp_Ax1 =>
  keep(new (oc().gp_Ax1)(keep(pnt(o)), keep(dir(d))));

export function frame2(keep: Keep, o: Vec3, n: Vec3, x?: Vec3): gp_Ax2 {
  const k = oc();
  return keep(
    x ? new k.gp_Ax2(keep(pnt(o)), keep(dir(n)), keep(dir(x))) : new k.gp_Ax2(keep(pnt(o)), keep(dir(n))),
  );
}

export const frame3 = (keep: Keep, o: Vec3, n: Vec3, x: Vec3): gp_Ax3 =>
  keep(new (oc().gp_Ax3)(keep(pnt(o)), keep(dir(n)), keep(dir(x))));

export function matrix(keep: Keep, m: Mat4): gp_Trsf {
  const t = keep(new (oc().gp_Trsf)());
  t.SetValues(m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8], m[9], m[10], m[11]);
  return t;
}

export { scoped };
