// The tag window: every tag of the project by kind, with its live value.
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { namesOf, type PlcSimState, type TagInfo, type TagKind, tagList } from '../../../engine/controls';
import { ui } from '../core';
import * as values from './tag-values';
import { toggleTrendTag } from './trend';

/**
 * Ties kinds of tag to the function that draws their value. An empty string for watched still
 * allows charting and breaks, on the bare name, so it must be told apart from undefined.
 */
interface Group {
  heading: string;
  kinds: TagKind[];
  value(st: PlcSimState, name: string, kind: TagKind): unknown;
  /** What follows the name in the reference that is charted or watched; absent where neither can be done. */
  watched?: string;
}

/**
 * The window follows this order. A tag whose kind stands in no group would pass the filter and
 * still get no row, so a new kind needs an entry here.
 */
const GROUPS: Group[] = [
  { heading: 'INPUTS', kinds: ['input'], value: values.inputValue, watched: '' },
  { heading: 'BITS', kinds: ['bit', 'ons'], value: values.bitValue, watched: '' },
  { heading: 'TIMERS', kinds: ['timer'], value: values.timerValue, watched: '.ACC' },
  { heading: 'COUNTERS', kinds: ['counter'], value: values.counterValue, watched: '.ACC' },
  { heading: 'SHIFT / STACK CONTROL', kinds: ['control'], value: values.controlValue },
  { heading: 'NUMBERS', kinds: ['number'], value: values.numberValue, watched: '' },
  { heading: 'ARRAYS', kinds: ['array'], value: values.arrayValue },
  { heading: 'TEXT', kinds: ['text'], value: values.textValue },
  { heading: 'STRUCTURES', kinds: ['struct'], value: values.structValue },
];

/**
 * Kept outside the rendering, so the search survives redraws and the closing of the window.
 */
let filter = '';

/**
 * Without an argument the window flips; with one it is set to that state. When the surface fits
 * itself, fitting takes the place of the plain redraw.
 */
export function toggleTags(on = !ui.tagsOn): void {
  ui.tagsOn = on;
  if (ui.surface.autoFit) ui.fit();
  else ui.redraw();
}

function toggleBreak(ref: string): void {
  // Set.delete tells whether the reference was there, so one call both removes a break and decides
  // whether to add it.
  if (!ui.breaks.delete(ref)) ui.breaks.add(ref);
  // Whatever prev held was taken under the former set of breaks, so it is dropped with each change
  // to them.
  if (ui.sim) ui.sim.prev = null;
  renderTags();
}

/**
 * Both buttons take their pressed look from the project and from ui.breaks. The reference carries
 * the suffix of its group: a timer T1 is charted and watched as T1.ACC.
 */
const toggles = (ref: string) => html`
  <button class="watch" title="Show this tag on the trend chart" aria-pressed=${!!ui.proj.trend?.includes(ref)}
    @click=${() => toggleTrendTag(ref)}>∿</button>
  <button class="watch" title="Pause the simulator when this tag changes" aria-pressed=${ui.breaks.has(ref)}
    @click=${() => toggleBreak(ref)}>‖</button>`;

/** What a program text calls a tag whose name it cannot write. */
function inTexts(name: string): string {
  // An empty result means that the name can be written as it is, and tagRow then leaves it out of
  // the tooltip.
  const form = ui.cached(namesOf).formOf(name);
  return form === name ? '' : `${form} in Structured Text`;
}

function tagRow({ name, kind, addr, desc }: TagInfo, { value, watched }: Group) {
  const st = ui.sim?.st;
  // Without a run a structure can still show its starting values; the other kinds get a dash.
  const shown = st ? value(st, name, kind) : kind === 'struct' ? values.structValue(st, name) : '—';
  return html`
    <div class="tag">
      <span class="name" title=${[desc, inTexts(name)].filter(Boolean).join(' · ') || nothing}>${name}${kind === 'array' ? '[ ]' : ''}
        <small class="faint">${kind === 'struct' ? desc : addr}</small></span>
      ${watched === undefined ? nothing : toggles(name + watched)}
      <span class="value">${shown}</span>
    </div>`;
}

function tagRows() {
  // Both sides are put in capitals, so "mot" finds "Motor". An empty search matches every tag,
  // because any text includes the empty string.
  const wanted = filter.trim().toUpperCase();
  const fits = ({ name, desc = '' }: TagInfo) =>
    [name, desc].some(text => text.toUpperCase().includes(wanted));
  const tags = ui.cached(tagList).filter(fits);
  if (!tags.length)
    return html`<p class="dim">${wanted ? 'No tag matches that.' : 'No tags yet — place some instructions.'}</p>`;
  return GROUPS.map(group => {
    // Collected kind by kind: in BITS the bit tags all stand before the ons tags, each kind in the
    // order of the list.
    const own = group.kinds.flatMap(kind => tags.filter(tag => tag.kind === kind));
    // Keyed by name, so that a row and a field in it stay with their tag when the filter takes
    // rows away above it.
    const rows = repeat(
      own,
      ({ name }) => name,
      tag => tagRow(tag, group),
    );
    return own.length ? html`<h3>${group.heading}</h3>${rows}` : nothing;
  });
}

function onFilter({ target }: Event): void {
  // The search field lies outside any data-number mark, so typing here does not hold back the
  // drawing that follows.
  filter = (target as HTMLInputElement).value;
  renderTags();
}

/**
 * Keys typed into a field stop here and do not reach handlers further out, while combinations with
 * Ctrl pass. Enter and Escape leave the field, and in the list that sets off the focusout handler,
 * which calls touchSim.
 */
function onKey(event: KeyboardEvent): void {
  const field = event.target;
  if (!(field instanceof HTMLInputElement) || event.ctrlKey) return;
  event.stopPropagation();
  if (event.key === 'Enter' || event.key === 'Escape') field.blur();
}

/**
 * Clear goes through operate, so the banner disappears with the redraw that follows.
 */
const faultBanner = (st: PlcSimState) => html`
  <div class="fault" role="alert">
    <span><b>FAULT</b> ${st.fault}</span>
    <button class="btn" @click=${() => values.operate(() => (st.fault = null))}>Clear</button>
  </div>`;

export function renderTags(): void {
  const [panel, { sim, tagsOn }] = [ui.panel('ctTags'), ui];
  // Set before the early return, so the window can be hidden even while a field in it has the
  // focus.
  panel.toggleAttribute('hidden', !tagsOn);
  // What is being typed is never overwritten.
  if (!tagsOn || (sim && panel.querySelector('[data-number] :focus'))) return;
  const [look, badge] = !sim
    ? ['faint', 'Press Run for live values']
    : sim.paused
      ? ['paused', '❚❚ PAUSED']
      : ['scanning', '● LIVE'];
  render(
    html`
      <header @keydown=${onKey}>
        <b class="caps">TAGS</b><span class=${look}>${badge}</span>
        <label class="well"><input placeholder="Find a tag…" spellcheck="false" @input=${onFilter}></label>
      </header>
      <div class="scroll" @keydown=${onKey} @focusout=${() => ui.touchSim()}>
        ${sim?.st.fault ? faultBanner(sim.st) : nothing}${tagRows()}
      </div>`,
    panel,
  );
}
