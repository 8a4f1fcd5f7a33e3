// The command dialog and the sketch palette can be dragged by their title bars and stay where
// they were put. A palette that was not moved hangs below the dialog.

const key = (panel: HTMLElement) => `kn.pos.${panel.id}`;
const isMoved = (panel: HTMLElement) => panel.dataset.moved !== undefined;

function place(panel: HTMLElement, x: number, y: number) {
  const room = panel.parentElement ?? document.body;
  panel.dataset.moved = '';
  panel.style.left = `${Math.min(Math.max(0, x), room.clientWidth - 60)}px`;
  panel.style.top = `${Math.min(Math.max(0, y), room.clientHeight - 30)}px`;
  panel.style.right = 'auto';
}

const keepInside = (panel: HTMLElement) => {
  if (isMoved(panel)) place(panel, parseFloat(panel.style.left), parseFloat(panel.style.top));
};

function storedPlace(panel: HTMLElement): { x: number; y: number } | null {
  try {
    const { x, y } = JSON.parse(localStorage.getItem(key(panel)) ?? '');
    return Number.isFinite(x) && Number.isFinite(y) ? { x, y } : null;
  } catch {
    return null; // never stored, or not readable: the panel's usual place
  }
}

function storePlace(panel: HTMLElement) {
  const at = { x: parseFloat(panel.style.left), y: parseFloat(panel.style.top) };
  try {
    localStorage.setItem(key(panel), JSON.stringify(at));
  } catch {
    // The place then holds for this window only.
  }
}

function makeMovable(panel: HTMLElement, moved: () => void) {
  const stored = storedPlace(panel);
  if (stored) {
    place(panel, stored.x, stored.y);
    requestAnimationFrame(() => keepInside(panel));
  }
  addEventListener('resize', () => keepInside(panel));

  const onTitle = (event: MouseEvent, not: string) => {
    // After a drag the panel has the pointer: the event itself names nothing inside it.
    const at = document.elementFromPoint(event.clientX, event.clientY);
    return !!at?.closest('.dhead') && !at.closest(not);
  };
  panel.addEventListener('pointerdown', press => {
    if (press.button !== 0 || !onTitle(press, 'button, input, select')) return;
    press.preventDefault();
    const from = panel.getBoundingClientRect();
    const room = (panel.offsetParent ?? document.body).getBoundingClientRect();
    const grip = { x: press.clientX - from.left + room.left, y: press.clientY - from.top + room.top };
    panel.setPointerCapture(press.pointerId);
    const drag = (move: PointerEvent) => place(panel, move.clientX - grip.x, move.clientY - grip.y);
    panel.addEventListener('pointermove', drag);
    const release = () => {
      panel.removeEventListener('pointermove', drag);
      if (isMoved(panel)) storePlace(panel);
      moved();
    };
    panel.addEventListener('lostpointercapture', release, { once: true });
  });
  panel.addEventListener('dblclick', event => {
    if (!onTitle(event, 'button')) return;
    delete panel.dataset.moved;
    panel.style.left = panel.style.top = panel.style.right = '';
    localStorage.removeItem(key(panel));
    moved();
  });
}

/** Hangs the palette below the dialog while both are shown where the styles put them. */
function dock(dialog: HTMLElement, palette: HTMLElement) {
  if (isMoved(palette)) return;
  if (!dialog.offsetHeight || !palette.offsetHeight || isMoved(dialog)) {
    palette.style.top = palette.style.maxHeight = '';
    return;
  }
  const top = dialog.offsetTop + dialog.offsetHeight + 8;
  const room = palette.parentElement?.clientHeight ?? innerHeight;
  palette.style.top = `${top}px`;
  palette.style.maxHeight = `${Math.max(160, room - top - 8)}px`;
}

export function movablePanels(dialog: HTMLElement, palette: HTMLElement): void {
  const redock = () => dock(dialog, palette);
  for (const panel of [dialog, palette]) makeMovable(panel, redock);
  new ResizeObserver(redock).observe(dialog);
  const shown = new MutationObserver(redock);
  for (const panel of [dialog, palette])
    shown.observe(panel, { attributes: true, attributeFilter: ['class', 'hidden'] });
  redock();
}
