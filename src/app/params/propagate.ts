// Fields and dimensions that were typed as expressions follow the parameters that they name.
import { evalExpr } from '../../base/expr';
import { getAt, setAt } from '../../base/path';
import type { FeatureRecord, SketchFeature } from '../../engine/kernel/types';
import { refreshTextPaths, resize, type SketchConstraint } from '../../engine/sketchcore';
import { rebuild } from '../document/rebuild';
import { activeFeatures } from '../document/timeline';
import { A } from '../state';
import { missingParams, shownMissing } from './missing';

/** A typed number that may name parameters; NaN when the text gives none. */
export const evalExpr2 = (text: unknown): number => evalExpr(text, A.params);

/** Editors that work on copies: each lets parameters drive them, and says whether something changed. */
export const alsoEvaluate: (() => boolean)[] = [];

/** Sets every value that an expression drives. True when one changed. */
export function evaluateParams(): boolean {
  let changed = alsoEvaluate.map(evaluate => evaluate()).includes(true);
  for (const f of A.features) {
    if (evaluateFields(f)) changed = true;
    if (f.type === 'sketch' && evaluateDimensions(f as SketchFeature)) changed = true;
  }
  return changed;
}

export function rebuildFromParams(): void {
  const { warnings } = A.result;
  const warningChanged = (f: FeatureRecord) =>
    !f.suppressed && missingParams(f, A.params) !== shownMissing(warnings[f.id]);
  if (evaluateParams() || activeFeatures().some(warningChanged)) rebuild();
}

function evaluateFields(f: FeatureRecord): boolean {
  let changed = false;
  for (const [field, text] of Object.entries(f.exprs ?? {})) {
    const value = evalExpr2(text);
    if (Number.isNaN(value) || value === getAt(f, field)) continue;
    if (setAt(f, field, value)) changed = true;
  }
  return changed;
}

export function evaluateDimensions(sketch: Pick<SketchFeature, 'entities' | 'constraints'>): boolean {
  const sizes = new Map<SketchConstraint, number>();
  for (const c of sketch.constraints ?? []) {
    if (!c.expr) continue;
    const value = evalExpr2(c.expr);
    if (value > 0 && Math.abs(value - (c.v ?? 0)) > 1e-9) sizes.set(c, value);
  }
  if (!sizes.size) return false;
  // What cannot be met leaves the curves at their best positions.
  try {
    resize(sketch.entities, sketch.constraints, sizes);
  } catch (error) {
    // A rebuild begins with this, and must go on.
    console.warn('A sketch could not follow its parameters:', error);
  }
  refreshTextPaths(sketch.entities);
  return true;
}
