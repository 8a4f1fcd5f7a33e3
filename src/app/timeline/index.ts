// The bar at the bottom of the window: one chip for each feature, and the marker among them.
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { FeatureRecord } from '../../engine/kernel/types';
import { icon } from '../../ui/icon';
import { bindTips, type Tip } from '../../ui/tooltip';
import { editFeature } from '../commands/dialog/open';
import { drawTimeline } from '../document/hooks';
import { provide } from '../shell/actions';
import { A } from '../state';
import { groupMenu, groupOf, switchGroup, tlRange } from './groups';
import { featureIcon } from './icons';
import { dragMarker, markerAt, timelineStep } from './marker';
import { featureMenu, timelineMenu } from './menus';
import './timeline.css';

export { timelineMenu } from './menus';

drawTimeline.fill(renderTimeline);
provide({ timelineStep, timelineMenu });

/** A feature's chip, or that of the group which begins with the feature. */
type Piece = 'marker' | { index: number; group?: string };

/** What stands on the bar, from left to right. */
function pieces(): Piece[] {
  const marker = markerAt();
  const list: Piece[] = [];
  const shown = new Set<string>();
  A.features.forEach((f, index) => {
    if (index === marker) list.push('marker');
    const group = groupOf(f);
    if (group && !shown.has(f.group!)) {
      shown.add(f.group!);
      list.push({ index, group: f.group });
    }
    if (!group?.collapsed) list.push({ index });
  });
  if (marker >= A.features.length) list.push('marker');
  return list;
}

const keyOf = (piece: Piece): string =>
  piece === 'marker' ? piece : piece.group ? `group ${piece.group}` : A.features[piece.index].id;

let strip: HTMLElement | null = null;
let count = -1;
let marker = -1;

function renderTimeline(): void {
  const bar = globalThis.document?.getElementById('strip') ?? null;
  if (!bar) return;
  if (bar !== strip) prepare(bar);
  const range = tlRange();
  const draw = (piece: Piece) => {
    if (piece === 'marker') return markerSign(bar);
    return piece.group ? groupChip(piece.group, piece.index) : chip(piece.index, range);
  };
  render(repeat(pieces(), keyOf, draw), bar);
  keepInView(bar);
}

function prepare(bar: HTMLElement): void {
  strip = bar;
  bindTips(bar, '.chip, .gchip, .marker', tipOf);
  // The status line beside it takes more room or less: what is newest stays in view.
  let atEnd = true;
  bar.addEventListener('scroll', () => (atEnd = bar.scrollLeft + bar.clientWidth >= bar.scrollWidth - 1));
  new ResizeObserver(() => atEnd && (bar.scrollLeft = bar.scrollWidth)).observe(bar);
  bar.addEventListener('wheel', ({ deltaX, deltaY }) => bar.scrollBy(deltaX + deltaY, 0), { passive: true });
}

/** A new feature is shown, and so is the marker when it has moved; else the bar stays where it was. */
function keepInView(bar: HTMLElement): void {
  const before = [count, marker];
  count = A.features.length;
  marker = markerAt();
  if (count !== before[0] && marker === count) bar.scrollLeft = bar.scrollWidth;
  else if (marker !== before[1]) bar.querySelector('.marker')?.scrollIntoView({ inline: 'nearest' });
}

// ---------- pieces

const markerSign = (bar: HTMLElement) =>
  html`<i class="marker" @pointerdown=${(event: PointerEvent) => dragMarker(event, bar)}></i>`;

function chip(index: number, [from, to]: [number, number]) {
  const f = A.features[index];
  const { id } = f;
  const failed = !!A.result.errors[id];
  const kinds = [groupOf(f) && 'grouped', !failed && A.result.warnings[id] && 'warn'];
  return html`
    <button class=${['chip', ...kinds].filter(Boolean).join(' ')} data-index=${index}
      aria-label=${f.name || f.type}
      aria-pressed=${id === A.tlSel || (from <= index && index <= to)}
      aria-disabled=${f.suppressed || index >= markerAt() ? 'true' : nothing}
      aria-invalid=${failed ? 'true' : nothing}
      @click=${(event: MouseEvent) => choose(id, event.shiftKey)}
      @dblclick=${() => editFeature(id)}
      @contextmenu=${menu((x, y) => featureMenu(index, x, y))}>${icon(featureIcon(f), 17)}</button>`;
}

function choose(id: string, more: boolean): void {
  if (more && A.tlSel) A.tlSel2 = id;
  else {
    A.tlSel = id;
    A.tlSel2 = null;
  }
  renderTimeline();
}

/** Marks the feature's chip and brings it into view. */
export function findInTimeline(id: string): void {
  choose(id, false);
  strip?.querySelector('.chip[aria-pressed=true]')?.scrollIntoView({ inline: 'nearest' });
}

function groupChip(id: string, index: number) {
  const group = A.tlGroups[id];
  return html`
    <button class="gchip" data-group=${id} data-index=${index} aria-expanded=${!group.collapsed}
      @click=${() => switchGroup(group)}
      @contextmenu=${menu((x, y) => groupMenu(id, x, y))}>${icon('folder', 15)}${group.name}</button>`;
}

const menu = (open: (x: number, y: number) => void) => (event: MouseEvent) => {
  event.preventDefault();
  open(event.clientX, event.clientY);
};

// ---------- tips

function tipOf(element: Element): Tip {
  const { index, group } = (element as HTMLElement).dataset;
  if (group) return [A.tlGroups[group].name, 'Click to open or close the group. Right-click for options.'];
  return index ? featureTip(A.features[Number(index)]) : ['Drag to roll back history'];
}

function featureTip({ id, name, type }: FeatureRecord): Tip {
  const { errors, warnings } = A.result;
  if (errors[id]) return [name || type, `Error: ${errors[id]}`];
  if (warnings[id]) return [name || type, `Note: ${warnings[id]}`];
  return [name || type, 'Double-click to edit. Shift-click to pick several. Right-click for options.'];
}
