// The bar under the view: storyboard tabs, transport, and a lane of blocks for each group of bodies.
import { html, render } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { live } from 'lit-html/directives/live.js';
import { item } from '../../app/shell/menu-items';
import { A } from '../../app/state';
import { addTo } from '../../base/maps';
import { roundTo } from '../../base/numbers';
import { animDuration } from '../../engine/storyboard/pose';
import type { Storyboard, StoryboardAction } from '../../engine/storyboard/types';
import { micon } from '../../ui/icon';
import { openMenu } from '../../ui/menu';
import { toast } from '../../ui/messages';
import { editAction } from './dialogs';
import { animSeek, onPlayhead, playOrPause } from './player';
import { animBoard } from './state';
import { deleteAction, drawBar, newStoryboard, putActions, selectStoryboard } from './storyboards';
import { bodyLabel, nameOf, timesOf } from './tree';
import { slidTo } from '../../ui/form';

/**
 * Draws the storyboard bar with lit-html and turns clicks and drags on it into calls of the player
 * and the storyboard module. There are two ways into `sync()`: a full redraw raises `edition`
 * first, while a move of the playhead does not, so `guard` then keeps the lanes and only the
 * transport and the `--at` position change. Positions in the lanes are shares of the board's
 * duration. A drag moves its block by style alone and stores the new times once, on release.
 */
let bar: HTMLElement | undefined;
/** Counts the changes that the lanes have to follow; the playhead alone leaves them as they are. */
let edition = 0;

drawBar.fill(() => {
  // Made at the first drawing, and again at the first one after `removeBar()`.
  bar ??= A.viewer.container.parentElement!.appendChild(
    Object.assign(document.createElement('section'), { className: 'animbar' }),
  );
  // Before `sync()`, or `guard` would find the old number and keep the old lanes.
  edition++;
  sync();
});
onPlayhead.fill(sync);

export function removeBar(): void {
  bar?.remove();
  // Lets `sync()` do nothing for a playhead that still moves after the bar is gone.
  bar = undefined;
}

function sync(): void {
  const board = animBoard();
  if (!bar || !board) return;
  // The shares below are divided by it, so it has to be above 0.
  const duration = animDuration(board);
  render(
    html`
      <header>${tabs()}${transport(duration)}</header>
      <div class="tracks scroll">
        <div class="lanes" style=${`--at:${A.anim.time / duration}`}>
          ${guard([edition, A.result], () => lanes(board, duration))}
          <i class="playhead"></i>
        </div>
      </div>`,
    bar,
  );
}

const tabs = () => html`
  <nav class="tabs" role="tablist">
    ${A.anim.storyboards.map(
      board => html`<button class="tab" role="tab" aria-selected=${board.id === A.anim.sel}
        @click=${() => selectStoryboard(board)}>${board.name}</button>`,
    )}
    <button class="tab" title="New Storyboard" @click=${() => newStoryboard()}>+</button>
  </nav>`;

function transport(duration: number) {
  const { time, playing } = A.anim;
  const button = (title: string, glyph: string, run: () => void) =>
    html`<button class="ibtn" title=${title} @click=${run}>${micon(glyph, 14)}</button>`;
  // The slider counts hundredths of a second: 2.5 s is 250. `live` compares with what the input
  // really holds, since the user's hand changes it without lit-html knowing.
  return html`
    ${button('Go to start', 'first', () => animSeek(0))}
    ${button('Back 0.5 s', 'prev', () => animSeek(A.anim.time - 0.5))}
    ${button('Play / Pause (Space)', playing ? 'pause' : 'play', playOrPause)}
    ${button('Forward 0.5 s', 'next', () => animSeek(A.anim.time + 0.5))}
    ${button('Go to end', 'last', () => animSeek(duration))}
    <output>${time.toFixed(2)} s / ${duration.toFixed(2)} s</output>
    <input type="range" class="slider" aria-label="Playhead" min="0" max=${Math.ceil(duration * 100)}
      style=${`--at:${(100 * time) / duration}`} .value=${live(String(Math.round(time * 100)))}
      @input=${(event: Event) => animSeek(slidTo(event) / 100)}>`;
}

/**
 * From a share to CSS: 0.25 gives 25%.
 */
const percent = (share: number) => `${100 * share}%`;
const SHARED_LANES: Record<string, string> = { view: 'Camera', callout: 'Callouts' };
/** More would run into each other. */
const MOST_MARKS = 40;

