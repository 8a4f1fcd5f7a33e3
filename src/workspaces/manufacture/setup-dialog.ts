// The Setup dialog: bodies, stock, work origin and program.
import { openCommand } from '../../app/commands';
import { check, choice, group, info, length, pickMany, plain } from '../../app/commands/kit/rows';
import { command } from '../../app/commands/table';
import type { FieldOf, Option } from '../../app/commands/types';
import { bodiesOf } from '../../app/selection/bodies';
import type { SelectionItem } from '../../app/selection/types';
import { A } from '../../app/state';
import { mid } from '../../base/vec';
import { camBody } from '../../engine/cam/bodies';
import { BOX_POINTS, bodiesBox, boxSize, newSetup, stockBox } from '../../engine/cam/records';
import type { Box, CamSetup } from '../../engine/cam/types';
import { toast } from '../../ui/messages';
import { change } from './changes';
import { invalidate } from './generation';
import { partsOf, sayTooSmall, watchStock, withPieces } from './parts';
import { freshSetup, select } from './state';

function valuesOf(setup: CamSetup) {
  const { wcs, stock, program } = setup;
  const [width, depth, height] = stock.fixed ? boxSize(stock.fixed) : [100, 100, 25];
  const picked = withPieces(setup).map((body): SelectionItem => ({ kind: 'body', body }));
  return { type: 'milling', ...wcs, ...stock, ...program, width, depth, height, bodies: picked };
}
type Values = ReturnType<typeof valuesOf>;

// biome-ignore format: one row a line
const TABS: ((values: Values) => FieldOf<Values>[])[] = [
  () => [
    choice('type', 'Operation Type', ['milling', 'Milling'], ['turning', 'Turning or mill/turn'], ['cutting', 'Cutting (laser, waterjet, plasma)'], ['additive', 'Additive (FFF 3D printing)']),
    group('Work Coordinate System (WCS)'),
    info('Model orientation (Z up)'),
    choice('point', 'Origin (stock box point)', ...BOX_POINTS.map((name): Option => [name, name])),
    check('flipX', 'Flip X Axis'),
    check('flipY', 'Flip Y Axis'),
    { ...info('X and Y turn together, half round about Z: one alone would cut the mirror image.'), key: 'turned', when: v => v.flipX !== v.flipY },
    group('Model'),
    pickMany('bodies', 'Model', 'bodies', 'bodies to machine (none = all visible)'),
  ],
  ({ mode }) => [
    { ...choice('mode', 'Mode', ['relative', 'Relative size box'], ['fixed', 'Fixed size box']), onChange: (_, cmd) => cmd.loadFields() },
    ...(mode === 'fixed'
      ? [...[length('width', 'Width (X)'), length('depth', 'Depth (Y)'), length('height', 'Height (Z)')].map(row => ({ ...row, above: 0 })), info('The fixed box is centred on the model in X and Y and sits on the model bottom')]
      : [info('Add stock to sides and Top-Bottom'), length('side', 'Stock Side Offset'), length('top', 'Stock Top Offset'), length('bottom', 'Stock Bottom Offset')]),
  ],
  () => [
    { ...plain('number', 'Program Name/Number'), zero: 1001 },
    { key: 'name', type: 'text', label: 'Program Name' },
    { key: 'comment', type: 'text', label: 'Program Comment' },
    info('1 (G54)'),
  ],
];

function fixedBox(setup: CamSetup, { width, depth, height }: Values): Box {
  const { min, max } = bodiesBox(partsOf(setup).map(camBody));
  const [x, y] = mid(min, max);
  return {
    min: [x - width / 2, y - depth / 2, min[2]],
    max: [x + width / 2, y + depth / 2, min[2] + height],
  };
}

const stockOf = (setup: CamSetup, v: Values): CamSetup['stock'] => ({
  mode: v.mode,
  side: v.side,
  top: v.top,
  bottom: v.bottom,
  round: 0,
  fixed: v.mode === 'fixed' ? fixedBox(setup, v) : null,
});

const edited = (id?: string | null) => A.cam.setups.find(setup => setup.id === id);

export const setupDialog = command<Values>({
  tabs: ['Setup', 'Stock', 'Post Process'],
  defaults(record) {
    const setup = edited(record?.id);
    return setup ? valuesOf(setup) : { ...valuesOf(newSetup()), number: 1001 + A.cam.setups.length };
  },
  fields: cmd => TABS[cmd.tab](cmd.values),
  onOk({ values: v, editId }) {
    if (v.type !== 'milling') {
      toast(
        'Only milling setups are in Kelderon for now: turning, cutting and printing are done in them, too. Choose Milling',
      );
      return false;
    }
    const setup = edited(editId) ?? freshSetup();
    const bodies = bodiesOf(v.bodies);
    // What has come apart by now could have been picked.
    const leftOut = withPieces({ bodies }).filter(key => !bodies.includes(key));
    const picked = { ...setup, bodies, leftOut };
    const stock = stockOf(picked, v);
    const { min, max } = stockBox({ ...setup, stock }, partsOf(picked).map(camBody));
    if (min.some((low, i) => low > max[i])) {
      toast('These offsets leave no stock: they take away more than the model', 'err');
      return false;
    }
    change(() => {
      if (!A.cam.setups.includes(setup)) A.cam.setups.push(setup);
      Object.assign(setup, { bodies, leftOut });
      // Only what was typed now: the tree may have given another name since.
      if (v.name !== setup.program.name) setup.name = v.name.trim() || setup.name;
      setup.wcs = { point: v.point, flipX: v.flipX, flipY: v.flipY };
      setup.stock = stock;
      setup.program = { number: v.number || 1001, name: v.name, comment: v.comment };
      delete setup.madeFor;
      watchStock(setup);
      sayTooSmall(setup);
      invalidate(setup.ops);
      select(setup);
    });
    if (A.workspace !== 'manufacture') toast(`${setup.name} is in the Manufacture workspace`);
    return true;
  },
});

/** A new one when there is none. */
export function editSetup(setup: CamSetup | null, tab = 0): void {
  openCommand('mfg_setup', setup && { id: setup.id, name: setup.name, type: 'camSetup' });
  if (!setup || !A.cmd) return;
  A.cmd.tab = tab;
  A.cmd.loadFields();
  A.cmd.redraw();
}
