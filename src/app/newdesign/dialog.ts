// "What do you want to create?": the kinds as tiles, and the chosen one with its few options.
import { html, nothing } from 'lit-html';
import { choice, field } from '../../ui/form';
import { art, badge, icon, micon } from '../../ui/icon';
import '../../ui/look/windows.css';
import { closeModal, showBox } from '../../ui/messages';
import { massFor } from '../document/design-file/parts';
import type { LengthUnit, MassUnit } from '../document/types';
import { LENGTH_UNITS } from '../document/units';
import { provided } from '../shell/actions';
import { A } from '../state';
import { createNewKind } from './create';
import { type KindId, MASSES, NEW_GROUPS, NEW_KINDS, type NewChoice, UNIT_SYSTEMS } from './kinds';
import './newdesign.css';

/** `open`: the list of unit systems is down. */
type NewDialogState = Required<NewChoice> & { open: boolean };

declare module '../state' {
  interface AppState {
    newDlg?: NewDialogState;
  }
}

const hasBody = () => A.result.bodies.length > 0;
const box = () => document.querySelector<HTMLElement>('.newdesign')!;

export function openNewDialog(kind?: KindId): void {
  const unit = A.defaultUnits ?? 'mm';
  const k = kind ?? A.newDlg?.k ?? 'hybrid';
  const dwgType = hasBody() ? 'drawing' : 'template';
  A.newDlg = { k, units: unit, len: unit, mass: massFor(unit), partType: 'part', dwgType, open: false };
  set({});
}

function set(choices: Partial<NewDialogState>): void {
  showBox(dialog(Object.assign(A.newDlg!, choices)));
  // What had the focus may be gone, and the keys must still come here.
  if (!box().contains(document.activeElement)) box().focus();
}

function create(): void {
  closeModal();
  void createNewKind({ ...A.newDlg! });
}

function toTutorials(): void {
  closeModal();
  A.home.tab = 'learn';
  provided('home')?.(true);
}

function onKey(event: KeyboardEvent): void {
  const { open } = A.newDlg!;
  const target = event.target as Element;
  if (event.key === 'Escape' && open) set({ open: false });
  else if (event.key !== 'Enter' || target.closest('select, .menu, .mfoot, .mhead')) return;
  else if (!open) create();
  event.preventDefault();
  event.stopPropagation();
}

function onPress({ target }: PointerEvent): void {
  if (A.newDlg!.open && !(target as Element).closest('.unitsystem')) set({ open: false });
}

function tile(k: KindId, chosen: boolean) {
  const pick = () => set({ k, open: false });
  return html`
    <button class="tile" role="option" data-kind=${k} aria-selected=${String(chosen)}
      @focus=${pick} @click=${pick} @dblclick=${create}>${art(k, 68)}${badge(NEW_KINDS[k].badge)}${NEW_KINDS[k].title}</button>`;
}

const tiles = (chosen: KindId) =>
  Object.entries(NEW_GROUPS).map(([group, heading]) => {
    const kinds = (Object.keys(NEW_KINDS) as KindId[]).filter(k => NEW_KINDS[k].group === group);
    return html`<section><h4 class="caps">${heading}</h4><div role="listbox">${kinds.map(k => tile(k, k === chosen))}</div></section>`;
  });

function unitEntry(units: NewDialogState['units'], chosen: boolean) {
  // A custom system starts from the one that was chosen before.
  const pair = units === 'custom' ? {} : { len: units, mass: massFor(units) };
  return html`
    <button class="item" aria-selected=${String(chosen)} @click=${() => set({ units, ...pair, open: false })}>
      <i class="slot">${chosen ? micon('check', 14) : nothing}</i>${UNIT_SYSTEMS[units]}
    </button>`;
}

const picked = (event: Event) => (event.target as HTMLSelectElement).value;

function unitRows({ units, len, mass, open }: NewDialogState) {
  const systems = Object.keys(UNIT_SYSTEMS) as NewDialogState['units'][];
  const custom = () => html`
    <div @change=${(event: Event) => set({ len: picked(event) as LengthUnit })}>${field('Length', choice('newlength', LENGTH_UNITS, len))}</div>
    <div @change=${(event: Event) => set({ mass: picked(event) as MassUnit })}>${field('Mass', choice('newmass', MASSES, mass))}</div>`;
  return html`
    <div class="field unitsystem"><span>Unit System</span>
      <button class="choice" aria-expanded=${String(open)} @click=${() => set({ open: !open })}>
        ${badge('drawing')}${UNIT_SYSTEMS[units]}<i>${micon('down', 10)}</i>
      </button>
      ${open ? html`<div class="menu">${systems.map(id => unitEntry(id, id === units))}</div>` : nothing}
    </div>
    ${units === 'custom' ? custom() : nothing}`;
}

const typeRow = (buttons: unknown) =>
  html`<div class="field"><span>Type</span><div class="seg">${buttons}</div></div>`;

const partRow = ({ partType }: NewDialogState) =>
  typeRow(html`
    <button title="Part" aria-pressed=${String(partType === 'part')} @click=${() => set({ partType: 'part' })}>${icon('body', 18)}</button>
    <button title="Sheet Metal Part" aria-pressed=${String(partType === 'sheet')} @click=${() => set({ partType: 'sheet' })}>${art('sheet', 18)}</button>`);

const drawingRow = ({ dwgType }: NewDialogState) =>
  typeRow(html`
    <button aria-pressed=${String(dwgType === 'drawing')} ?disabled=${!hasBody()} @click=${() => set({ dwgType: 'drawing' })}>Drawing</button>
    <button aria-pressed=${String(dwgType === 'template')} @click=${() => set({ dwgType: 'template' })}>Template</button>`);

function details(state: NewDialogState) {
  const { k } = state;
  const { title, about, points, group } = NEW_KINDS[k];
  return html`
    <div class="kind">
      ${art(k, 132)}<h3>${title}</h3><p>${about}</p>
      <ul>${points.map(point => html`<li>${micon('check', 14)}${point}</li>`)}</ul>
      ${k === 'part' ? partRow(state) : nothing}
      ${k === 'drawing' ? drawingRow(state) : nothing}
      ${group === '3d' ? unitRows(state) : nothing}
    </div>`;
}

const TITLE = 'What do you want to create?';

const dialog = (state: NewDialogState) => html`
  <section class="modal newdesign" role="dialog" aria-modal="true" aria-label=${TITLE} tabindex="-1"
    @keydown=${onKey} @pointerdown=${onPress}>
    <header class="mhead">
      <span class="grow">${TITLE}</span>
      <button class="ibtn" title="Close" @click=${closeModal}>${micon('close', 12)}</button>
    </header>
    <div class="two"><div class="kinds">${tiles(state.k)}</div>${details(state)}</div>
    <footer class="mfoot">
      <button class="link" @click=${toTutorials}>Watch the tutorials</button>
      <span class="faint grow">Double-click a tile to start straight away</span>
      <button class="btn" @click=${closeModal}>Cancel</button>
      <button class="btn primary" @click=${create}>Create New</button>
    </footer>
  </section>`;
