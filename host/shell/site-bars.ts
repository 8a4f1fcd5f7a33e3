// The bars over a supplier's site. `drawBars` goes to every page as text and runs in a world of its own,
// so it may use nothing from outside itself; and it makes no markup from text, which sites may forbid.
import type { Site } from '../../contract/parts';

export interface BarsState {
  current: string;
  address: string;
  status: { text: string; kind: string; until: number } | null;
}

export type BarsAsk =
  | { do: 'show' }
  | { do: 'reload' }
  | { do: 'step'; by: number }
  | { do: 'address'; text: string }
  | { do: 'site'; site: Site };

declare const askHost: (message: string) => void;
declare const navigation: EventTarget | undefined;

export function drawBars(sites: Site[]): void {
  // Links to mail, telephones and other programs lead nowhere, in any frame.
  const isForeign = (url: string) => !/^(https?|blob|data|about|javascript):/i.test(url);
  const refuse = (event: Event, url?: string) => url && isForeign(url) && event.preventDefault();
  navigation?.addEventListener('navigate', (event: any) => refuse(event, event.destination.url));
  addEventListener('click', event => refuse(event, (event.target as Element).closest?.('a')?.href), true);
  if (window !== top) return;

  const STYLE = `
    * { box-sizing: border-box; font: 12px/16px 'IBM Plex Sans', system-ui, sans-serif; color: #e6e8ee }
    header { position: fixed; inset: 0 0 auto; padding: 6px 8px; display: grid; gap: 6px; background: #2e323f; border-bottom: 1px solid #1d2029 }
    nav { display: flex; flex-wrap: wrap; gap: 4px }
    button { height: 24px; min-width: 24px; padding: 0 7px; border: 0; border-radius: 4px; background: #414757; cursor: pointer }
    button:hover { background: #4e5568 }
    button[aria-pressed=true] { background: #2f6fdb; color: #fff }
    input { flex: 1; height: 24px; padding: 0 8px; border: 1px solid #545b6e; border-radius: 4px; background: #22252f }
    p { margin: 0; color: #b4b9c7; white-space: pre-wrap }
    output { position: fixed; left: 12px; bottom: 12px; max-width: 70vw; padding: 8px 12px; border-radius: 6px; background: #2e323f; border-left: 3px solid #5b9bff; box-shadow: 0 4px 16px #0006 }
    output.ok { border-color: #3aa757 }
    output.err { border-color: #e5484d }`;
  const ask = (message: BarsAsk) => askHost(JSON.stringify(message));
  function make<K extends keyof HTMLElementTagNameMap>(tag: K, ...children: (Node | string)[]) {
    const element = document.createElement(tag);
    element.append(...children);
    return element;
  }
  const button = (text: string, title: string, message: BarsAsk) =>
    Object.assign(make('button', text), {
      title,
      onclick: (event: Event) => event.isTrusted && ask(message),
    });

  const buttons = sites.map(site => button(site.name, site.url, { do: 'site', site }));
  const [address, tip, status] = [make('input'), make('p'), make('output')];
  address.spellcheck = false;
  address.onkeydown = event => {
    event.stopPropagation();
    if (event.key === 'Enter' && event.isTrusted) ask({ do: 'address', text: address.value.trim() });
  };
  const steps = [button('‹', 'Back', { do: 'step', by: -1 }), button('›', 'Forward', { do: 'step', by: 1 })];
  const header = make(
    'header',
    make('nav', ...buttons),
    make('nav', ...steps, button('⟳', 'Reload', { do: 'reload' }), address),
    tip,
  );
  const host = make('div');
  const shadow = host.attachShadow({ mode: 'closed' });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(STYLE);
  shadow.adoptedStyleSheets = [sheet];
  shadow.append(header, status);
  // In the top layer nothing of the site covers it.
  host.popover = 'manual';
  host.style.cssText = 'all: initial !important; position: fixed !important';

  let hiding: ReturnType<typeof setTimeout>;
  function showBars(state: BarsState): void {
    for (const [i, { id }] of sites.entries()) buttons[i].ariaPressed = String(id === state.current);
    tip.textContent = sites.find(({ id }) => id === state.current)?.tip ?? '';
    if (shadow.activeElement !== address) address.value = state.address;
    const left = (state.status?.until ?? 0) - Date.now();
    Object.assign(status, {
      textContent: state.status?.text,
      className: state.status?.kind,
      hidden: left <= 0,
    });
    clearTimeout(hiding);
    hiding = setTimeout(() => (status.hidden = true), left);
  }
  Object.assign(globalThis, { showBars });

  /** The site begins below the bars, and so does what it pins to the top. */
  function makeRoom(): void {
    const root = document.documentElement;
    if (!root) return;
    if (!host.isConnected) root.append(host);
    if (!host.matches(':popover-open')) host.showPopover();
    if (document.title !== 'Insert Supplier Part — Kelderon')
      document.title = 'Insert Supplier Part — Kelderon';
    const room = `${header.offsetHeight}px`;
    root.style.setProperty('margin-top', room, 'important');
    root.style.setProperty('scroll-padding-top', room);
    for (const element of document.elementsFromPoint(innerWidth / 2, 2))
      if (element !== host && /fixed|sticky/.test(getComputedStyle(element).position))
        (element as HTMLElement).style.setProperty('top', room, 'important');
  }
  status.hidden = true;
  for (const event of ['DOMContentLoaded', 'resize', 'scrollend']) addEventListener(event, makeRoom);
  setInterval(makeRoom, 500);
  ask({ do: 'show' });
}
