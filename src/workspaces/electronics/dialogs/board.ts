// The settings of the board: its size, its design rules, and the layers that are shown.
import { html } from 'lit-html';
import { info, length } from '../../../app/commands/kit/rows';
import { command } from '../../../app/commands/table';
import { resizeBoard } from '../../../engine/elec/edit/board';
import type { DesignRules, LayerSwitch } from '../../../engine/elec/types';
import { closeModal, modal } from '../../../ui/messages';
import { ui } from '../edits';

/** A box left empty counts as 0. */
const size = <K extends string>(key: K, label: string, step: number) => ({
  ...length(key, label, step),
  otherwise: 0,
});
/**
 * The fallback also takes the place of negative numbers and NaN, since neither is greater than 0.
 */
const positiveOr = (entry: number, otherwise: number) => (entry > 0 ? entry : otherwise);

export const boardSize = command<{ w: number; h: number; thickness: number; corner: number }>({
  defaults() {
    // A board may lack a thickness or a corner radius; the dialog then starts from 1.6 and 0.
    const { w, h, thickness = 1.6, corner = 0 } = ui.brd;
    return { w, h, thickness, corner };
  },
  fields: () => [
    size('w', 'Width', 1),
    size('h', 'Height', 1),
    size('thickness', 'Thickness', 0.1),
    size('corner', 'Corner Radius', 1),
    info('A rectangular board from (0, 0). Use Outline to draw any other shape.'),
  ],
  build: () => null,
  onOk({ values: { w, h, thickness, corner } }) {
    ui.edit(() => {
      // An empty width is 0 and becomes 60, an empty height 40. Any other entry is raised to at
      // least 5, so 3 gives 5 and 80 stays 80. A negative corner radius becomes 0.
      resizeBoard(ui.brd, Math.max(5, w || 60), Math.max(5, h || 40), Math.max(0, corner));
      ui.brd.thickness = positiveOr(thickness, 1.6);
    });
    // Fitted after the edit, so that the view goes by the new size.
    ui.fit();
  },
});

/**
 * The grid sits on the board itself and not among its rules. It is merged into the dialog's values
 * here and split off again in `onOk`.
 */
export const designRules = command<DesignRules & { grid: number }>({
  defaults: () => ({ ...ui.brd.rules, grid: ui.brd.grid }),
  fields: () => [
    size('clearance', 'Clearance', 0.05),
    size('traceWidth', 'Trace Width', 0.05),
    size('minWidth', 'Minimum Width', 0.05),
    size('viaD', 'Via Diameter', 0.1),
    size('viaDrill', 'Via Drill', 0.1),
    size('grid', 'Board Grid', 0.127),
    info('0.25 mm clearance / 0.3 mm traces suit JLCPCB, PCBWay and OSH Park standard boards.'),
  ],
  build: () => null,
  onOk: ({ values }) =>
    ui.edit(() => {
      const { brd } = ui;
      // Copies just these five by name, so `grid` does not end up in `brd.rules`. An entry of 0 or
      // less keeps the old rule: a clearance of 0.2 with its box emptied stays 0.2.
      for (const rule of ['clearance', 'traceWidth', 'minWidth', 'viaD', 'viaDrill'] as const)
        brd.rules[rule] = positiveOr(values[rule], brd.rules[rule]);
      brd.grid = positiveOr(values.grid, brd.grid);
    }),
});

/**
 * Pairs the key in `brd.layers` with its label; the rows of the dialog follow this order.
 */
const LAYERS: [LayerSwitch, string][] = [
  ['top', 'Top copper'],
  ['bottom', 'Bottom copper'],
  ['pads', 'Pads'],
  ['vias', 'Vias'],
  ['zones', 'Polygons'],
  ['unrouted', 'Unrouted (airwires)'],
  ['tplace', 'Top silkscreen'],
  ['bplace', 'Bottom silkscreen'],
  ['tnames', 'Top names'],
  ['tvalues', 'Top values'],
  ['dimension', 'Dimension (outline)'],
];

/** What is shown is no change to the design. */
export function elecLayers(): void {
  // Each box writes to the board as soon as it changes and redraws, without `ui.edit`. The OK
  // button therefore only closes the dialog and has nothing to apply.
  const row = ([layer, label]: (typeof LAYERS)[number]) => {
    const show = (event: Event) => {
      ui.brd.layers[layer] = (event.target as HTMLInputElement).checked;
      ui.render();
    };
    // `.checked` binds the property and not the attribute, since the attribute would set only the
    // box's initial state.
    return html`
      <label class="check"><input type="checkbox" .checked=${ui.brd.layers[layer]} @change=${show}>${label}</label>`;
  };
  modal(
    'LAYERS',
    html`
      <div class="mbody elec-layers">${LAYERS.map(row)}</div>
      <footer class="mfoot"><button class="btn primary" @click=${closeModal}>OK</button></footer>`,
  );
}
