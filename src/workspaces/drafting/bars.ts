// The command line and the status bar at the foot of the board, and the menus that open on it.
import { html } from 'lit-html';
import { dist } from '../../base/vec2';
import { activeColor } from '../../engine/draft/colors';
import type { SnapKind } from '../../engine/draft/grips';
import { type MenuItem, openMenu } from '../../ui/menu';
import type { DraftUI } from './command-line';
import { bearing, fixed } from './commands/inquire';
import { setLayer } from './layers';
import { inkOf } from './paper';
import type { Pointer } from './pointer';
import { SNAP_NAMES } from './snaps';

/**
 * `as const` keeps the flags as literal names, so that `ui[flag]` in toggle is checked against the
 * fields of DraftUI.
 */
export const TOGGLES = [
  { flag: 'gsnap', name: 'Snap', key: 'F9', tip: 'Snap to grid (F9)' },
  { flag: 'gridOn', name: 'Grid', key: 'F7', tip: 'Grid (F7)' },
  { flag: 'ortho', name: 'Ortho', key: 'F8', tip: 'Ortho: straight lines only (F8)' },
  { flag: 'osnap', name: 'Osnap', key: 'F3', tip: 'Object snap (F3). Right-click to choose which.' },
] as const;

export function toggle(ui: DraftUI, { flag, name }: (typeof TOGGLES)[number]): void {
  // The flag must change first, since the echo reports the new state. The echo asks only for a
  // light redraw, hence the full one after it.
  ui[flag] = !ui[flag];
  ui.echo(`<${name} ${ui[flag] ? 'on' : 'off'}>`);
  ui.hooks.draw(true);
}

function snapMenu(ui: DraftUI, event: MouseEvent): void {
  const items = (Object.keys(SNAP_NAMES) as SnapKind[]).map(kind => ({
    label: SNAP_NAMES[kind],
    check: ui.snapSet.has(kind),
    // `delete` answers true when the kind was in the set, and then nothing is added; when it was
    // not, it answers false and `add` runs. The set itself is changed, never replaced.
    run: () => ui.snapSet.delete(kind) || ui.snapSet.add(kind),
  }));
  openMenu(items, event.clientX, event.clientY - 240);
}

function layerMenu(ui: DraftUI, event: MouseEvent): void {
  const items = ui.D.layers.map(({ name, on, lock }) => ({
    label: `${name}${on ? '' : '  (off)'}${lock ? '  (locked)' : ''}`,
    check: name === ui.D.cur,
    run: () => setLayer(ui, name),
  }));
  // Estimates the menu's height so that it opens above the bar, at least 4 pixels from the top.
  // With 5 layers and a click at 700 that is 700 - 30 - 24 * 6 = 526; the extra row is "Layers…".
  const top = Math.max(4, event.clientY - 30 - 24 * (items.length + 1));
  openMenu([...items, '-', { label: 'Layers…', run: () => ui.run('LAYER') }], event.clientX - 60, top);
}

export function contextItems(ui: DraftUI): MenuItem[] {
  // The command's name is the label in capitals unless one is given, so "Move" runs MOVE. A name
  // that is not in the command table does nothing in `run`.
  const command = (label: string, name = label.toUpperCase()): MenuItem =>
    label === '-' ? label : { label, run: () => ui.run(name) };
  const repeat = ui.lastCmd ? [command(`Repeat ${ui.lastCmd}`, ui.lastCmd), '-'] : [];
  if (ui.selected().length) {
    // Split at the spaces, so these labels must be single words; the dashes come out as
    // separators. A label of several words needs its own call with a name, as "Send to a Sketch"
    // has.
    const edits = 'Move Copy Rotate Scale Mirror - Erase Explode - Properties'.split(' ');
    return [...repeat, ...edits.map(label => command(label)), command('Send to a Sketch', 'TOSKETCH')];
  }
  // `selectAll` is an arrow property and can be passed on bare; `zoomExtents` is a method and
  // would lose its `this`.
  const view = [
    { label: 'Zoom Extents', run: () => ui.zoomExtents() },
    { label: 'Select All', run: ui.selectAll },
  ];
  return [...repeat, ...view, command('Paste', 'PASTECLIP')];
}

function readout({ cur, wait }: DraftUI, { grip }: Pointer): string {
  // The base of the waiting prompt goes before the start of a dragged grip. With neither there is
  // no distance or bearing to show, only the position.
  const base = wait?.base ?? grip?.from;
  const place = cur.map(value => fixed(value, 3)).join(', ');
  return base ? `${place}   Δ ${fixed(dist(base, cur), 3)} < ${bearing(base, cur, 1)}` : place;
}

/**
 * Shows the last three lines of the log. The input has no value bound to it, so redrawing does not
 * overwrite what is being typed.
 */
export const bars = (ui: DraftUI, pointer: Pointer) => html`
  <div class="draft-line">
    <div class="draft-log" role="log">${ui.log.slice(-3).map(text => html`<div>${text}</div>`)}</div>
    <label><span class="draft-prompt">${ui.promptText}</span><input spellcheck="false" autocomplete="off"></label>
  </div>
  <div class="draft-status">
    <span class="draft-readout">${readout(ui, pointer)}</span>
    ${TOGGLES.map(
      one => html`
        <button aria-pressed=${ui[one.flag]} title=${one.tip} @click=${() => toggle(ui, one)}
          @contextmenu=${(event: MouseEvent) => one.flag === 'osnap' && snapMenu(ui, event)}>${one.name.toUpperCase()}</button>`,
    )}
    <button class="draft-layer" @click=${(event: MouseEvent) => layerMenu(ui, event)}>
      Layer: <span style=${`color:${inkOf(activeColor(ui.D, { layer: ui.D.cur }))}`}>■</span> ${ui.D.cur} · ${ui.D.units}
    </button>
  </div>`;
