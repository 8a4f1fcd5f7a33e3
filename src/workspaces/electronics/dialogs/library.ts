// The part library: every device with its symbol, by category or by search, to be placed on the sheet.
import { holdsText } from '../../../base/names';
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { unsafeSVG } from 'lit-html/directives/unsafe-svg.js';
import { hook } from '../../../base/hook';
import { SC } from '../../../engine/elec/drawing/colours';
import { symbolSvg } from '../../../engine/elec/drawing/symbol';
import { symbolBox } from '../../../engine/elec/hits';
import { DEVICES, deviceById, removeDevice } from '../../../engine/elec/library/registry';
import type { Device } from '../../../engine/elec/types';
import { closeModal, modal, toast } from '../../../ui/messages';
import { ui } from '../edits';
import { onTab } from '../tab';

/** Where more parts come from. The import fills this, and opens the library on what it brought. */
export interface PartSources {
  /**
   * Each id goes back to `openSite` when its button is clicked; the label is what the button
   * shows.
   */
  sites: readonly (readonly [id: string, label: string])[];
  openSite(id: string): void;
  pickFiles(): void;
  /** Keeps the imported devices for the next start. */
  store(): void;
}
/**
 * Gives null until it is filled, and the library then leaves out the online sites and the import
 * button.
 */
export const partSources = hook((): PartSources | null => null);

const HOW = 'Double-click or Place, then click on the sheet. R rotates, M mirrors, Esc stops.';

/**
 * The text that the search runs over, so a part is also found by its value, category or
 * description.
 */
const searchText = ({ name, id, value, cat, description }: Device) =>
  [name, id, value, cat, description].join(' ');

/** `shown` is the id of a device to select; `footer` takes the place of the line that says how to place. */
export function elecLibrary(shown?: string, footer: unknown = HOW): void {
  if (!onTab('SCHEMATIC')) return;
  // Lives as long as one opening of the library; the handlers below share it.
  const state = { chosen: shown ?? '', category: '', search: '' };
  const sources = partSources();

  // Changes to the state that must show go through here, because the dialog is redrawn only by
  // `draw`.
  const update = (change: Partial<typeof state>) => {
    Object.assign(state, change);
    draw();
  };
  // A chosen category wins, and the search text is then not looked at.
  const listed = () =>
    DEVICES.filter(device =>
      state.category ? device.cat === state.category : holdsText(searchText(device), state.search),
    );

  // The choice can be empty, or name a device that has been removed since, so it is looked up
  // again before the dialog closes and the tool is armed with it.
  function place(): void {
    if (!deviceById(state.chosen)) return void toast('Pick a part');
    closeModal();
    ui.setTool('add', state.chosen);
  }

  /** Enter takes the marked part, or the first one that the search has left. */
  function enter(event: KeyboardEvent): void {
    // Only the search box and the rows react, so Enter on a category, on Place or on the × keeps
    // its usual effect as a press of that button.
    if (event.key !== 'Enter' || !(event.target as Element).matches('input, .device')) return;
    event.preventDefault();
    const ids = listed().map(({ id }) => id);
    // If the search has left C1 and C2 while R1 is still marked, C1 is taken. With nothing left
    // the choice is emptied, and `place` asks for a part.
    if (!ids.includes(state.chosen)) state.chosen = ids[0] ?? '';
    place();
  }

  function remove(event: Event, { id }: Device): void {
    event.stopPropagation();
    // A placed part refers to its device by id, so a device in use on the sheet must stay in the
    // registry.
    if (ui.sch.parts.some(part => part.dev === id))
      return void toast('That part is used in this design. Delete it from the schematic first.', 'err');
    removeDevice(id);
    sources?.store();
    // If the last device of the category has gone, its row vanishes from the left column too. The
    // list then falls back to the search, where it would otherwise stay empty.
    update({ category: DEVICES.some(device => device.cat === state.category) ? state.category : '' });
  }

  // Typing drops the category, or `listed` would go on ignoring the text.
  const search = (event: Event) => update({ search: (event.target as HTMLInputElement).value, category: '' });

  const categoryRow = (category: string) => html`
    <button class="item" aria-selected=${category === state.category} @click=${() => update({ category })}>${category}</button>`;

  // A row can take the focus, and getting it is what selects the device, by click or by Tab. A
  // double-click therefore places the row it falls on. Focus events do not bubble, so focusing the
  // × does not select its row.
  const deviceRow = (device: Device) => html`
    <div class="item device" role="option" tabindex="0" data-id=${device.id} title=${device.description || nothing}
      aria-selected=${device.id === state.chosen} @focus=${() => update({ chosen: device.id })} @dblclick=${place}>
      ${preview(device)}
      <span class="grow"><b>${device.name}</b><small class="dim">${details(device)}</small></span>
      ${device.imported ? html`<button class="ibtn" title="Remove from my parts" @click=${(event: Event) => remove(event, device)}>×</button>` : nothing}
    </div>`;

  // Builds the whole dialog from the state each time. `repeat` keys the rows by device id, so a
  // row keeps its element, and with it the focus, while the list around it changes.
  const draw = () => {
    const devices = listed();
    modal(
      'PLACE COMPONENT',
      html`
        <div class="mbody elec-library" @keydown=${enter}>
          <nav class="scroll">
            <label class="well"><input placeholder="Search parts" spellcheck="false" autocomplete="off" @input=${search}></label>
            ${[...new Set(DEVICES.map(device => device.cat))].map(categoryRow)}
            ${sources ? sourceRows(sources) : nothing}
          </nav>
          <div class="devices scroll" role="listbox">${
            devices.length
              ? repeat(devices, device => device.id, deviceRow)
              : html`<p class="dim">No part fits “${state.search}”.${sources ? ' The left column finds it online, or imports its files.' : ''}</p>`
          }</div>
        </div>
        <footer class="mfoot">
          <p class="dim grow">${footer}</p>
          <button class="btn primary" @click=${place}>Place</button>
        </footer>`,
    );
  };

  // The order matters: any dialog still open is closed first, and the search box and the marked
  // row can only be found once `draw` has made them. Without a marked row nothing is scrolled.
  closeModal();
  draw();
  document.querySelector<HTMLElement>('.elec-library input')?.focus();
  document.querySelector('.elec-library .device[aria-selected=true]')?.scrollIntoView({ block: 'center' });
}

