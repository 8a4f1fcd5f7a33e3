// The tree lies on the view and lets the pointer through between its rows, so it does not scroll by
// itself: the wheel is taken for it before the view would zoom.

const LINE = 32; // pixels
const LEAST = 80;
/** Windows and panels that may lie over the tree. */
const OVER = '#modal, .menu, .float, .marking';

const part = (id: string): HTMLElement | null => globalThis.document?.getElementById(id);

/** Gives the tree the room down to what is marked as lying below it, to the comments, or to the end of the view. */
export function fitTree(): void {
  const tree = part('tree');
  if (!tree?.offsetParent) return;
  const below = document.querySelector<HTMLElement>('.below-tree:not([hidden])') ?? part('comments');
  const end = below?.offsetParent
    ? below.getBoundingClientRect().top
    : part('view')!.getBoundingClientRect().bottom;
  tree.style.maxHeight = `${Math.max(LEAST, end - tree.getBoundingClientRect().top - 8)}px`;
}

const ready = new WeakSet<HTMLElement>();

export function initTreeScroll(): void {
  const tree = part('tree');
  if (!tree || ready.has(tree)) return;
  ready.add(tree);
  const fitted = new ResizeObserver(fitTree);
  for (const id of ['comments', 'view']) fitted.observe(part(id)!);
  addEventListener('wheel', event => scrollTree(tree, event), { capture: true, passive: false });
  fitTree();
}

function scrollTree(tree: HTMLElement, event: WheelEvent): void {
  if (!tree.offsetParent) return;
  if (event.ctrlKey || tree.scrollHeight <= tree.clientHeight + 1) return void passOn(tree, event);
  const { left, right, top, bottom } = tree.getBoundingClientRect();
  const { clientX: x, clientY: y } = event;
  if (x < left || x > right || y < top || y > bottom) return;
  if (event.target instanceof Element && event.target.closest(OVER)) return;
  tree.scrollTop += event.deltaY * (event.deltaMode === WheelEvent.DOM_DELTA_LINE ? LINE : 1);
  event.preventDefault();
  event.stopPropagation();
}

/** Rows take the pointer, but the wheel is for what they lie on. */
function passOn(tree: HTMLElement, event: WheelEvent): void {
  if (!tree.contains(event.target as Node)) return;
  const below = document
    .elementsFromPoint(event.clientX, event.clientY)
    .find(element => !tree.parentElement!.contains(element));
  below?.dispatchEvent(new WheelEvent(event.type, event));
}
