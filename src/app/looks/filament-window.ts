// The window FILAMENT LIBRARY.
import { html, nothing } from 'lit-html';
import { type FilamentCatalog, type FilamentEntry, hasNumbers } from '../../engine/filaments/catalogue';
import { type FilamentSort, filamentsByType, showKg } from '../../engine/filaments/listing';
import { PARTS } from '../../engine/filaments/standard-parts';
import { choice } from '../../ui/form';
import { micon } from '../../ui/icon';
import { closeModal, modal, toast } from '../../ui/messages';
import { selectedBodies } from '../selection/bodies';
import { A } from '../state';
import { awaitsTest, FILS, filamentCatalog, filamentTests, markSeen, useFilament } from './filaments';
import { TestStopped } from './stress-test';
import './looks.css';

const SORTS: [FilamentSort, string][] = [
  ['name', 'Sort: name'],
  ['strong', 'Sort: strongest'],
  ['stiff', 'Sort: stiffest'],
  ['hook', 'Sort: hook test'],
];

let busy = false;
/** Tried once each time the window opens. */
const failed = new Set<string>();
let typing: ReturnType<typeof setTimeout> | undefined;

export async function filamentLibrary(): Promise<void> {
  const catalogue = await filamentCatalog().catch(() =>
    toast('The filament list could not be loaded', 'err'),
  );
  failed.clear();
  if (catalogue) draw(catalogue);
}

const isOpen = () => !!document.querySelector('#modal .filaments');
const redraw = (catalogue: FilamentCatalog) => isOpen() && draw(catalogue);

function draw(catalogue: FilamentCatalog): void {
  const groups = filamentsByType(catalogue.filaments, FILS);
  const list = groups.map(([type, filaments]) => html`<h3 class="group">${type}</h3>${filaments.map(row)}`);
  const parts = Object.values(PARTS)
    .map(({ name, what }) => `${name} (${what})`)
    .join('; ');
  modal(
    'FILAMENT LIBRARY',
    html`
      <div class="mbody filaments">
        <nav class="scroll">${brands(catalogue)}</nav>
        <div class="found">
          ${tools(catalogue)}
          <p class="dim">${explanation(catalogue)}</p>
          <div class="scroll grow">
            ${groups.length ? list : html`<p class="faint">Nothing here yet. This brand's filaments are added when its reader has run.</p>`}
          </div>
          <p class="faint">
            The standard stress test: ${parts}. The load shown is where the part reaches the filament's strength.
          </p>
        </div>
      </div>`,
  );
  markSeen(catalogue);
  void testShown(
    catalogue,
    groups.flatMap(([, filaments]) => filaments),
  );
}

async function testShown(catalogue: FilamentCatalog, shown: FilamentEntry[]): Promise<void> {
  const waiting = shown.filter(filament => awaitsTest(filament) && !failed.has(filament.id));
  if (busy || !waiting.length) return;
  busy = true;
  try {
    for (const filament of waiting) {
      await filamentTests([filament]);
      redraw(catalogue);
    }
  } catch (error) {
    if (error instanceof TestStopped) {
      // The Escape that stopped it was meant for the window, too. The next visit goes on.
      if (isOpen()) closeModal();
    } else {
      // The others share its solves, so each would fail again.
      for (const { id } of waiting.filter(awaitsTest)) failed.add(id);
      console.warn('The stress tests ended early:', error);
    }
  }
  busy = false;
  redraw(catalogue);
}

function brands(catalogue: FilamentCatalog) {
  const entry = (id: string | null, name: string) => {
    const count = catalogue.filaments.filter(({ brand }) => !id || brand === id).length;
    const choose = () => {
      FILS.brand = id;
      draw(catalogue);
    };
    return count || !id
      ? html`<button class="item" aria-selected=${FILS.brand === id} @click=${choose}>${name}<span class="key">${count}</span></button>`
      : nothing;
  };
  return [entry(null, 'All brands'), ...catalogue.brands.map(({ id, name }) => entry(id, name))];
}

function tools(catalogue: FilamentCatalog) {
  const search = ({ target }: Event) => {
    FILS.q = (target as HTMLInputElement).value;
    clearTimeout(typing);
    typing = setTimeout(() => redraw(catalogue), 250);
  };
  const sort = ({ target }: Event) => {
    FILS.sort = (target as HTMLSelectElement).value as FilamentSort;
    draw(catalogue);
  };
  return html`
    <header>
      <label class="well">${micon('search', 14)}
        <input placeholder="Search (name or type, e.g. PETG)" spellcheck="false" .value=${FILS.q} @input=${search}>
      </label>
      <div @change=${sort}>${choice('filamentSort', SORTS, FILS.sort)}</div>
    </header>`;
}

function explanation({ updated }: FilamentCatalog): string {
  const whose = ['every body', 'the selected body'][selectedBodies().length] ?? 'the selected bodies';
  return `"Use" sets the filament as the physical material of ${whose}, so mass and stress studies use its real numbers. Test results are for solid (100% infill) prints; printed parts are weakest across the layers. List updated ${updated}.`;
}

function use(filament: FilamentEntry): void {
  const keys = selectedBodies().length ? selectedBodies() : A.result.bodies.map(body => body.key);
  if (!keys.length) return void toast('There is no body yet to give this filament to', 'err');
  useFilament(filament, keys);
  toast(`${filament.full} set on ${keys.length} ${keys.length > 1 ? 'bodies' : 'body'}`);
}

const row = (filament: FilamentEntry) => html`
  <article>
    <header>
      <b>${filament.full}</b>${FILS.fresh.has(filament.id) ? html`<mark>NEW</mark>` : nothing}
      <button class="btn end" @click=${() => use(filament)}>Use</button>
    </header>
    <p class="dim">${figures(filament)}</p>
    <p>${testLine(filament)}</p>
    ${filament.src ? html`<p class="faint source">Source: ${filament.src}</p>` : nothing}
  </article>`;

function figures(filament: FilamentEntry): string {
  const { strength, strengthZ, E = 0, Ekind, rho, note } = filament;
  if (!hasNumbers(filament))
    return `No stress test: ${note || 'no strength numbers on file for this filament yet'}`;
  return [
    `Strength ${strength} MPa${strengthZ ? ` (across layers ${strengthZ})` : ''}`,
    `Stiffness ${Math.round(E)} MPa${Ekind === 'bending' ? ' (bending)' : ''}`,
    ...(rho ? [`${rho} g/cm³`] : []),
  ].join(' · ');
}

function testLine(filament: FilamentEntry) {
  if (!hasNumbers(filament)) return nothing;
  const result = FILS.tests.get(filament.id);
  if (!result) return failed.has(filament.id) ? 'The stress test failed.' : 'Running the stress test…';
  const { hook, beam, pull } = result.parts;
  const kg = (load: number) => html`<b>${showKg(load)} kg</b>`;
  const across = hook.maxLoadAcrossKg ? html` (${kg(hook.maxLoadAcrossKg)} across layers)` : nothing;
  return html`Hook holds about ${kg(hook.maxLoadKg)}${across} · beam about ${kg(beam.maxLoadKg)}, bends ${beam.moveMmPerKg.toFixed(1)} mm per kg · pull bar about ${kg(pull.maxLoadKg)}`;
}
