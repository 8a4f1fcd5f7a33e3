// The browser under the window has keys of its own: reload, print, find, history, source. None may act.

/** With Control: what a text field needs. */
const EDITING = /^([acvxyz]|Arrow\w+|Home|End|Backspace|Delete|Insert|Enter| )$/i;

type Keys = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

function isBrowserKey({ key, ctrlKey, metaKey, altKey, shiftKey }: Keys): boolean {
  // Alt+F4 is the system's.
  if (/^(F\d+|Browser\w+)$/.test(key)) return !(altKey && key === 'F4');
  if (key === 'Escape') return shiftKey;
  // Control with Alt is how some keyboards type @ and €.
  if (ctrlKey && altKey) return false;
  if (ctrlKey || metaKey) return !EDITING.test(key) || (shiftKey && /^([ac]|Delete)$/i.test(key));
  return altKey && /^(ArrowLeft|ArrowRight|Home|[def])$/.test(key);
}

export function silenceBrowser(): void {
  const refuse = (event: Event) => event.preventDefault();
  // The browser is refused last, since the page's own handlers skip a key that is taken; but also
  // where one of them keeps the key from travelling on.
  addEventListener(
    'keydown',
    event => {
      // An open list keeps its keys for itself, Enter and Escape too.
      if (event.target instanceof HTMLOptionElement) event.stopPropagation();
      if (!isBrowserKey(event)) return;
      if (event.cancelBubble) return refuse(event);
      const last = (seen: Event) => {
        if (seen === event && (event.cancelBubble || event.currentTarget === window)) refuse(event);
      };
      const path = event.composedPath();
      for (const node of path) node.addEventListener('keydown', last);
      setTimeout(() => {
        for (const node of path) node.removeEventListener('keydown', last);
      });
    },
    true,
  );
  // It has one list of typed texts for the whole page, and would take letters out of what a window covers.
  addEventListener('beforeinput', event => {
    if (/^history/.test(event.inputType) && isCovered(event.target as Element)) refuse(event);
  });
  // Its menu has Reload and Back; in a text field it has Cut, Copy and Paste.
  addEventListener('contextmenu', event => {
    if (!(event.target instanceof Element && event.target.matches(':read-write'))) refuse(event);
  });
  // The side buttons of a mouse go back and forward; the wheel with Control zooms the whole page.
  addEventListener('mouseup', event => event.button > 2 && refuse(event), true);
  addEventListener('wheel', event => event.ctrlKey && refuse(event), { passive: false });
}

/** These let one work on behind them, but who types in one looks at it alone. */
const BESIDE = '.float, .assistant, .comments';

function isCovered(field: Element): boolean {
  const over =
    document.querySelector('dialog:modal') ??
    document.getElementById('modal') ??
    document.activeElement?.closest(BESIDE);
  return !!field.closest('[inert]') || (!!over && !over.contains(field));
}
