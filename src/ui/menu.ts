// Every popup menu of the program. What a command is called and what running it means is known
// above this floor, so that comes in through `menuHooks`.
import { html, nothing, render } from 'lit-html';
import { hook } from '../base/hook';
import { icon, micon } from './icon';
import { NO_EFFECT } from './idle';

/** "-" is a line, a text is a command id, a pair is a submenu. */
export type MenuItem = '-' | (string & {}) | [label: string, items: MenuItem[]] | MenuEntry;

export interface MenuEntry {
  label?: string;
  icon?: string;
  /** Shortcut text at the right end. */
  key?: string;
  run?: () => void;
  sub?: MenuItem[];
  /** A heading line instead of an entry. */
  head?: string;
  /** A tick box in place of the icon. */
  check?: boolean;
  /** A click on a tick box leaves the menu open. */
  stay?: boolean;
  /** Tells the state of a tick that other entries may change. */
  isOn?: () => boolean;
  /** Greyed; a click still runs its action. */
  na?: boolean;
  tip?: string;
}

/** A tick box that leaves the menu open. */
export const tickEntry = (label: string, isOn: () => boolean, run: () => void): MenuEntry => ({
  label,
  check: isOn(),
  isOn,
  stay: true,
  run,
});

/** One that is kept and changes nothing yet. */
export const idleTick = (label: string, isOn: () => boolean, run: () => void): MenuEntry => ({
  ...tickEntry(label, isOn, run),
  na: true,
  tip: NO_EFFECT,
});

export interface MenuOptions {
  keep?: boolean;
  level?: number;
  /** Where the right edge goes when the menu has to open to the left. */
  flipX?: number;
  /** The menu ends above this line, so that a bar below it can still be worked. */
  above?: number;
  /** The button that opened the menu; it looks open while the menu is there. */
  by?: Element;
}

export const menuHooks = {
  /** The entry of a command id. */
  command: hook((id: string): MenuEntry => ({ label: id, na: true })),
  /** Removes the marking menu. */
  closeMarking: hook((): void => undefined),
};

const EDGE = 4;
/** How long an open submenu waits for a pointer that crosses other entries on its way. */
const AIM_MS = 280;

interface OpenMenu {
  element: HTMLElement;
  level: number;
  aim: ReturnType<typeof setTimeout> | undefined;
  /** Where the pointer was last over the menu. */
  x: number;
}
let chain: OpenMenu[] = [];
let opener: Element | null = null;

export const menuOpen = (): boolean => chain.length > 0;

function normItem(item: MenuItem): MenuEntry | '-' {
  if (item === '-') return '-';
  if (typeof item === 'string') return menuHooks.command(item);
  return Array.isArray(item) ? submenu(...item) : item;
}

/** It looks like the first command in it, and greyed when all of them are. */
function submenu(label: string, sub: MenuItem[]): MenuEntry {
  const entries = sub.map(normItem).filter(entry => entry !== '-');
  const icon = typeof sub[0] === 'string' ? entries[0]?.icon : undefined;
  return { label, sub, icon, na: entries.every(entry => entry.na) };
}

export function openMenu(items: MenuItem[], x: number, y: number, options: MenuOptions = {}): HTMLElement {
  if (!options.keep) closeMenus();
  if (options.by) (opener = options.by).setAttribute('aria-expanded', 'true');
  const element = document.createElement('div');
  element.className = 'menu';
  element.setAttribute('role', 'menu');
  Object.assign(element.style, { position: 'fixed', zIndex: 'var(--z-menu)' });
  const menu: OpenMenu = { element, level: options.level ?? 0, aim: undefined, x: Number.NaN };
  const entries = items.map(normItem);
  render(
    entries.map(entry => drawEntry(menu, entry)),
    element,
  );
  element.addEventListener('pointermove', event => (menu.x = event.clientX));
  element.addEventListener('pointerenter', () =>
    clearTimeout(chain.find(m => m.level === menu.level - 1)?.aim),
  );
  element.addEventListener('contextmenu', event => event.preventDefault());
  document.body.append(element);
  chain.push(menu);
  place(element, x, y, options);
  return element;
}