const sourceRows = ({ sites, openSite, pickFiles }: PartSources) => html`
  <h4>Find a part online</h4>
  ${sites.map(([id, label]) => html`<button class="item" @click=${() => openSite(id)}>${label}</button>`)}
  <button class="btn" @click=${() => pickFiles()}>Import KiCad files…</button>`;

function preview(device: Device) {
  // Half the side of a square view around the symbol's origin: the largest distance in its box, at
  // least 13, plus a margin of 1. A box reaching from -20 to 20 gives 21 and a view 42 wide; small
  // symbols share a half side of 14 and so the same scale.
  const half = Math.max(13, ...symbolBox(device).map(Math.abs)) + 1;
  // Draws a made-up part at the origin, without rotation or mirroring. The `scale(1 -1)` below
  // turns it upright, as y points down in SVG.
  const { g } = symbolSvg({ dev: device.id, x: 0, y: 0, rot: 0, mirror: false, ref: '', value: '' }, SC.sym);
  // The graphics of a symbol hold nothing but numbers.
  return html`
    <svg width="64" height="64" viewBox="${-half} ${-half} ${2 * half} ${2 * half}">
      <g transform="scale(1 -1)">${unsafeSVG(g)}</g>
    </svg>`;
}

/**
 * An imported device shows its pin count in place of a value: 3 pins and no package give "3 pins ·
 * no footprint". Empty pieces are filtered out, so no separator is left hanging.
 */
function details({ imported, symbol, value, footprints }: Device): string {
  const packages = footprints.map(footprint => footprint.id).join(', ') || (imported ? 'no footprint' : '');
  return [imported ? `${symbol.pins.length} pins` : value, packages].filter(Boolean).join(' · ');
}
