// The workspace's element over the 3D view, and the road of the pointer to the sheet on show.
import type { Vec2 } from '../../../base/vec';
import { type MenuItem, openMenu } from '../../../ui/menu';
import { modalOpen } from '../../../ui/messages';
import { pixelIn, SheetView, wheelZoom } from '../../../ui/sheet-view';
import { on, tell } from './hooks';
import { kindOf } from './kinds';
import { Layer, svgElement } from './layer';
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

/** The tree lies over the left edge; `right` is what the tag window covers. */
export function fitSheet(view: SheetView, [w, h]: Vec2, right: number, whole = false): void {
  const [left, top] = whole ? [316, 40] : [300, 14];
  view.fit([0, 0, w, whole ? h : 0], { left: left + 20, right: right + 20, top, bottom: 120 - top });
  view.y = top;
}

export class Surface {
  readonly el = Object.assign(document.createElement('div'), { id: 'ctws', hidden: true, tabIndex: -1 });
  readonly hint = Object.assign(document.createElement('p'), { id: 'ctHint' });
  readonly paper = new Layer();
  readonly overlay = new Layer();
  readonly view = new SheetView({ zoom: [0.3, 6], fit: [0.3, 2.4] });
  /** False until the first fit. */
  placed = false;
  /** The view follows the size of the window until the user pans or zooms. */
  autoFit = true;
  private readonly svg = svgElement('svg');
  private readonly root = svgElement('g');
  /** The point of the sheet that a pan holds. */
  private held: Vec2 | null = null;
  /** The left button was pressed on the sheet. */
  private pressed = false;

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
      if (onSheet && this.placed) handle.call(this, event);
    };
    this.el.addEventListener(type, listener, { passive: false });
  }

  /** After every change of the view. */
  place(byUser = true): void {
    const { x, y, k } = this.view;
    this.placed = true;
    this.autoFit = !byUser;
    this.root.setAttribute('transform', `translate(${x} ${y}) scale(${k})`);
  }

  /** Scrolls a point of the sheet into the upper part of the window, unless it can be seen. */
  reveal(x: number, y: number): void {
    const { view, el } = this;
    if (!this.placed) return;
    const { width, height } = el.getBoundingClientRect();
    const [px, py] = view.toPixel([x, y]);
    const seen = [px > 330 && px < width - 30, py > 60 && py < height - 90];
    if (seen.every(Boolean)) return;
    view.pan([x, y], [seen[0] ? px : width / 2, seen[1] ? py : height / 3]);
    this.place();
  }

  toSheet(event: { clientX: number; clientY: number }): { x: number; y: number } {
    const [x, y] = this.view.toSheet(pixelIn(this.el, event));
    return { x, y };
  }

  private letGo(): void {
    this.held = null;
    this.pressed = false;
    tell(on.letGo);
  }

  private onDown(event: PointerEvent): void {
    const { sheet, tool } = this.ui;
    const kind = kindOf(sheet);
    const left = event.button === 0;
    const shifted = left && event.shiftKey && tool === 'select' && !kind.takesShift?.(event, sheet);
    if (event.button === 1 || shifted) {
      event.preventDefault();
      this.held = this.view.toSheet(pixelIn(this.el, event));
      this.el.setPointerCapture(event.pointerId);
    } else if (left) {
      this.pressed = true;
      kind.press?.(event, sheet);
    }
  }

  private onMove(event: PointerEvent): void {
    const { held, ui, view } = this;
    // A release can be lost, and with a second button down it comes as a move.
    if (held ? !event.buttons : this.pressed && !(event.buttons & 1)) this.onUp(event);
    else if (held) {
      view.pan(held, pixelIn(this.el, event));
      this.place();
    } else kindOf(ui.sheet).move?.(event, ui.sheet);
  }

  private onUp(event: PointerEvent): void {
    this.pressed = false;
    if (this.held) this.held = null;
    else kindOf(this.ui.sheet).release?.(event, this.ui.sheet);
  }

  private onWheel(event: WheelEvent): void {
    event.preventDefault();
    const { deltaX, deltaY } = event;
    const { view } = this;
    const [dx, dy] = event.shiftKey ? [deltaY || deltaX, 0] : [deltaX, deltaY];
    if (event.ctrlKey) view.zoomAt(pixelIn(this.el, event), wheelZoom(deltaY));
    else view.pan(view.toSheet([dx, dy]), [0, 0]);
    this.place();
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
