// Areas and curves of a sketch turned about an axis.
import { inSteps } from '../../../../base/numbers';
import { cross, dot, len, norm, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import { profileRegions } from '../../../arrange';
import type { ProfilePick } from '../../../sketchcore/types';
import { applyOp } from '../../bodies';
import { sizeOr } from '../../evaluation';
import { edgesOf, orElse, pointsOnEdge, revolve, volOf } from '../../occt';
import { planeY, toWorld } from '../../planes';
import { onPlane, profileOf, profilesOf, regionDrawing, unite } from '../../profiles';
import type { AxisRef } from '../../references';
import type { BuiltSketch, KernelShape, PlaneFrame, Resolvers } from '../../types';
import { facingOut } from '../outlines';
import { describeFeature, feature } from '../registry';
import { callByCurves } from '../side-names';
import { addSurface, sketchOf } from './sketch-based';

declare module '../../types' {
  interface FeatureFields {
    revolve: ProfilePick & {
      sketch: string;
      surface?: boolean;
      axis?: string | { ref: string } | { a: Vec3; b: Vec3; r?: number } | SketchLine;
      angle?: number;
    };
  }
}

interface SketchLine {
  sketch: string;
  line: string;
}

function lineIn(sketches: Record<string, BuiltSketch>, { sketch, line }: SketchLine) {
  const { feature: drawn, plane } = sketchOf(sketches, sketch);
  const found = drawn.entities.find(e => e.id === line && e.t === 'line');
  if (!found)
    throw new Error('The line that the profile turned about is no longer there — pick its axis again');
  const [a, b] = [found.a, found.b].map((p: Vec2) => toWorld(plane, p));
  return { o: a, d: norm(sub(b, a)) };
}

/** "x" and "y" are the sketch's own axes; everything else is an axis of the world or the design. */
function axisIn(
  sketches: Record<string, BuiltSketch>,
  plane: PlaneFrame,
  axis: AxisRef | SketchLine | undefined,
  resolve: Resolvers,
) {
  if (typeof axis === 'object' && 'line' in axis) return lineIn(sketches, axis);
  if (axis === 'x') return { o: plane.o, d: plane.x };
  if (!axis || axis === 'y') return { o: plane.o, d: planeY(plane) };
  return resolve.axisOf(axis, 'axis');
}

/** True when an outline lies on both sides of the axis: turned, it would run through itself. */
function liesAcross(outline: Vec3[], plane: PlaneFrame, o: Vec3, d: Vec3): boolean {
  const across = cross(norm(d), plane.n);
  const sides = outline.map(p => dot(sub(p, o), across));
  return Math.min(...sides) < -1e-6 && Math.max(...sides) > 1e-6;
}

function touches(outline: Vec3[], o: Vec3, d: Vec3): boolean {
  const away = outline.map(p => len(cross(sub(p, o), norm(d))));
  return Math.min(...away) < 1e-3 * Math.max(...away);
}

const TOUCHES =
  'The profile touches the axis where it is round — move it away a little, or end it at the axis with a straight line';
const CROSSES = 'The profile crosses the axis — draw it on one side of the axis only';

function turnedSheet(wire: KernelShape, plane: PlaneFrame, o: Vec3, d: Vec3, angle: number): KernelShape {
  try {
    return revolve(wire, o, d, angle);
  } catch (error) {
    const points = edgesOf(wire).flatMap(edge => pointsOnEdge(edge, inSteps(24)));
    throw liesAcross(points, plane, o, d) ? new Error(CROSSES) : error;
  }
}

describeFeature('revolve', { numbers: ['angle'], solid: true, fromAreas: true });
feature('revolve', (f, bodies, sketches, _ctx, resolve) => {
  const sketch = sketchOf(sketches, f.sketch);
  const { o, d } = axisIn(sketches, sketch.plane, f.axis, resolve);
  const angle = Number(f.angle ?? sizeOr(f.angle, 360, 'angle'));
  if (Math.abs(angle) < 1e-6) throw new Error('Angle is zero');
  if (f.surface) {
    const profiles = profilesOf(profileOf(sketch, f));
    addSurface(
      bodies,
      f,
      profiles.map(({ wire }) => facingOut(turnedSheet(wire, sketch.plane, o, d, angle), wire)),
      'draw its curve on one side of the axis, and without a crossing',
    );
    return;
  }
  const regions = profileRegions(sketch, f);
  if (!regions.length) throw new Error('No closed profiles in the sketch');
  const isAcross = (outline: Vec2[]) =>
    liesAcross(
      outline.map(p => toWorld(sketch.plane, p)),
      sketch.plane,
      o,
      d,
    );
  if (regions.some(region => isAcross(region.outer.pts))) throw new Error(CROSSES);
  const isTouching = ({ outer }: (typeof regions)[number]) => touches(outer.pts.map(p => toWorld(sketch.plane, p)), o, d); // biome-ignore format: one line
  const solids = regions.map(region => {
    const section = onPlane(regionDrawing(region), sketch.plane);
    const solid = orElse(
      () => revolve(section, o, d, angle),
      failure => {
        throw isTouching(region) ? new Error(TOUCHES) : failure;
      },
    );
    return callByCurves(solid, section);
  });
  if (solids.some(solid => !(volOf(solid) > 1e-9)))
    throw new Error('The profile turns within its own plane — pick an axis that lies in it');
  applyOp(bodies, unite(solids), f.op ?? 'new', f.id);
});
