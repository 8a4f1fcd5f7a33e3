// Joints put one component in its place at another.
import { clamp, inSteps } from '../../../../base/numbers';
import {
  dist,
  m4Dir,
  m4I,
  m4Move,
  m4Mul,
  m4Pt,
  norm,
  scale,
  sub,
  turnOnto,
  type Vec3,
} from '../../../../base/vec';
import { capturedIn, placementOf } from '../../../motion/joints';
import type { JointFields } from '../../../motion/types';
import { curveType, edgesOf, pointsOnEdge } from '../../occt';
import { seatOn } from '../../picks';
import { chainWire, pickChain } from '../../profiles';
import type { PointRef } from '../../references';
import type {
  BodyRecord,
  BuiltSketch,
  DatumAxis,
  FeatureOf,
  FeatureRecord,
  KernelShape,
  RegenContext,
} from '../../types';
import { bodiesIn, fixedBodies, goAlong, placeComponent } from './components';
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
  const asTheyStood = !!f.asBuilt && ![f.origin1, f.origin2].flat().some(Boolean);
  const [one, two] = [1, 2].map(side => (asTheyStood ? asStored(f, side) : sideOf(f, side, bodies, ctx)));
  const comp1 = f.comp1 ?? one.comp;
  const lead = comp1 ? goAlong({ ...f, comp1 }, bodies, ctx) : m4I();
  const to = path?.[0] ?? resolve.pointOf(one.p);
  const from = asTheyStood ? to : m4Pt(lead, resolve.pointOf(two.p));
  const along = one.n ? norm(one.n) : UP;

  const line: DatumAxis = { o: to, d: along, name: f.name || 'Joint', id: f.id, joint: true, hidden: true };
  if (!f.comp1 && comp1) line.comp1 = comp1;
  const axis = path ? { ...line, ...lengths(path) } : line;
  const captured = capturedIn(f);

  const aligned = !path && one.n && two.n && f.align !== false;
  const steps = [
    aligned ? turnOnto(m4Dir(lead, norm(two.n!)), scale(along, f.flip ? 1 : -1), from) : m4I(),
    m4Move(sub(to, from)),
    placementOf(axis, captured),
  ];
  const place = steps.reduce((done, step) => m4Mul(step, done));
  placeComponent(f, place, bodies, ctx);
  ctx.axes[f.id] = path && captured.dist ? { ...axis, start: clamp(captured.dist, 0, axis.length!) } : axis;
});

const UP: Vec3 = [0, 0, 1];

interface Side {
  p: PointRef;
  n?: Vec3;
  comp?: string;
}
const asStored = (f: FeatureOf<'joint'>, side: number): Side =>
  side === 1 ? { p: f.origin1, n: f.n1 } : { p: f.origin2, n: f.n2 };

/** A seat goes with the face or edge that it was picked on; a named point says itself where it is. */
function sideOf(f: FeatureOf<'joint'>, side: number, bodies: BodyRecord[], ctx: RegenContext): Side {
  const stored = asStored(f, side);
  if (!Array.isArray(stored.p)) return stored;
  const on = side === 2 ? bodiesIn(bodies, f.comp2) : fixedBodies(bodies, f, ctx);
  return seatOn(on, [`origin${side}`, `n${side}`], stored.p as Vec3, stored.n);
}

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
