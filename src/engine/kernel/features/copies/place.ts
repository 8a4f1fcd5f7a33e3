// Bodies moved, aligned, mirrored and copied as a whole.
import {
  m4I,
  m4Mirror,
  m4Mul,
  m4Move,
  m4Rot,
  type Mat4,
  mid,
  norm,
  sub,
  type Vec3,
} from '../../../../base/vec';
import { copyBends } from '../../../sheetmetal/context';
import { carry, copyOfBody, existingBody } from '../../bodies';
import { nextBodyName } from '../../evaluation';
import { bounds, mirrored, moved, tagCopy } from '../../occt';
import { unite } from '../../profiles';
import type { BodyRecord, FeatureRecord, KernelShape, RegenContext } from '../../types';
import type { AxisRef, PointRef } from '../../references';
import { feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    move: {
      t?: Vec3;
      rx?: number;
      ry?: number;
      rz?: number;
      pivot?: Vec3;
      raxis?: AxisRef;
      rangle?: number;
      copy?: boolean;
    };
    mirror: { plane?: string | { o: Vec3; n: Vec3 }; origin?: Vec3; join?: boolean };
    align: { from: PointRef; to: PointRef };
  }
}

/** Turns about the pivot, then about an axis of its own, then the way. */
feature('move', (f, bodies, _sketches, ctx, resolve) => {
  const body = existingBody(bodies, f.body);
  const pivot: Vec3 = f.pivot ?? mid(...bounds(body.shape));
  let m = m4I();
  const turn = (degrees: unknown, o: Vec3, d: Vec3) => {
    if (Number(degrees)) m = m4Mul(m4Rot(Number(degrees), o, d), m);
  };
  turn(f.rz, pivot, [0, 0, 1]);
  turn(f.rx, pivot, [1, 0, 0]);
  turn(f.ry, pivot, [0, 1, 0]);
  if (f.raxis && f.rangle) {
    const { o, d } = resolve.axisOf(f.raxis);
    turn(f.rangle, o, d);
  }
  m = m4Mul(m4Move(f.t ?? [0, 0, 0]), m);
  if (f.copy) addCopy(bodies, f, body, tagCopy(moved(body.shape, m), '', 1), m, ctx);
  else carry(body, m);
});

feature('align', (f, bodies, _sketches, _ctx, resolve) => {
  const body = existingBody(bodies, f.body);
  carry(body, m4Move(sub(resolve.pointOf(f.to), resolve.pointOf(f.from))));
});

feature('mirror', (f, bodies, _sketches, ctx, resolve) => {
  const body = existingBody(bodies, f.body);
  const ref = f.plane ?? 'YZ';
  const { o, n } = resolve.planeOf(ref);
  // A world plane is named without its place.
  const isPlaced = typeof ref === 'object' || Object.hasOwn(ctx.planes, ref);
  const through = isPlaced ? o : (f.origin ?? o);
  const image = tagCopy(mirrored(body.shape, through, n), '', 1);
  if (f.join) body.shape = unite([body.shape, image]);
  else addCopy(bodies, f, body, image, m4Mirror(through, norm(n)), ctx);
});

function addCopy(
  bodies: BodyRecord[],
  { id: key }: FeatureRecord,
  source: BodyRecord,
  shape: KernelShape,
  m: Mat4,
  ctx: RegenContext,
): void {
  bodies.push(copyOfBody(source, { key, name: nextBodyName(), shape, comp: source.comp }));
  copyBends(ctx, source.key, key, m);
}
