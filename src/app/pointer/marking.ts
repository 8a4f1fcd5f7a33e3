// The menu of a right press on the view: a command in each direction, taken with a flick or a click,
// and a list below.
import { html, nothing, render } from 'lit-html';
import { toDegrees, toRadians } from '../../base/numbers';
import { icon, micon } from '../../ui/icon';
import { closeMenus, menuHooks, openMenu } from '../../ui/menu';
import { A } from '../state';
import { clickAt } from './click';
import { showMarkingMenu } from './hooks';
import { contextList, type Direction, type Wedge, wedges } from './marking-entries';

/** Where the words stand around the press, in pixels. Each direction owns 45 degrees, in this order. */
const SEATS: [Direction, x: number, y: number][] = [
  ['E', 92, 0], ['SE', 72, 28], ['S', 0, 57.6], ['SW', -78.4, 28],
  ['W', -88, 0], ['NW', -70.4, -32], ['N', 0, -62.4], ['NE', 78.4, -32],
]; // biome-ignore format: a table
const STILL = 14;
const LIST = { top: 94, half: 110, row: 22, margin: 8 };
const SIDE = 190;
/** How far the words reach up and down, and how far they may slide up to make room for the list. */
const RING = 80;
const SLIDE = 200;

/** The direction of a pointer that is so far from the middle; -1 near it and beside the list. */
function seatAt(dx: number, dy: number): number {
  if (Math.hypot(dx, dy) < STILL || dy > LIST.top - 4) return -1;
  const angle = toDegrees(Math.atan2(dy, dx));
  return SEATS.findIndex((_, i) => Math.abs(((angle - 45 * i + 540) % 360) - 180) <= 22.5);
}

interface Open {
  x: number;
  y: number;
  /** Where the right button went down: a flick is measured from there, also when the menu had no room. */
  press: [x: number, y: number];
  sub?: HTMLElement;
  items: Record<Direction, Wedge>;
  hot: number;
  pointer: [dx: number, dy: number];
}
let open: Open | null = null;

const place = () => document.getElementById('marking')!;

showMarkingMenu.fill((x, y) => {
  if (A.mode === 'model' && !A.cmd && !A.selection.length) clickAt(x, y, false);
  const list = contextList();
  const height = LIST.margin + LIST.row * list.length;
  const cx = Math.min(Math.max(x, SIDE), innerWidth - SIDE);
  const view = A.viewer.renderer.domElement.getBoundingClientRect();
  const lowest = innerHeight - LIST.top - height - 8;
  // A list too long to hang below would push the words far from the press, or onto the toolbar.
  const below = lowest >= Math.max(y - SLIDE, view.top + RING);
  const cy = Math.max(Math.min(y, below ? lowest : innerHeight - RING), view.top + RING);
  const beside = cx + SIDE + 2 * LIST.half < innerWidth ? cx + SIDE : cx - SIDE - 2 * LIST.half;
  const top = Math.max(view.top, Math.min(cy - height / 2, innerHeight - height - 8));
  const menu = below ? openMenu(list, cx - LIST.half, cy + LIST.top) : openMenu(list, beside, top);
  menu.classList.add('context');
  open = { x: cx, y: cy, press: [x, y], items: wedges(), hot: -1, pointer: [0, 0] };
  // Everywhere, since the list may lie under the pointer.
  addEventListener('pointermove', follow);
  addEventListener('pointerup', release);
  draw();
});

menuHooks.closeMarking.fill(() => {
  open = null;
  removeEventListener('pointermove', follow);
  removeEventListener('pointerup', release);
  place().hidden = true;
});

function follow({ clientX, clientY, buttons, target }: PointerEvent): void {
  if (!open) return;
  const [x, y] = buttons & 2 ? open.press : [open.x, open.y];
  open.pointer = [clientX - x, clientY - y];
  const onList = !buttons && target instanceof Element && target.closest('.menu.context');
  open.hot = onList ? -1 : seatAt(...open.pointer);
  draw();
}

function release({ button, clientX, clientY }: PointerEvent): void {
  if (button !== 2 || !open) return;
  if (Math.hypot(clientX - open.press[0], clientY - open.press[1]) > STILL && open.hot >= 0) choose();
}

function press(event: PointerEvent): void {
  event.preventDefault();
  if (event.button === 0) {
    follow(event);
    if (open && open.hot >= 0) {
      choose();
      return;
    }
  }
  closeMenus();
  // The press was meant for what lies under the menu.
  const { clientX, clientY, button } = event;
  const under = document.elementFromPoint(clientX, clientY);
  if (button === 2 && under === A.viewer.renderer.domElement) showMarkingMenu(clientX, clientY);
}

function choose(): void {
  const [direction] = SEATS[open!.hot];
  const { na, run, sub } = open!.items[direction];
  if (na) return;
  if (open!.sub?.isConnected) return;
  if (sub) {
    const { left, right, top } = place().querySelector('[aria-selected]')!.getBoundingClientRect();
    open!.sub = openMenu(sub(), right + 4, top - 4, { keep: true, level: 1, flipX: left - 4 });
  } else {
    closeMenus();
    run?.();
  }
}

// ---------- drawing

const at = (radius: number, degrees: number): string => {
  const a = toRadians(degrees);
  return `${radius * Math.cos(a)} ${radius * Math.sin(a)}`;
};

function sector(seat: number): string {
  const [from, to] = [45 * seat - 22.5, 45 * seat + 22.5];
  return `M${at(18, from)}L${at(150, from)}A150 150 0 0 1 ${at(150, to)}L${at(18, to)}A18 18 0 0 0 ${at(18, from)}Z`;
}

function draw(): void {
  const { x, y, items, hot, pointer } = open!;
  const [dx, dy] = pointer.map(v => Math.min(Math.max(v, -SIDE), SIDE));
  const element = place();
  element.hidden = false;
  Object.assign(element.style, { position: 'fixed', left: `${x}px`, top: `${y}px` });
  render(
    html`
      <div class="cover" @pointerdown=${press}
        @contextmenu=${(event: Event) => event.preventDefault()}>
      </div>
      <svg width="400" height="400" viewBox="-200 -200 400 400">
        <path class="hot" d=${hot < 0 ? '' : sector(hot)}></path>
        <path class="trail" d=${hot < 0 ? '' : `M0 0L${dx} ${dy}`}></path>
        <circle r="3"></circle>
      </svg>
      ${SEATS.map(([direction, left, top], i) => word(items[direction], left, top, i === hot))}`,
    element,
  );
}

/** All pictures are on the side of the middle. */
function word({ label, icon: id, glyph, sub, na }: Wedge, left: number, top: number, hot: boolean) {
  const picture = id ? icon(id) : glyph ? micon(glyph) : nothing;
  return html`
    <button class="wedge" style="left:${left}px;top:${top}px" ?disabled=${na} aria-selected=${hot ? 'true' : nothing}>
      ${left < 0 ? [label, picture] : [picture, label]}${sub ? micon('caret', 9) : nothing}
    </button>`;
}
