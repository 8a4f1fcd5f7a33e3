// Bodies moved, aligned, mirrored and copied as a whole.
import {
  isIdentity,
  m4I,
  m4Dir,
  m4Inverse,
  m4Mirror,
  m4Mul,
  m4Move,
  m4Pt,
  m4Rot,
  type Mat4,
  mid,
  norm,
  sub,
  type Vec3,
} from '../../../../base/vec';
import { asAtFirst, copyBends } from '../../../sheetmetal/context';
import { copyOfBody, existingBody, findBody, ledAlong, ledSince, repeatBars } from '../../bodies';
import { calledBody, nextBodyName, warn } from '../../evaluation';
import { bounds, moved, solidsOf, tagCopy } from '../../occt';
import { copyMarks, isOnModel, wasFollowed } from '../../picks';
import type { BodyRecord, FeatureRecord, KernelShape, RegenContext } from '../../types';
import type { AxisRef, PlaneRef, PointRef } from '../../references';
import { moveBodies } from '../assembly/components';
import { feature } from '../registry';
import { imageOf, withImage } from './with-image';

declare module '../../types' {
  interface FeatureFields {
    move: {
      /** Bodies that go the same way. Only older designs have them. */
      others?: string[];
      t?: Vec3;
      rx?: number;
      ry?: number;
      rz?: number;
      pivot?: Vec3;
      raxis?: AxisRef;
      rangle?: number;
      copy?: boolean;
      carries?: boolean;
      /**
       * It keeps a part where it was seen when a position was captured, until the next one is. Several such moves
       * belong together.
       */
      captured?: 'more' | 'last';
    };
    mirror: { plane?: PlaneRef; origin?: Vec3; join?: boolean };
    align: { from: PointRef; to: PointRef; carries?: boolean };
  }
}

/** Turns about the pivot, then about an axis of its own, then the way. */
feature('move', (f, bodies, _sketches, ctx, resolve) => {
  const body = existingBody(bodies, f.body);
  const others = (f.others ?? []).flatMap(key => findBody(bodies, key) ?? []);
  const way = f.carries ? ledSince(body) : m4I();
  const back = m4Inverse(way);
  const first = asAtFirst(f, body, ctx);
  const before = isIdentity(way) ? first : moved(first, back);
  const followed = (field: string) => (f.captured ? undefined : unlessLed(way, field));
  // What goes with the model is where that is now; the rest of the record is as the body was before.
  const then = (field: string) => (isOnModel(field) ? back : m4I());
  const given = f.pivot && resolve.pointOf(f.pivot, followed('pivot'), { first: [body] });
  const all = [before, ...others.map(({ shape }) => (isIdentity(way) ? shape : moved(shape, back)))];
  const pivot = given ? m4Pt(then('pivot'), given) : middleOf(all);
  let m = m4I();
  const turn = (degrees: unknown, o: Vec3, d: Vec3) => {
    if (Number(degrees)) m = m4Mul(m4Rot(Number(degrees), o, d), m);
  };
  turn(f.rz, pivot, [0, 0, 1]);
  turn(f.rx, pivot, [1, 0, 0]);
  turn(f.ry, pivot, [0, 1, 0]);
  if (f.raxis && f.rangle) {
    const { o, d } = resolve.axisOf(f.raxis, followed('raxis'));
    turn(f.rangle, m4Pt(then('raxis'), o), m4Dir(then('raxis'), d));
  }
  m = m4Mul(m4Move(f.t ?? [0, 0, 0]), m);
  const now = isIdentity(way) ? m : ledAlong(way, m);
  if (!f.copy) return moveBodies(f, [body, ...others], { m: now, given: m }, bodies, ctx);
  for (const [i, source] of [body, ...others].entries()) {
    const id = i ? `${f.id}:${i}` : f.id;
    addCopy(bodies, { ...f, id }, source, tagCopy(moved(source.shape, now), '', 1), now, ctx);
  }
});

/** Of the box around some shapes. */
function middleOf(shapes: KernelShape[]): Vec3 {
  const corners = shapes.flatMap(shape => bounds(shape));
  const [low, high] = [Math.min, Math.max].map(end => [0, 1, 2].map(i => end(...corners.map(p => p[i]))));
  return mid(low as Vec3, high as Vec3);
}

feature('align', (f, bodies, _sketches, ctx, resolve) => {
  const body = existingBody(bodies, f.body);
  const isPlain = f.carries && Array.isArray(f.from) && Array.isArray(f.to);
  const way = isPlain ? ledSince(body) : m4I();
  const from = resolve.pointOf(f.from, unlessLed(way, 'from'), { only: [body] });
  // From anywhere else, the two points tell no more than a way.
  const isHeld = isOnModel('from') || !Array.isArray(f.from);
  const first = bodies.filter(one => one !== body);
  const m = m4Move(sub(resolve.pointOf(f.to, isHeld ? 'to' : undefined, { first }), from));
  moveBodies(f, [body], { m: isHeld ? m : ledAlong(way, m), given: m }, bodies, ctx);
});

feature('mirror', (f, bodies, _sketches, ctx, resolve) => {
  const body = existingBody(bodies, f.body);
  const ref = f.plane ?? 'YZ';
  const { o, n } = resolve.planeOf(ref, 'plane');
  // A world plane is named without its place.
  const isPlaced = typeof ref === 'object' || Object.hasOwn(ctx.planes, ref);
  const through = isPlaced ? o : (f.origin ?? o);
  const m = m4Mirror(through, norm(n));
  if (f.join) {
    joinImage(body, through, n);
    copyBends(ctx, body.key, body.key, m);
  } else addCopy(bodies, f, body, imageOf(body.shape, through, n), m, ctx);
});

function joinImage(body: BodyRecord, through: Vec3, n: Vec3): void {
  const before = solidsOf(body.shape).length;
  const { shape, isAlike } = withImage(body.shape, through, n);
  body.shape = shape;
  if (!isAlike) repeatBars(body, 2);
  if (isAlike)
    warn(
      `${calledBody(body)} is alike on both sides of this plane, so its mirror image adds nothing — choose a plane beside it to make it longer`,
    );
  const pieces = solidsOf(shape).length;
  if (before && pieces === 2 * before)
    warn(
      `${calledBody(body)} does not reach its mirror image — they are one body in ${pieces} pieces that do not hang together`,
    );
}

/** What has gone along with a body that joints have put elsewhere is not looked for on the model as it is now. */
export const unlessLed = (way: Mat4, field: string): string | undefined =>
  isIdentity(way) || wasFollowed(field) ? field : undefined;

function addCopy(
  bodies: BodyRecord[],
  { id: key }: FeatureRecord,
  source: BodyRecord,
  shape: KernelShape,
  m: Mat4,
  ctx: RegenContext,
): void {
  bodies.push(copyOfBody(source, { key, name: nextBodyName(), shape, comp: source.comp }));
  copyMarks(source.shape, shape, m);
  copyBends(ctx, source.key, key, m);
}
