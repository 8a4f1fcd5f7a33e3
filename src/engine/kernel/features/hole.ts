// Round holes: a bore, with what widens it at its mouth, drilled at points on faces.
import { norm, scale, type Vec3 } from '../../../base/vec';
import { applyOp } from '../bodies';
import { warn } from '../evaluation';
import { bboxOverlap, normalAt } from '../occt';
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
  const tools = centres.map(p => drill(f, bodies, p));
  const missed = tools.filter(tool => !bodies.some(b => bboxOverlap(b.shape, tool))).length;
  applyOp(bodies, unite(tools), 'cut', f.id);
  if (missed) warn(`${missed} of the ${tools.length} holes lie beside the body`);
});

function drill(f: FeatureRecord, bodies: BodyRecord[], picked: Vec3): KernelShape {
  // The face is looked for also where the direction is known: the hole follows a face that moved.
  const found = findFaceAt(bodies, picked);
  if (!found && !f.n) throw new Error('Hole point is not on a face');
  const p = found?.point ?? picked;
  const into = scale(norm(f.n ?? normalAt(found!.face, p)), -1);
  return turned(stages(f), p, into);
}

/** The tool along its way into the material, 0 at the face. */
function stages(f: FeatureRecord): Stage[] {
  const { cbore, csink } = f;
  const r = f.diameter / 2;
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
