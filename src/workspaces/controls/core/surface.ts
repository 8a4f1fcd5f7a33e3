// The workspace's element over the 3D view, and the road of the pointer to the sheet on show.
import { type MenuItem, openMenu } from '../../../ui/menu';
import { modalOpen } from '../../../ui/messages';
import { pixelIn } from '../../../ui/sheet-pointer';
import { on, tell } from './hooks';
import { kindOf } from './kinds';
import { Layer, svgElement } from './layer';
import { type View, zoomed } from './view';
import type { ControlSheet } from '../../../engine/controls';

/** What the surface needs of the editor. */
export interface SurfaceOwner {
  readonly sheet: ControlSheet;
  readonly running: boolean;
  readonly tool: string;
  fit(): void;
  redraw(): void;
  stopSim(): void;
  resetSim(): void;
}

export class Surface {
  readonly el = Object.assign(document.createElement('div'), { id: 'ctws', hidden: true, tabIndex: -1 });
  readonly hint = Object.assign(document.createElement('p'), { id: 'ctHint' });
  readonly paper = new Layer();
  readonly overlay = new Layer();
  /** Null until the first fit. */
  view: View | null = null;
  /** The view follows the size of the window until the user pans or zooms. */
  autoFit = true;
  private readonly svg = svgElement('svg');
  private readonly root = svgElement('g');
  private pan: { dx: number; dy: number } | null = null;

  constructor(private readonly ui: SurfaceOwner) {
    const { el, svg, root } = this;
    [svg.id, root.id] = ['ctSvg', 'ctRoot'];
    root.append(this.paper.group, this.overlay.group);
    svg.append(root);
    el.append(svg, this.hint);
    document.getElementById('view')!.append(el);

    this.listen('pointerdown', this.onDown);
    this.listen('pointermove', this.onMove);
    this.listen('pointerup', this.onUp);
    this.listen('dblclick', event => modalOpen() || kindOf(ui.sheet).double?.(event, ui.sheet));
    this.listen('contextmenu', this.onRight);
    this.listen('wheel', this.onWheel);
    this.listen('pointercancel', this.letGo);
    this.listen('lostpointercapture', this.letGo);
    addEventListener('blur', () => this.letGo());
    new ResizeObserver(() => (this.autoFit ? ui.fit() : ui.redraw())).observe(el);
  }

  /** What happens on a panel over the sheet is the panel's own. */
  private listen<K extends keyof HTMLElementEventMap>(
    type: K,
    handle: (event: HTMLElementEventMap[K]) => unknown,
  ): void {
    const listener = (event: HTMLElementEventMap[K]) => {
      const onSheet = event.target === this.el || event.composedPath().includes(this.svg);
      if (onSheet && this.view) handle.call(this, event);
    };
    this.el.addEventListener(type, listener, { passive: false });
  }

  setView(view: View, byUser = false): void {
    this.view = view;
    this.autoFit = !byUser;
    this.root.setAttribute('transform', `translate(${view.x} ${view.y}) scale(${view.k})`);
  }

  /** Scrolls a point of the sheet into the upper part of the window, unless it can be seen. */
  reveal(x: number, y: number): void {
    const { view, el } = this;
    if (!view) return;
    const [{ width, height }, px, py] = [
      el.getBoundingClientRect(),
      view.x + view.k * x,
      view.y + view.k * y,
    ];
    const dx = px > 330 && px < width - 30 ? 0 : width / 2 - px;
    const dy = py > 60 && py < height - 90 ? 0 : height / 3 - py;
    if (dx || dy) this.setView({ k: view.k, x: view.x + dx, y: view.y + dy }, true);
  }

  toSheet({ clientX, clientY }: { clientX: number; clientY: number }): { x: number; y: number } {
    const { left, top } = this.el.getBoundingClientRect();
    const { x, y, k } = this.view!;
    return { x: (clientX - left - x) / k, y: (clientY - top - y) / k };
  }

  private letGo(): void {
    this.pan = null;
    tell(on.letGo);
  }

  private onDown(event: PointerEvent): void {
    const { sheet, tool } = this.ui;
    const kind = kindOf(sheet);
    const left = event.button === 0;
    const shifted = left && event.shiftKey && tool === 'select' && !kind.takesShift?.(event, sheet);
    if (event.button === 1 || shifted) {
      event.preventDefault();
      this.pan = { dx: this.view!.x - event.clientX, dy: this.view!.y - event.clientY };
      this.el.setPointerCapture(event.pointerId);
    } else if (left) kind.press?.(event, sheet);
  }

  private onMove(event: PointerEvent): void {
    const { pan, ui } = this;
    // With a second button down, lifting the left one comes as a move.
    const lifted = event.button === 0 && event.buttons > 0 && !(event.buttons & 1);
    if (pan) this.setView({ ...this.view!, x: event.clientX + pan.dx, y: event.clientY + pan.dy }, true);
    else if (lifted) this.onUp(event);
    else kindOf(ui.sheet).move?.(event, ui.sheet);
  }

  private onUp(event: PointerEvent): void {
    if (this.pan) this.pan = null;
    else kindOf(this.ui.sheet).release?.(event, this.ui.sheet);
  }

  private onWheel(event: WheelEvent): void {
    event.preventDefault();
    const { deltaX, deltaY } = event;
    const view = this.view!;
    const [dx, dy] = event.shiftKey ? [deltaY || deltaX, 0] : [deltaX, deltaY];
    this.setView(
      event.ctrlKey
        ? zoomed(view, deltaY, ...pixelIn(this.el, event))
        : { ...view, x: view.x - dx, y: view.y - dy },
      true,
    );
  }

  private onRight(event: MouseEvent): void {
    event.preventDefault();
    const { ui } = this;
    const own = ui.running ? [] : (kindOf(ui.sheet).menu?.(event, ui.sheet) ?? []);
    const items: MenuItem[] = ui.running
      ? [
          { label: 'Stop simulator', run: () => ui.stopSim() },
          { label: 'Reset (all off)', run: () => ui.resetSim() },
        ]
      : [...own, ...(own.length ? ['-'] : []), { label: 'Fit sheet', run: () => ui.fit() }];
    openMenu(items, event.clientX, event.clientY);
  }
}