function lanes({ actions }: Storyboard, duration: number) {
  const groups = new Map<string, StoryboardAction[]>();
  // Camera moves share one lane and callouts another; the rest go together when they move the same
  // bodies in the same order. The colon keeps such a key from meeting the name of a shared lane.
  for (const action of actions)
    addTo(groups, SHARED_LANES[action.kind] ?? `:${action.bodies.join() || action.name}`, action);
  // Whole seconds between marks: 100 s gives a step of 3 and marks from 0 to 99, while up to 40 s
  // each second has one.
  const every = Math.ceil(duration / MOST_MARKS);
  const marks = Array.from({ length: Math.floor(duration / every) + 1 }, (_, i) => i * every);
  const lane = (list: StoryboardAction[]) => {
    // The first action can speak for the lane, as all in it have the same key.
    const [{ kind, bodies, name }] = list;
    const label = SHARED_LANES[kind] ?? (bodies.map(bodyLabel).join(', ') || name);
    return html`<span title=${label}>${label}</span><div class="lane">${list.map(action => block(action, duration))}</div>`;
  };
  return html`
    <span></span>
    <div class="ruler">${marks.map(n => html`<span style=${`left:${percent(n / duration)}`}>${n}s</span>`)}</div>
    ${groups.size ? [...groups.values()].map(lane) : html`<p class="faint">${NO_ACTIONS}</p>`}`;
}

const NO_ACTIONS =
  'Move the playhead, then add Transform, Explode, Callout or View actions — they are recorded from the current time.';

/**
 * An action from 2 s to 3 s on a board of 10 s starts at 20% and is 10% wide.
 */
const block = (action: StoryboardAction, duration: number) => html`
  <button class="block" data-kind=${action.kind} title=${`${nameOf(action)} ${timesOf(action)}`}
    style=${`left:${percent(action.start / duration)};width:${percent((action.end - action.start) / duration)}`}
    @pointerdown=${(event: PointerEvent) => drag(event, action, duration)}
    @click=${() => dragged || animSeek(action.end)}
    @dblclick=${() => open(action)}
    @contextmenu=${(event: MouseEvent) => menu(event, action)}><span>${nameOf(action)}</span></button>`;

function open(action: StoryboardAction): void {
  // Only transforms can be edited; for the other kinds a double click tells the times instead.
  if (action.kind === 'transform') editAction(action);
  else toast(`${nameOf(action)}: ${timesOf(action)} (right-click to delete)`);
}

function menu(event: MouseEvent, action: StoryboardAction): void {
  // Keeps the browser's own menu away.
  event.preventDefault();
  const edit = { ...item('Edit', () => editAction(action)), na: action.kind !== 'transform' };
  const remove = item('Delete', () => deleteAction(action), 'delete');
  openMenu([item('Go to end', () => animSeek(action.end)), edit, '-', remove], event.clientX, event.clientY);
}

/** The click that ends a drag is none. */
let dragged = false;

function drag(press: PointerEvent, action: StoryboardAction, duration: number): void {
  // Other buttons than the main one do not drag; the right one opens the menu.
  if (press.button) return;
  const element = press.currentTarget as HTMLElement;
  // A lane 800 px wide for 10 s gives 80 px for each second.
  const pixelsPerSecond = element.parentElement!.clientWidth / duration;
  // Passed as the options of the listeners, which read its `signal`; one `abort()` then removes
  // them all.
  const listening = new AbortController();
  let { start } = action;
  // Cleared at the press and not at the release, because the click comes after the release and
  // still has to see it.
  dragged = false;
  const follow = ({ clientX }: PointerEvent) => {
    // Once beyond 3 px it stays a drag, even if the pointer comes back.
    dragged ||= Math.abs(clientX - press.clientX) > 3;
    if (!dragged) return;
    // Counted from the press, so rounding does not add up: 40 px at 80 px a second moves a start
    // of 2 s to 2.5 s.
    start = Math.max(0, roundTo(action.start + (clientX - press.clientX) / pixelsPerSecond, 2));
    // Taken from the rounded start, so the block stands where it will be stored.
    element.style.translate = `${(start - action.start) * pixelsPerSecond}px`;
  };
  const drop = () => {
    listening.abort();
    element.style.translate = '';
    // A plain click, or a block brought back to its place, stores nothing. Otherwise the end moves
    // along and the length stays.
    if (start !== action.start)
      putActions([{ ...action, start, end: start + (action.end - action.start) }], A.anim.time);
  };
  // On the window, so that the drag goes on when the pointer leaves the block.
  addEventListener('pointermove', follow, listening);
  for (const name of ['pointerup', 'pointercancel']) addEventListener(name, drop, listening);
}
