// Free forms: a cage of points whose smooth surface becomes bodies.
import { cageToBRep } from '../../form/brep';
import type { FormCage } from '../../form/cage';
import { applyOp, numbersByPlace } from '../bodies';
import { nextBodyName, orNone, warn } from '../evaluation';
import { attempt, isKind, nameNew, thickenShell } from '../occt';
import type { KernelShape } from '../types';
import { feature } from './registry';

declare module '../types' {
  interface FeatureFields {
    /** `thicken` is the wall that an open form gets, in millimetres. */
    form: { cage?: FormCage; levels?: number; thicken?: number };
  }
}

// A cage without faces adds nothing and raises no error.
feature('form', (f, bodies) => {
  if (!f.cage?.faces?.length) return;
  const wall = orNone(f.thicken, 'thickness');
  const { shapes } = cageToBRep(f.cage, { levels: f.levels ?? 3 });
  const numbers = numbersByPlace(f, shapes);
  // Bodies are applied by their number, not in the order the cage yields them, so number 0 goes
  // before the others.
  const inOrder = shapes.map((shape, k) => ({ shape, i: numbers[k] })).sort((a, b) => a.i - b.i);
  for (const { shape, i } of inOrder) {
    // Number 0 keeps the plain feature id; number 2 gets the id followed by `:2`.
    const key = i ? `${f.id}:${i}` : f.id;
    const body = wall > 0 ? thickened(shape, wall) : shape;
    nameNew(body, String(i));
    // Only number 0 follows the chosen operation; further solids are new bodies. A surface skips
    // the operation and is added as it is.
    if (isKind(body, 'solid')) applyOp(bodies, body, i ? 'new' : (f.op ?? 'new'), key);
    else bodies.push({ key, name: nextBodyName(), shape: body, surface: true });
  }
});

/**
 * A solid ignores the wall. When thickening fails the open shape comes back, so the caller tests
 * the kind afterwards.
 */
function thickened(shape: KernelShape, wall: number): KernelShape {
  if (isKind(shape, 'solid')) return shape;
  const solid = attempt(() => thickenShell(shape, wall));
  if (!solid) warn('The form could not be thickened — it stays a surface');
  return solid ?? shape;
}
