// Tips beside what the pointer rests on. Once one was shown, its neighbours answer at once.
import { hook } from '../base/hook';

const DELAY_MS = 120;
const WARM_MS = 600;

/** False while the user has switched tips off. */
export const tipsOn = hook(() => true);

let last = 0;
let pending: ReturnType<typeof setTimeout> | undefined;

export function hideTips(): void {
  clearTimeout(pending);
  for (const tip of document.querySelectorAll('body > .tip')) tip.remove();
}

export function showTipFor(element: Element, title: string, text = '', key = ''): void {
  hideTips();
  const tip = document.createElement('div');
  tip.className = 'tip';
  tip.setAttribute('role', 'tooltip');
  const add = (tag: string, content: string) =>
    tip.append(Object.assign(document.createElement(tag), { textContent: content }));
  add('b', title);
  if (text) add('p', text);
  if (key) add('p', `Shortcut: ${key}`);
  const { left, bottom } = element.getBoundingClientRect();
  Object.assign(tip.style, {
    position: 'fixed',
    zIndex: 'var(--z-tip)',
    pointerEvents: 'none',
    top: `${bottom + 6}px`,
    left: `${Math.max(4, Math.min(left, innerWidth - 310))}px`,
  });
  document.body.append(tip);
  last = Date.now();
}

function showSoon(element: Element, title: string, text?: string, key?: string): void {
  clearTimeout(pending);
  if (!tipsOn()) return;
  const show = () => element.isConnected && showTipFor(element, title, text, key);
  pending = setTimeout(show, Date.now() - last < WARM_MS ? 0 : DELAY_MS);
}

export function bindTip(element: Element, title: string, text?: string, key?: string): void {
  element.addEventListener('pointerenter', () => showSoon(element, title, text, key));
  element.addEventListener('pointerleave', () => {
    hideTips();
    last = Date.now();
  });
  element.addEventListener('pointerdown', hideTips);
}

/** Turns the slow native titles inside `within` into tips; a shortcut in parentheses gets its own line. */
export function fastTitles(within: Element): void {
  const bound = new WeakMap<Element, string>();
  within.addEventListener('pointerover', event => {
    const element = (event.target as Element).closest('[title]');
    const title = element?.getAttribute('title');
    if (!element || !title || !within.contains(element)) return;
    element.removeAttribute('title');
    element.setAttribute('aria-label', title);
    const [, name, key] = /^(.*?)\s*\(([^()]*)\)$/.exec(title) ?? [null, title, ''];
    if (!bound.has(element)) bindTip(element, name, '', key);
    bound.set(element, title);
    showSoon(element, name, '', key);
  });
}
