// Diagrams and charts in the editor, and the commands of the logic.
import { BLOCKS, H, OX, OY, W } from '../../../engine/fbd';
import { CHART_WIDTH, sheetH } from '../../../engine/sfc';
import { addActions, addSheetKind, on, ui } from '../core';
import { ctData, ctExport, ctImport, ctNewFB, ctNewST, ctToST, fbNew, sfEditStep, sfNew, showKind } from '.';

/**
 * Taken once, when the module loads, so the handlers below rely on the editor keeping these same
 * two objects.
 */
const { fbd, sfc } = ui;
/**
 * 2.31 and 2.34 both become 23, so smaller changes of a number leave the signature as it was.
 * On/off values and texts pass unchanged.
 */
const inTenths = (value: unknown) => (typeof value === 'number' ? Math.round(value * 10) : value);

addSheetKind('fbd', {
  icon: 'fb_new',
  note: ({ blocks, routine }) => `blocks · ${blocks.length}${routine ? ' · sub' : ''}`,
  size: () => [W + 2 * OX, H + OY + 20],
  svg: (sheet, print) => fbd.svg(sheet, print),
  overlay: () => fbd.overlay(),
  hint: 'Function block diagram: pick a block from the FBD menu and click to place it. Drag from a pin to another pin to wire them. Double-click a block for its tag and settings.',
  liveHint: 'The diagram is live: green wires are on. Click a Tag in block to switch it or give it a number.',
  press: event => fbd.down(event),
  move: event => fbd.move(event),
  release: event => fbd.up(event),
  key: event => fbd.key(event),
  disarm: () => (fbd.tool = null),
  deselect: () => (fbd.sel = fbd.selWire = fbd.drag = fbd.rubber = null),
  // Needs a running simulator. It lists the outputs of every block with state in the run, not just
  // those of one sheet.
  signature: () => [...ui.sim!.st.fbd.values()].map(({ out }) => out.map(inTenths)),
});

// Drops a drag that was let go without being finished. `rubber` is read before it is cleared,
// since only a band that was drawn needs a redraw.
on.letGo.push(() => {
  const drawn = fbd.rubber;
  fbd.drag = fbd.rubber = null;
  if (drawn) ui.renderHover();
});

addSheetKind('sfc', {
  icon: 'sf_new',
  note: ({ steps, routine }) => `steps · ${steps.length}${routine ? ' · sub' : ''}`,
  size: sheet => [CHART_WIDTH, sheetH(sheet)],
  svg: (sheet, print) => sfc.svg(sheet, print),
  hint: 'Sequential function chart: one step is active at a time. Double-click a step (or Enter) to edit its action and transitions. Insert adds a step, Alt+Up / Alt+Down moves it, Delete removes it.',
  press: event => sfc.down(event),
  key: event => sfc.key(event),
  deselect: () => (sfc.sel = null),
  // Changes with the active step and once per 100 of its time: 1250 gives 12, and so does 1299. It
  // is undefined while the run has no state for this chart.
  signature({ id }) {
    const chart = ui.sim!.st.sfc.get(id);
    return chart && [chart.at, Math.floor(chart.t / 100)];
  },
});

/**
 * Arms a block for placing, and first makes a diagram if the project has none. Showing a sheet
 * puts the plain tool back, so the block type must be set last.
 */
function fbPlace(type: string): void {
  ui.stopSim();
  if (!showKind(ui, 'fbd')) fbNew(ui);
  ui.setTool('select');
  fbd.setTool(type);
}

/**
 * A new chart comes with its example steps, so none is added to it. Otherwise the dialog opens on
 * the selected step, which relies on `add` having selected the one it made.
 */
function sfStep(): void {
  if (!showKind(ui, 'sfc')) return void sfNew(ui);
  ui.stopSim();
  sfc.add();
  sfEditStep(ui);
}

// Every block type gets an action of its own, `fb_` and its key. These are spread in last, so a
// type called `new` would replace `fb_new`.
addActions({
  ct_newst: () => ctNewST(ui),
  ct_newfb: () => ctNewFB(ui),
  ct_tost: () => ctToST(ui),
  ct_data: () => ctData(ui),
  ct_export: () => ctExport(ui),
  ct_import: () => ctImport(ui),
  sf_new: () => sfNew(ui),
  sf_step: sfStep,
  sf_edit: () => sfEditStep(ui),
  fb_new: () => fbNew(ui),
  ...Object.fromEntries(Object.keys(BLOCKS).map(type => [`fb_${type}`, () => fbPlace(type)])),
});
