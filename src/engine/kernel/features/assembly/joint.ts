// Joints put one component in its place at another.
import { clamp, inSteps } from '../../../../base/numbers';
import { dist, m4I, m4Move, m4Mul, norm, scale, sub, turnOnto, type Vec3 } from '../../../../base/vec';
import { placementOf } from '../../../motion/joints';
import type { JointFields } from '../../../motion/types';
import { curveType, edgesOf, pointsOnEdge } from '../../occt';
import { chainWire, pickChain } from '../../profiles';
import type { BuiltSketch, DatumAxis, FeatureRecord, KernelShape } from '../../types';
import { placeComponent } from './components';
import { feature } from '../registry';
import { sketchOf } from '../sketched/sketch-based';

declare module '../../types' {
  interface FeatureFields {
    joint: JointFields;
  }
}

feature('joint', (f, bodies, sketches, ctx, resolve) => {
  if (!ctx.comps.list.some(c => c.id === f.comp2)) throw new Error('Second component is missing');
  const path = f.kind === 'path' ? pathOf(f, sketches) : null;
  const from = resolve.pointOf(f.origin2);
  const to = path?.[0] ?? resolve.pointOf(f.origin1);
  const along: Vec3 = f.n1 ? norm(f.n1) : [0, 0, 1];

  const line: DatumAxis = { o: to, d: along, name: f.name || 'Joint', id: f.id, joint: true, hidden: true };
  const axis = path ? { ...line, ...lengths(path) } : line;
  const captured = { angle: Number(f.driveAngle) || 0, dist: Number(f.driveDist) || 0 };

  const aligned = !path && f.n1 && f.n2 && f.align !== false;
  const steps = [
    aligned ? turnOnto(norm(f.n2!), scale(along, f.flip ? 1 : -1), from) : m4I(),
    m4Move(sub(to, from)),
    placementOf(axis, captured),
  ];
  const place = steps.reduce((done, step) => m4Mul(step, done));
  placeComponent(f, place, bodies, ctx);
  ctx.axes[f.id] = path && captured.dist ? { ...axis, start: clamp(captured.dist, 0, axis.length!) } : axis;
});

function pathOf(f: FeatureRecord, sketches: Record<string, BuiltSketch>): Vec3[] {
  const sketch = sketchOf(sketches, f.path?.s, 'The path sketch is missing');
  const points = samplesAlong(chainWire(sketch, pickChain(sketch, f.path.e)));
  return f.reversePath ? points.reverse() : points;
}

const SAMPLES = inSteps(24);

/** Points along a wire, ends that edges share only once. */
const samplesAlong = (wire: KernelShape): Vec3[] =>
  edgesOf(wire).flatMap((edge, i) =>
    pointsOnEdge(edge, curveType(edge) === 'LINE' ? [0, 1] : SAMPLES).slice(i ? 1 : 0),
  );

function lengths(path: Vec3[]): Pick<DatumAxis, 'path' | 'cum' | 'length'> {
  const cum = [0];
  for (let i = 1; i < path.length; i++) cum.push(cum[i - 1] + dist(path[i], path[i - 1]));
  return { path, cum, length: cum[cum.length - 1] };
}
