// The window that says which keys and mouse buttons do what.
import { html } from 'lit-html';
import { modal } from '../../../ui/messages';
import { table } from '../../../ui/table';

const LISTS: Record<string, [action: string, keys: string][]> = {
  Mouse: [
    ['Pan', 'Middle-drag'],
    ['Orbit', 'Shift + middle-drag'],
    ['Zoom', 'Mouse wheel (toward cursor)'],
    ['Select', 'Left-click (Shift/Ctrl adds)'],
    ['Window select', 'Drag left → right'],
    ['Crossing select', 'Drag right → left'],
    ['Edge loop', 'Double-click an edge'],
    ['Marking menu', 'Right-click'],
  ],
  Model: [
    ['Command search', 'S'],
    ['Extrude', 'E'],
    ['Press Pull', 'Q'],
    ['Fillet', 'F'],
    ['Hole', 'H'],
    ['Move/Copy', 'M'],
    ['Measure', 'I'],
    ['Joint', 'J'],
    ['Show/Hide', 'V'],
    ['Scripts and Add-Ins', 'Shift+S'],
    ['Window / Freeform / Paint select', '1 / 2 / 3'],
    ['Fit', 'F6'],
    ['Undo / Redo', 'Ctrl+Z / Ctrl+Y'],
    ['Save / Save As', 'Ctrl+S / Ctrl+Shift+S'],
    ['Open / New', 'Ctrl+O / Ctrl+N'],
    ['Delete', 'Del'],
    ['OK / Cancel', 'Enter / Esc'],
  ],
  Sketch: [
    ['Line', 'L'],
    ['2-Point Rectangle', 'R'],
    ['Center Diameter Circle', 'C'],
    ['Sketch Dimension', 'D'],
    ['Construction', 'X'],
    ['Type a size while drawing', 'numbers, Tab for next value'],
    ['End line chain', 'Double-click or Esc'],
  ],
};

const list = ([heading, rows]: [string, [string, string][]]) => html`
  <section>
    <h3>${heading}</h3>
    ${table([], rows)}
  </section>`;

export const showShortcuts = (): void =>
  modal(
    'KEYBOARD SHORTCUTS AND MOUSE',
    html`<div class="mbody scroll keylists">${Object.entries(LISTS).map(list)}</div>`,
  );
