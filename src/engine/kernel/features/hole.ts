// Round holes: a bore, with what widens it at its mouth, drilled at points on faces.
import { dot, norm, scale, sub, type Vec3 } from '../../../base/vec';
import { applyOp, threadBore } from '../bodies';
import { warn } from '../evaluation';
import { bboxOverlap, bounds, normalAt, translated } from '../occt';
import { findFaceAt } from '../picks';
import { unite } from '../profiles';
import type { BodyRecord, FeatureRecord, KernelShape } from '../types';
import { feature } from './registry';
import { type Stage, turned } from './turned';

const THROUGH = 10_000;
/** Tools begin this far above the face, so that no skin is left on it. */
const ABOVE = 0.01;
const radians = (degrees: number) => (degrees * Math.PI) / 180;

feature('hole', (f, bodies) => {
  const centres: Vec3[] = f.points ?? (f.p ? [f.p] : []);
  if (!centres.length) throw new Error('Hole point is not on a face');
  if (!(f.diameter > 0)) throw new Error('The diameter must be more than 0');
  // Holes that run the same way are copies of one tool.
  const drills = new Map<string, KernelShape>();
  const tools = centres.map(picked => {
    const { p, into, reach } = startOf(f, bodies, picked);
    const thread = f.tapped && f.modeled ? threadLength(f, reach) : 0;
    const key = [...into, thread].join();
    const drill = drills.get(key) ?? makeDrill(f, into, thread);
    drills.set(key, drill);
    return translated(drill, p);
  });
  const missed = tools.filter(tool => !bodies.some(b => bboxOverlap(b.shape, tool))).length;
  applyOp(bodies, unite(tools), 'cut', f.id);
  if (missed) warn(`${missed} of the ${tools.length} holes lie beside the body`);
});

/** Where a hole begins, which way it goes, and how far the bodies reach that way. */
function startOf(f: FeatureRecord, bodies: BodyRecord[], picked: Vec3) {
  // The face is looked for also where the direction is known: the hole follows a face that moved.
  const found = findFaceAt(bodies, picked);
  if (!found && !f.n) throw new Error('Hole point is not on a face');
  const p = found?.point ?? picked;
  const into = scale(norm(f.n ?? normalAt(found!.face, p)), -1);
  const reach = () => Math.max(...(found ? [found.body] : bodies).map(b => depthOfBox(b.shape, p, into)));
  return { p, into, reach };
}

/** How far the box of a shape goes on from a point. */
const depthOfBox = (shape: KernelShape, p: Vec3, along: Vec3): number => {
  const box = bounds(shape);
  const farthest = along.map((v, i) => box[v > 0 ? 1 : 0][i]) as Vec3;
  return dot(sub(farthest, p), along);
};

/** A hole through everything is threaded as far as there is material. */
function threadLength(f: FeatureRecord, reach: () => number): number {
  const depth = f.through ? reach() : f.depth || 10;
  return Math.min(depth, f.threadLength || depth);
}

/** The tool of a hole at the origin, with a thread of a length when that is not 0. */
function makeDrill(f: FeatureRecord, into: Vec3, thread: number): KernelShape {
  const r = (thread ? f.minor || 0.85 * f.diameter : f.diameter) / 2;
  const drill = turned(stages(f, r), [0, 0, 0], into);
  if (!thread) return drill;
  try {
    const axis = { o: [0, 0, 0] as Vec3, d: into };
    return threadBore(drill, { axis, r, pitch: f.pitch || 1, length: thread, external: false });
  } catch (error) {
    console.warn('A hole is left without its thread:', error);
    warn('The thread could not be cut — the hole is plain');
    return drill;
  }
}

/** The radii of the tool along its way in, 0 at the face. */
function stages(f: FeatureRecord, r: number): Stage[] {
  const { cbore, csink } = f;
  const depth = f.through ? THROUGH : f.depth || 10;
  const all: Stage[] = [{ from: -ABOVE, to: depth, r0: r, r1: r }];
  if (f.drillpoint === 'angle' && !f.through)
    all.push({ from: depth, to: depth + r / Math.tan(radians(59)), r0: r, r1: 0 });
  if (cbore?.d > 2 * r) all.push({ from: -ABOVE, to: cbore.depth, r0: cbore.d / 2, r1: cbore.d / 2 });
  if (csink?.d > 2 * r) {
    const slope = Math.tan(radians((csink.angle || 90) / 2));
    all.push({ from: -ABOVE, to: csink.d / 2 / slope, r0: csink.d / 2 + ABOVE * slope, r1: 0 });
  }
  return all;
}
