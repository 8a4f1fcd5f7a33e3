// The recent designs as cards, with the bar that searches and sorts them.
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { designName } from '../../base/file-names';
import { safeThumb } from '../../base/pictures';
import { choice } from '../../ui/form';
import { badge, icon, micon } from '../../ui/icon';
import { NO_EFFECT } from '../../ui/idle';
import { openMenu, showCtx } from '../../ui/menu';
import { orSay } from '../document/say';
import { openDesign } from '../project/folders';
import { A } from '../state';
import type { HomeState } from './state';
import { change, redraw, refresh } from './parts';
import { chooseFiles, type HomeFile, lastUsed, listedFiles } from './recent';

/** What was listed last stays on show while the host is asked again. */
let files: HomeFile[] | null = null;
/**
 * The latest request, kept so that an older answer can be told from it.
 */
let asked: Promise<HomeFile[]>;
/**
 * Path of the card that last had the focus; empty before that.
 */
let selected = '';

/**
 * Only the newest request may set the list. If a second call starts while the first still waits,
 * the first finds that asked is no longer its own promise and drops its answer, even when it
 * arrives last.
 */
export async function fillRecent(): Promise<void> {
  const mine = (asked = listedFiles());
  const found = await mine;
  if (mine === asked) files = found;
}

/**
 * Built once and used for each card; undefined takes the user's own locale.
 */
const CLOCK = new Intl.DateTimeFormat(undefined, { hour: 'numeric', minute: '2-digit' });

/**
 * Month, day and year in a fixed order, with only the time following the locale. getMonth counts
 * from 0, hence the + 1.
 */
function dateText(ms: number): string {
  const date = new Date(ms);
  return `${date.getMonth() + 1}/${date.getDate()}/${date.getFullYear()} ${CLOCK.format(date)}`;
}

/**
 * preventDefault keeps the browser's own context menu from opening as well. The host is taken as
 * present, since cards are listed only when it is.
 */
function fileMenu(event: MouseEvent, path: string): void {
  event.preventDefault();
  showCtx(event.clientX, event.clientY, [
    ['Open', () => openDesign(path)],
    ['Show in folder', () => orSay(kelderonHost!.showItem(path), 'Could not show the file: ')],
  ]);
}

/** Nothing acts on ticked designs yet. */
const TICK = html`
  <label class="check" title=${NO_EFFECT} @dblclick=${(event: Event) => event.stopPropagation()}><input type="checkbox" aria-label="Tick"></label>`;

/**
 * One card, which opens its design on a double click or Enter. Selection follows the focus, so a
 * click and the Tab key both select. The icon stands in when there is no thumbnail to show.
 */
function designCard(file: HomeFile) {
  const { path } = file;
  const thumb = safeThumb(file.thumb);
  const select = () => {
    selected = path;
    redraw();
  };
  return html`
    <article class="design" tabindex="0" title=${path} aria-selected=${String(path === selected)} @focus=${select}
      @dblclick=${() => openDesign(path)} @contextmenu=${(event: MouseEvent) => fileMenu(event, path)}
      @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && openDesign(path)}>
      ${TICK}${thumb ? html`<img class="thumb" src=${thumb} alt="" loading="lazy" draggable="false">` : html`<i class="thumb">${icon('body', 64)}</i>`}
      <b>${badge('design')}<span class="name">${designName(file.name)}</span>${path === A.path ? html`<span class="dim"> • open</span>` : nothing}</b>
      <span class="faint">${dateText(lastUsed(file))}</span>
    </article>`;
}

/**
 * The order of the checks matters: without a host there is nothing to wait for, and a list that is
 * still null means loading, not empty.
 */
function cards() {
  const say = (text: string) => html`<p class="dim empty">${text}</p>`;
  // Read through globalThis because a bare name that was never defined would throw.
  if (!globalThis.kelderonHost) return say('Open the desktop app to see your recent designs.');
  if (!files) return say('Loading…');
  // Filters and sorts at each drawing, so a change of search or order needs no new request to the
  // host.
  const chosen = chooseFiles(files, A.home);
  if (chosen.length)
    return html`<div class="designs ${A.home.view}">${repeat(chosen, file => file.path, designCard)}</div>`;
  // An empty result has two causes: a search that hit nothing, or no designs at all.
  return say(A.home.q ? 'No designs match.' : 'No designs yet — click New Design, or open a sample.');
}

/**
 * Each value of the sort setting with the label shown for it.
 */
const SORTS: [HomeState['sort'], string][] = [
  ['opened', 'Last opened'],
  ['modified', 'Last modified'],
  ['name', 'Name'],
];

const layoutButton = (view: HomeState['view'], glyph: string, title: string) => html`
  <button class="ibtn" title=${title} aria-pressed=${String(A.home.view === view)} @click=${() => change({ view })}>${micon(glyph)}</button>`;

/**
 * The filter is only a preset search text, so picking an entry replaces what the user typed, and
 * the search field shows it.
 */
const filterMenu = ({ clientX, clientY }: MouseEvent) =>
  openMenu(
    [
      { label: 'All files', run: () => change({ q: '' }) },
      { label: 'Designs only (.kelderon)', run: () => change({ q: '.kelderon' }) },
    ],
    clientX,
    clientY,
  );

/**
 * Reads the control that fired the event, not the element with the listener. The sort listener
 * sits on a span around its control and relies on this.
 */
const typed = (event: Event) => (event.target as HTMLInputElement).value;

/**
 * The bar is drawn even when there are no cards, so the search can still be cleared. The search
 * field binds the value property, not the attribute, so that a changed setting also replaces text
 * already typed.
 */
export function recentDesigns() {
  const { sort, desc, q } = A.home;
  return html`
    <div class="recentbar">
      <h3>Recent</h3>
      ${layoutButton('list', 'menu', 'List')}${layoutButton('grid', 'grid4', 'Grid')}
      <span class="dim">Sort by</span>
      <span @change=${(event: Event) => change({ sort: typed(event) as HomeState['sort'] })}>${choice('homesort', SORTS, sort)}</span>
      <button class="ibtn" title=${desc ? 'Descending' : 'Ascending'} @click=${() => change({ desc: !desc })}>${desc ? '↓' : '↑'}</button>
      <label class="well">${micon('search', 14)}
        <input placeholder="Search for recent files" spellcheck="false" .value=${q} @input=${(event: Event) => change({ q: typed(event) })}>
      </label>
      <button class="ibtn" title="Filter" @click=${filterMenu}>${micon('filter')}</button>
      <button class="ibtn" title="Refresh" @click=${refresh}>${micon('refresh')}</button>
    </div>
    ${cards()}`;
}
