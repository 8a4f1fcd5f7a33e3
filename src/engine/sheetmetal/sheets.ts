// Where a sheet comes from: the areas of a sketch, or a solid that is declared one.
import { roundTo } from '../../base/numbers';
import { dot, scale, sub } from '../../base/vec';
import { profileRegions } from '../arrange';
import { applyOp, existingBody } from '../kernel/bodies';
import { sketchOf } from '../kernel/features/sketched/sketch-based';
import { attempt, distanceTo, extrude, facesOf, isFlatFace, normalAt, planeOfFace } from '../kernel/occt';
import { facesNear, findFaceAt } from '../kernel/picks';
import { onPlane, regionDrawing, unite } from '../kernel/profiles';
import type { BodyRecord, BuiltSketch, KernelShape, RegenContext } from '../kernel/types';
import { markerOf, ruleOf, thicknessOf } from './context';
import type { ConvertFields, FlangeFields, Named, Ruled } from './records';

export function addSheet(
  f: Named & Ruled,
  shape: KernelShape,
  t: number,
  bodies: BodyRecord[],
  ctx: RegenContext,
): BodyRecord {
  const count = bodies.length;
  applyOp(bodies, shape, 'new', f.id);
  for (const body of bodies.slice(count)) body.sm = markerOf(t, ctx, f.rule);
  return bodies[count];
}

export function makeBaseFlange(
  f: Named & FlangeFields,
  bodies: BodyRecord[],
  sketches: Record<string, BuiltSketch>,
  ctx: RegenContext,
): void {
  const sketch = sketchOf(sketches, f.sketch);
  const regions = profileRegions(sketch, f);
  if (!regions.length) throw new Error('Draw a closed profile for the sheet');
  const t = thicknessOf(f, ruleOf(f, ctx));
  const along = scale(sketch.plane.n, f.flip ? -t : t);
  const pieces = regions.map(region => extrude(onPlane(regionDrawing(region), sketch.plane), along));
  addSheet(f, unite(pieces), t, bodies, ctx);
}

export function convertToSheet(f: ConvertFields, bodies: BodyRecord[], ctx: RegenContext): void {
  const body = existingBody(bodies, f.body);
  const t = thicknessOf({}, ruleOf(f, ctx));
  const measured = attempt(() => measuredThickness(f, body, t)) ?? t;
  body.sm = { ...markerOf(measured, ctx, f.rule)!, converted: true };
}

/** Of a plate that is not as thick as the rule says. A block is no plate, and keeps the rule's. */
function measuredThickness(f: ConvertFields, body: BodyRecord, t: number): number {
  const found = findFaceAt([body], f.face?.p);
  if (!found) return t;
  const n = normalAt(found.face, found.point);
  if (!facesNear(body.shape, sub(found.point, scale(n, t)), 0.001).next().done) return t;
  const behind = facesOf(body.shape)
    .filter(face => isFlatFace(face) && dot(planeOfFace(face).n, n) < 1e-6 - 1)
    .map(face => ({ face, gap: dot(sub(found.point, planeOfFace(face).o), n) }))
    .filter(({ face, gap }) => gap > 1e-6 && distanceTo(face, sub(found.point, scale(n, gap))) < 1e-3);
  const gap = Math.min(...behind.map(one => one.gap));
  return gap < 20 * t ? roundTo(gap, 4) : t;
}
