// Edit Form: moves, turns or scales the selection. Each new selection keeps the move before it, as
// one undo step, and starts again from nothing.
import { angle, check, choice, iconRow, info, length, plain } from '../../../app/commands/kit/rows';
import { addCommands, command } from '../../../app/commands/table';
import type { ManipHandle } from '../../../app/commands/types';
import { add, m4Pt, m4Rot, scale, type Vec3 } from '../../../base/vec';
import { type Axis, between } from '../../../engine/form/cage';
import { softWeights } from '../../../engine/form/fit';
import { formUI, handlesInView } from '../mode';
import type { PickFilter } from '../selection';
import { selectionRow } from './previews';

/**
 * Turns the dialog's numbers into one point-to-point function, which `transform` hands to formUI
 * as a preview of the whole change so far. The handles carry the keys of the same values that the
 * fields edit, so both routes end in `live`. A new selection makes the shown move permanent and
 * puts these resting numbers back, so the next move is measured from the new start.
 */
const AT_REST = { x: 0, y: 0, z: 0, ang: 0, scale: 1 };
type EditValues = typeof AT_REST & {
  filter: PickFilter;
  mode: 'move' | 'rotate' | 'scale';
  axis: Axis;
  soft: boolean;
};

const AXES: Record<Axis, { n: Vec3; color: number }> = {
  x: { n: [1, 0, 0], color: 0xe84c3d },
  y: { n: [0, 1, 0], color: 0x4caf50 },
  z: { n: [0, 0, 1], color: 0x3d7de8 },
};
const XYZ = ['x', 'y', 'z'] as const;
const distanceLabel = (axis: Axis) => `${axis.toUpperCase()} Distance`;

/**
 * Picks the current mode's formula for `moved`, then sends it to formUI. With soft modification
 * each vertex gets a weight, and without it the weight stays at 1.
 */
function transform(v: EditValues): void {
  const pivot = formUI.selCenter() ?? [0, 0, 0];
  const moved = (p: Vec3, weight = 1): Vec3 => {
    if (v.mode === 'move') return add(p, scale([v.x, v.y, v.z], weight));
    if (v.mode === 'rotate') return m4Pt(m4Rot(v.ang * weight, pivot, AXES[v.axis].n), p);
    // Weight fades the factor towards 1, not towards 0: scale 3 at weight 0.5 gives 1 + 2 × 0.5 =
    // 2. A factor of 0 is read as 1, so the points don't collapse onto the pivot.
    return between(pivot, p, 1 + ((v.scale || 1) - 1) * weight);
  };
  // Numbers left over from another mode don't count: x = 5 with mode 'rotate' and angle 0 is no
  // move.
  const moves = { move: v.x || v.y || v.z, rotate: v.ang, scale: v.scale && v.scale !== 1 }[v.mode];
  const vertices = formUI.selVerts();
  if (!moves) formUI.preview();
  else if (v.soft && vertices.length) formUI.applyWeighted(softWeights(formUI.cage, vertices), moved);
  else formUI.applyTransform(moved);
}

function handles({ mode, axis }: EditValues): ManipHandle[] {
  const o = formUI.selCenter();
  if (!o) return [];
  if (mode === 'rotate') return [{ o, ...AXES[axis], key: 'ang', tip: 'Angle', unit: 'deg', ring: true }];
  if (mode === 'scale')
    return [{ o, n: formUI.selNormal(), key: 'scale', tip: 'Scale', unit: '×', scale: true }];
  return XYZ.map(key => ({ o, ...AXES[key], key, tip: distanceLabel(key), unit: 'mm', rel: true }));
}

/**
 * Ties a field to its mode. `otherwise` is the number that changes nothing: 0 for distances and
 * angles, 1 for the scale factor.
 */
const during = (mode: EditValues['mode'], otherwise = 0) => ({
  when: (v: EditValues) => v.mode === mode,
  otherwise,
});

addCommands({
  fm_edit: command<EditValues>({
    form: true,
    formSel: true,
    // Spread into a new object at each opening, so the resets and edits below don't alter AT_REST.
    defaults: () => ({ ...AT_REST, filter: 'auto', mode: 'move', axis: 'z', soft: false }),
    fields: () => [
      selectionRow('Selection'),
      {
        ...iconRow(
          'filter',
          'Selection Filter',
          ['auto', 'select', 'Auto'],
          ['v', 'skpoint', 'Vertex'],
          ['e', 'line', 'Edge'],
          ['f', 'fm_plane', 'Face'],
        ),
        onChange: filter => (formUI.filter = filter),
      },
      iconRow(
        'mode',
        'Transform Mode',
        ['move', 'move', 'Translation'],
        ['rotate', 'skcpat', 'Rotation'],
        ['scale', 'scale', 'Scale'],
      ),
      ...XYZ.map(key => ({ ...length(key, distanceLabel(key)), ...during('move') })),
      { ...choice('axis', 'Axis', ['x', 'X'], ['y', 'Y'], ['z', 'Z']), ...during('rotate') },
      { ...angle('ang', 'Angle'), ...during('rotate') },
      { ...plain('scale', 'Scale Factor', 0.05), unit: '×', ...during('scale', 1) },
      check('soft', 'Soft Modification'),
      info(
        'Click vertices, edges or faces (Shift adds). Drag the arrows or type values; Enter/OK applies and keeps the selection.',
      ),
    ],
    onOpen: () => formUI.beginPreview(),
    live: cmd => transform(cmd.values),
    manip: cmd => handlesInView(handles(cmd.values)),
    // Keep first, reset second: the kept move is the one on show. AT_REST has no filter, mode,
    // axis or soft, so those choices carry over. Typed text and expressions are emptied too, or
    // they would disagree with the resting values.
    onSel(cmd) {
      formUI.keepMoves();
      Object.assign(cmd.values, AT_REST);
      cmd.typed = {};
      cmd.exprs = {};
    },
    // Runs the transform once more, so that what is kept matches the final values.
    onOk(cmd) {
      transform(cmd.values);
      formUI.keepMoves();
    },
    onClose: () => formUI.endPreview(),
  }),
});
