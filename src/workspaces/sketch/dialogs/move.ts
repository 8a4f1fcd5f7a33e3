// Move/Copy: the selected curves, and those clicked while the dialog is open, turned and moved together.
import type { DialogField, Values } from '../../../app/commands/types';
import { A } from '../../../app/state';
import { toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { add } from '../../../base/vec2';
import { type PointMap, polyOf, rotateFn, type SketchEntity, transformEnt } from '../../../engine/sketchcore';
import { drawPointer } from '../display/pointer';
import { copyCurves, partsFor, settle } from '../modify/copies';
import type { EditedSketch } from '../sketch-editor';
import { addTool } from '../tools/table';
import { openToolDialog, type ToolDialog, toolDialog } from './open';

const defaults = (): Values => ({ mtype: 'free', dx: 0, dy: 0, angle: 0, copy: false });

/**
 * These two decide both which fields are shown and which values count, so a number left in a
 * hidden field has no effect. 'free' passes both, 'rotate' only turns, 'translate' and 'p2p' only
 * move.
 */
const moves = ({ mtype }: Values): boolean => mtype !== 'rotate';
const turns = ({ mtype }: Values): boolean => mtype === 'free' || mtype === 'rotate';

const fields = (): DialogField[] => [
  {
    key: 'mtype',
    label: 'Move Type',
    type: 'icons',
    options: [
      ['free', 'move', 'Free Move'],
      ['translate', 'align', 'Translate'],
      ['rotate', 'skcpat', 'Rotate'],
      ['p2p', 'skpoint', 'Point to Point'],
    ],
  },
  {
    key: 'sel',
    label: 'Selection',
    type: 'sel',
    hint: 'Click sketch curves to move',
    count: () => chosen(A.sketcher).length,
  },
  { key: 'dx', label: 'X Distance', type: 'number', otherwise: 0, when: moves },
  { key: 'dy', label: 'Y Distance', type: 'number', otherwise: 0, when: moves },
  { key: 'angle', label: 'Angle', type: 'number', unit: 'deg', otherwise: 0, when: turns },
  { key: 'copy', label: 'Create Copy', type: 'check' },
];

/**
 * A selected id for which the sketch has no curve is dropped here.
 */
const chosen = (s: EditedSketch): SketchEntity[] => s.selEnts().flatMap(id => s.E(id) ?? []);

/** The middle of the box around the curves. */
function centreOf(curves: SketchEntity[]): Vec2 {
  const pts = curves.flatMap(e => polyOf(e));
  // Without points the bounds below would stay Infinity and -Infinity, and their sum is NaN.
  if (!pts.length) return [0, 0];
  const middle = (k: 0 | 1) => {
    const [min, max] = pts.reduce(
      ([a, b], p) => [Math.min(a, p[k]), Math.max(b, p[k])],
      [Infinity, -Infinity],
    );
    return (min + max) / 2;
  };
  return [middle(0), middle(1)];
}

/**
 * The turn goes about the middle of the curves as they are now, and the shift comes after it; the
 * other way round, the shift would be turned as well. "|| 0" lets an empty or unreadable number
 * count as 0.
 */
function mapOf(curves: SketchEntity[], values: Values): PointMap {
  const turn = rotateFn(centreOf(curves), turns(values) ? toRadians(values.angle || 0) : 0);
  const by: Vec2 = moves(values) ? [values.dx || 0, values.dy || 0] : [0, 0];
  return p => add(turn(p), by);
}

function accept(s: EditedSketch, values: Values): string | undefined {
  const curves = chosen(s);
  if (!curves.length) return 'Select the curves to move';
  const map = mapOf(curves, values);
  // The undo step is taken before the first change but after the check above, so a refused OK
  // leaves none.
  s.push();
  if (values.copy) {
    s.ents.push(...copyCurves(curves, map));
    s.analyze();
  } else {
    // Keeping the id of the part lets the lookup below put the moved curve in the place of the old
    // one.
    const moved = partsFor(curves, map).map(e => ({ ...transformEnt(e, map), id: e.id }));
    const byId = new Map(moved.map(e => [e.id, e]));
    // Parts with an id that the sketch does not hold: an upright rectangle turned by 45° comes
    // back as four lines. They take the place of the chosen curves that are not among the moved
    // ones.
    const sides = moved.filter(e => !s.E(e.id));
    s.ents = s.ents.map(e => byId.get(e.id) ?? e);
    if (sides.length)
      s.replace(
        curves.filter(e => !byId.has(e.id)).map(e => e.id),
        sides,
      );
    // The constraints have their say last, and may pull the curves back to where they were.
    settle(s, moved);
  }
  s.sel.clear();
}

const dialog: ToolDialog = {
  defaults,
  fields,
  accept,
  // With all three at zero nothing would be lost, so finishing the sketch passes over the dialog
  // without a message.
  entry: ({ dx, dy, angle }) => (dx || dy || angle ? 'The move' : ''),
  lacks: 'It had no curves yet',
  preview(s, values) {
    const curves = chosen(s);
    // The preview works on copies, so the curves of the sketch stay untouched until OK.
    s.movePreview = copyCurves(curves, mapOf(curves, values));
    drawPointer(s);
  },
  clear(s) {
    s.movePreview = [];
  },
};

addTool('skmove', {
  dialog: toolDialog(dialog),
  icon: 'move',
  // Starting the tool again while its dialog is open keeps that dialog and its values.
  start(s) {
    if (!s.skDialog) openToolDialog(s, 'skmove', dialog);
  },
  // A click only adds: a curve that is selected already stays so, and a click beside the curves
  // changes nothing in the selection.
  click(s, { curve }) {
    if (curve) s.sel.add(curve.id);
    s.render();
    s.skDialog?.refresh();
  },
  preview: s => ({ ents: s.movePreview, width: 1.6 }),
});
