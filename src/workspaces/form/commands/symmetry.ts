// Mirrored and circular copies of the form. The internal ones make later edits repeat.
import { choice, info, length, plain } from '../../../app/commands/kit/rows';
import { addCommands, command } from '../../../app/commands/table';
import type { Axis } from '../../../engine/form/cage';
import { formUI } from '../mode';

/**
 * Two dialog builders collect an axis with an offset or a quantity and pass them to formUI when OK
 * is pressed, with no preview before that. Each builder serves an internal command and a
 * duplicating one, which differ in the arguments given below.
 */
const mirrorDialog = (internal: boolean, offsetFor: (axis: Axis) => number, text: string) =>
  command<{ axis: Axis; at: number }>({
    form: true,
    defaults: () => ({ axis: 'x', at: offsetFor('x') }),
    fields: () => [
      {
        ...choice(
          'axis',
          'Mirror Plane',
          ['x', 'YZ (mirror X)'],
          ['y', 'XZ (mirror Y)'],
          ['z', 'XY (mirror Z)'],
        ),
        // The offset depends on the axis, so changing the plane works it out again and replaces a
        // typed one.
        onChange: (axis, cmd) => (cmd.values.at = offsetFor(axis)),
      },
      length('at', 'Plane Offset'),
      info(text),
    ],
    onOk: ({ values }) => formUI.mirror(values.axis, values.at, internal),
  });

/**
 * `axes` sets the order of the choices, while the dialog starts on Z in both uses. `repeat` gets
 * the quantity as typed, so any rounding is up to the caller: the duplicating command turns 3.7
 * into 3 and 1 into 2.
 */
const circularDialog = (axes: Axis[], repeat: (quantity: number, axis: Axis) => void) =>
  command<{ n: number; axis: Axis }>({
    form: true,
    defaults: () => ({ n: 4, axis: 'z' }),
    fields: () => [
      { ...plain('n', 'Quantity', 1), otherwise: 0 },
      choice('axis', 'Axis', ...axes.map((axis): [Axis, string] => [axis, axis.toUpperCase()])),
    ],
    onOk: ({ values }) => repeat(values.n, values.axis),
  });

addCommands({
  fm_mirrorint: mirrorDialog(
    true,
    () => 0,
    'Mirrors the form across the plane and welds the seam (if the form already crosses the plane it just turns symmetry on). From then on, every edit on one side is mirrored to the other until Clear Symmetry.',
  ),
  fm_mirrordup: mirrorDialog(
    false,
    axis => formUI.extent(axis).max,
    'The copy is mirrored across the plane (default: the far side of the form, so the two halves join).',
  ),
  fm_circint: circularDialog(['x', 'y', 'z'], (n, axis) => formUI.circularInternal(n, axis)),
  fm_circdup: circularDialog(['z', 'x', 'y'], (n, axis) => formUI.circular(Math.max(2, Math.trunc(n)), axis)),
});