function place(
  element: HTMLElement,
  x: number,
  y: number,
  { flipX = innerWidth - EDGE, above = innerHeight - EDGE }: MenuOptions,
): void {
  const { width, height } = element.getBoundingClientRect();
  if (x + width > innerWidth - EDGE) x = flipX - width;
  if (y + height > above) y = Math.max(EDGE, above - height);
  Object.assign(element.style, {
    left: `${Math.max(EDGE, x)}px`,
    top: `${y}px`,
    maxHeight: `${above - EDGE}px`,
    overflowY: height > above - EDGE ? 'auto' : '',
  });
}

function drawEntry(menu: OpenMenu, entry: MenuEntry | '-') {
  if (entry === '-') return html`<hr>`;
  if (entry.head !== undefined) return html`<p class="head">${entry.head}</p>`;
  const ticked = entry.check !== undefined;
  return html`
    <button
      class=${ticked ? 'item check' : 'item'}
      role=${ticked ? 'menuitemcheckbox' : 'menuitem'}
      aria-disabled=${entry.na ? 'true' : nothing}
      title=${entry.tip ?? nothing}
      @pointerenter=${(event: PointerEvent) => pointAt(menu, entry, event)}
      @click=${(event: Event) => choose(menu, entry, event.currentTarget as HTMLElement)}
      .entry=${entry}
    >
      ${
        ticked
          ? html`<input type="checkbox" tabindex="-1" .checked=${!!entry.check}>`
          : html`<i class="slot">${entry.icon ? icon(entry.icon) : nothing}</i>`
      }
      ${entry.label ?? ''}
      ${entry.sub ? html`<i class="key">${micon('chevron', 10)}</i>` : entry.key ? html`<span class="key">${entry.key}</span>` : nothing}
    </button>`;
}

/** The pointer has come onto an entry. */
function pointAt(menu: OpenMenu, entry: MenuEntry, event: PointerEvent): void {
  const element = event.currentTarget as HTMLElement;
  clearTimeout(menu.aim);
  const open = chain.find(m => m.level === menu.level + 1);
  if (open && !entry.sub && headsFor(open, menu.x, event.clientX)) {
    menu.aim = setTimeout(enter, AIM_MS, menu, entry, element);
  } else enter(menu, entry, element);
}

function headsFor(open: OpenMenu, from: number, to: number): boolean {
  const left = open.element.getBoundingClientRect().left;
  return left >= to ? to > from : to < from;
}

function enter(menu: OpenMenu, entry: MenuEntry, element: HTMLElement): void {
  closeDeeper(menu.level);
  if (!entry.sub) return;
  const { left, right, top } = element.getBoundingClientRect();
  openMenu(entry.sub, right - 2, top - 3, { keep: true, level: menu.level + 1, flipX: left + 2 });
  element.setAttribute('aria-expanded', 'true');
}

function choose(menu: OpenMenu, entry: MenuEntry, element: HTMLElement): void {
  if (entry.sub) return;
  if (entry.stay && entry.check !== undefined) {
    entry.run?.();
    if (entry.isOn) refreshTicks(menu.element);
    else element.querySelector('input')!.checked = entry.check = !entry.check;
    return;
  }
  closeMenus();
  entry.run?.();
}

function refreshTicks(within: HTMLElement): void {
  for (const item of within.querySelectorAll<HTMLElement & { entry: MenuEntry }>('.item')) {
    const { entry } = item;
    if (entry.isOn) item.querySelector('input')!.checked = entry.check = entry.isOn();
  }
}

function closeDeeper(level: number): void {
  for (const menu of chain) if (menu.level > level) remove(menu);
  chain = chain.filter(menu => menu.level <= level);
  chain.at(-1)?.element.querySelector('[aria-expanded]')?.removeAttribute('aria-expanded');
}

function remove(menu: OpenMenu): void {
  clearTimeout(menu.aim);
  menu.element.remove();
}

export function closeMenus(): void {
  menuHooks.closeMarking();
  chain.forEach(remove);
  chain = [];
  opener?.removeAttribute('aria-expanded');
  opener = null;
}

/** A context menu of (label, action) pairs. */
export function showCtx(x: number, y: number, pairs: [string, () => void][]): HTMLElement {
  return openMenu(
    pairs.map(([label, run]) => ({ label, run })),
    x,
    y,
  );
}
