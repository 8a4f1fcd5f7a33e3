// Tips beside what the pointer rests on. Once one was shown, its neighbours answer at once.
import { hook } from '../base/hook';
import { clamp } from '../base/numbers';

const DELAY_MS = 120;
const WARM_MS = 600;
const GAP = 6;

/** False while the user has switched tips off. */
export const tipsOn = hook(() => true);

export type Tip = [title: string, text?: string, key?: string];

let last = 0;
let pending: ReturnType<typeof setTimeout> | undefined;

function hideTips(): void {
  clearTimeout(pending);
  for (const tip of document.querySelectorAll('body > .tip')) tip.remove();
}

function showTipFor(element: Element, title: string, text = '', key = ''): void {
  hideTips();
  const tip = document.createElement('div');
  tip.className = 'tip';
  tip.setAttribute('role', 'tooltip');
  const add = (tag: string, content: string) =>
    tip.append(Object.assign(document.createElement(tag), { textContent: content }));
  add('b', title);
  if (text) add('p', text);
  if (key) add('p', `Shortcut: ${key}`);
  const { left, top, bottom } = element.getBoundingClientRect();
  Object.assign(tip.style, {
    position: 'fixed',
    zIndex: 'var(--z-tip)',
    pointerEvents: 'none',
    left: `${clamp(left, 4, innerWidth - 310)}px`,
  });
  document.body.append(tip);
  const height = tip.offsetHeight + GAP;
  tip.style.top = `${bottom + height > innerHeight ? top - height : bottom + GAP}px`;
  last = Date.now();
}

function showSoon(element: Element, tip: Tip): void {
  clearTimeout(pending);
  if (!tipsOn()) return;
  const show = () => element.isConnected && showTipFor(element, ...tip);
  pending = setTimeout(show, Date.now() - last < WARM_MS ? 0 : DELAY_MS);
}

let pressedAt = '';
const placeOf = ({ clientX, clientY }: PointerEvent) => `${clientX},${clientY}`;

function press(event: PointerEvent): void {
  pressedAt = placeOf(event);
  hideTips();
}

/** What a click puts under the resting pointer was not asked about. */
const cameItself = (event: PointerEvent) => placeOf(event) === pressedAt;

function leave(): void {
  hideTips();
  last = Date.now();
}

/** Tips for everything inside `within` that matches, also for what is drawn there later. */
export function bindTips(within: Element, selector: string, describe: (element: Element) => Tip): void {
  let current: Element | null = null;
  const point = (element: Element | null) => {
    if (element === current) return;
    if (current) leave();
    current = element;
    if (element) showSoon(element, describe(element));
  };
  within.addEventListener('pointerover', event => {
    const over = event as PointerEvent;
    if (!cameItself(over)) point((over.target as Element).closest(selector));
  });
  within.addEventListener('pointerleave', () => point(null));
  within.addEventListener('pointerdown', event => press(event as PointerEvent));
}

/** Titles of the app bar and the toolbar become tips, which show sooner than the browser's own. */
export function fastTitles(): void {
  for (const bar of document.querySelectorAll('#appbar, #toolbar'))
    bindTips(bar, '[title], [data-title]', takeTitle);
}

/** A shortcut in parentheses gets a line of its own: "Save (Ctrl+S)". */
function takeTitle(element: Element): Tip {
  const title = element.getAttribute('title') ?? (element as HTMLElement).dataset.title!;
  element.removeAttribute('title');
  (element as HTMLElement).dataset.title = title;
  element.setAttribute('aria-label', title);
  const [, name, key] = /^(.+?)\s*\(([^()]*)\)$/.exec(title) ?? ['', title];
  return [name, '', key];
}
