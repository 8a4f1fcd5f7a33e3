// The value of a dimension, typed beside its label.
import { evaluate } from '../../../base/expr';
import { A } from '../../../app/state';
import { type SketchConstraint, sizeDrawn } from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import { tellConflict } from '../constraints/refusal';
import { asFinished, state } from '../history';
import { showInline } from '../live';
import type { SketchEditor } from '../sketch-editor';
import type { Vec2 } from '../../../base/vec';
import { dimGeom } from '../display/dim-geometry';
import { toPage } from '../snap/hits';

/**
 * Any type without an entry here is called "Distance".
 */
const LABELS: Partial<Record<SketchConstraint['t'], string>> = {
  angle: 'Angle',
  diam: 'Diameter',
  rad: 'Radius',
};

export function editDim(s: SketchEditor, dim: SketchConstraint): void {
  const [x, y] = labelScreenPos(s, dim);
  showInline(s, {
    labels: [LABELS[dim.t] ?? 'Distance'],
    values: [dim.v!],
    texts: [dim.expr],
    at: { x, y },
    unit: dim.t === 'angle' ? '°' : undefined,
    clickCommits: true,
    // Passes the id rather than the object, so a dimension that is gone by the time the value is
    // entered is simply left alone.
    onEnter: ([value], [text]) => setDimension(s, dim.id, value, text),
  });
}

/** `text` is what was typed: where it names a parameter, the dimension follows it. */
export function setDimension(s: SketchEditor, id: string, value: number, text: string): void {
  const dim = s.cons.find(c => c.id === id);
  if (!dim) return;
  // Written as a negation so that NaN, which fails every comparison, is refused too.
  if (!(value > 0)) {
    toast('Enter a value above 0');
    return;
  }
  // "width/2" is kept as an expression, while "25mm" gives undefined and thus clears an earlier
  // one.
  const named = evaluate(text, A.params).named ? text.trim() : undefined;
  if (value === dim.v && named === dim.expr) return;
  // Taken before the expression changes, so that undo brings back the old expression along with
  // the old size.
  const before = state(s);
  const { expr } = dim;
  setExpression(dim, named);
  if (asFinished(s, sketch => sizeDrawn(sketch, new Map([[dim, value]])))) s.push(before);
  else {
    // The size could not be met, so the old expression returns and no undo step is taken.
    setExpression(dim, expr);
    tellConflict(s, 'That dimension', dim, value);
  }
  s.analyze();
  s.render();
}

function setExpression(dim: SketchConstraint, expr: string | undefined): void {
  if (expr === undefined) delete dim.expr;
  else dim.expr = expr;
}

/** Where the value of a dimension is typed: beside its label. */
function labelScreenPos(s: SketchEditor, dim: SketchConstraint): Vec2 {
  // The label as last drawn comes first, then one worked out from the curves, then the stored
  // place, and the origin if there is nothing else.
  const at = s.drawing.labels.get(dim.id) ?? dimGeom(dim, s.ents, s.v.pixelSize())?.label ?? dim.lp ?? [0, 0];
  const [x, y] = toPage(s)(at);
  return [x - 30, y - 12];
}
