// The board in the window: two canvases over the 3D view, the events on them, and texts typed in place.
import { render } from 'lit-html';
import { drawBrowser } from '../../app/document/hooks';
import { clamp } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { CAP_HEIGHT } from '../../engine/draft/text';
import { openMenu } from '../../ui/menu';
import { keepFromModel, pixelIn, wheelZoom } from '../../ui/sheet-view';
import { bars, contextItems } from './bars';
import type { DraftUI } from './command-line';
import { Pointer } from './pointer';
import { drawBase, drawOver, MANY } from './scene';

/** While the view moves, a large drawing is shifted as a picture, and painted anew when it has rested so long. */
const REST_MS = 120;

export class Surface {
  readonly root = Object.assign(document.createElement('div'), {
    className: 'draft',
    tabIndex: -1,
    hidden: true,
  });
  readonly pointer: Pointer;
  private readonly base = document.createElement('canvas');
  private readonly over = document.createElement('canvas');
  private readonly foot = document.createElement('footer');
  private frame = 0;
  private rest = 0;
  private stale = true;
  private inside = false;
  private listed = -1;
  /** The view that the base canvas holds. */
  private painted = { corner: [0, 0] as Vec2, s: 0, count: 0 };

  constructor(private readonly ui: DraftUI) {
    this.pointer = new Pointer(ui);
    this.root.append(this.base, this.over, this.foot);
    document.getElementById('view')!.append(this.root);
    render(bars(ui, this.pointer), this.foot);
    ui.covered = () => {
      const panel = document.getElementById('browser')!.getBoundingClientRect();
      return panel.height > 60 ? panel.right - this.root.getBoundingClientRect().left + 8 : 0;
    };
    this.listen();
    new MutationObserver(() => {
      this.listed = -1;
      this.draw(true);
    }).observe(document.documentElement, { attributeFilter: ['data-theme'] });
    new ResizeObserver(() => this.resize()).observe(this.root);
  }

  get input(): HTMLInputElement {
    return this.foot.querySelector('input')!;
  }

  focus(): void {
    this.root.focus({ preventScroll: true });
  }

  resize(): void {
    const { view } = this.ui;
    if (this.root.hidden) return;
    const [width, height] = [this.root.clientWidth, this.root.clientHeight].map(size => Math.max(50, size));
    // The middle of the drawing stays in the middle.
    Object.assign(view, { width, height, cx: view.cx, cy: view.cy });
    for (const canvas of [this.base, this.over])
      [canvas.width, canvas.height] = [view.width, view.height].map(size =>
        Math.round(size * devicePixelRatio),
      );
    this.draw(true);
  }

  draw(full: boolean): void {
    this.stale ||= full;
    if (this.root.hidden) return;
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      if (!this.root.hidden) this.paint();
    });
  }

  private context(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
    const c = canvas.getContext('2d')!;
    c.setTransform(canvas.width / this.ui.view.width, 0, 0, canvas.height / this.ui.view.height, 0, 0);
    return c;
  }

  private paint(): void {
    const { ui, pointer, painted } = this;
    const { view } = ui;
    const [x, y] = view.toPixel(painted.corner);
    const moved = painted.s !== view.k || Math.hypot(x, y) > 1e-3;
    if (this.listed !== ui.revision) {
      this.listed = ui.revision;
      pointer.hover = undefined;
      drawBrowser();
    }
    if (this.stale || moved) clearTimeout(this.rest);
    if (this.stale || (moved && painted.count < MANY)) {
      this.stale = false;
      this.base.style.transform = '';
      this.painted = {
        corner: view.toSheet([0, 0]),
        s: view.k,
        count: drawBase(this.context(this.base), ui),
      };
    } else if (moved) {
      this.base.style.transform = `translate(${x}px, ${y}px) scale(${view.k / painted.s})`;
      this.rest = window.setTimeout(() => this.draw(true), REST_MS);
    }
    drawOver(this.context(this.over), ui, pointer, this.inside);
    render(bars(ui, pointer), this.foot);
  }

  private listen(): void {
    const { ui, over, pointer } = this;
    const at = (event: MouseEvent) => pixelIn(over, event);
    keepFromModel(this.root);
    this.root.oncontextmenu = event => event.preventDefault();
    // The browser would move the focus, and so close a text box that this click has just opened.
    over.onmousedown = event => event.preventDefault();
    over.onpointermove = event => {
      this.inside = true;
      pointer.move(at(event));
    };
    over.onpointerleave = () => {
      this.inside = false;
      pointer.hover = undefined;
      this.draw(false);
    };
    over.onpointerdown = event => {
      const wasTyping = !!this.root.querySelector('.draft-text');
      this.focus();
      over.setPointerCapture(event.pointerId);
      if (event.button === 1 || (event.button === 0 && event.altKey))
        pointer.pan = ui.view.toSheet(at(event));
      else if (event.button === 0 && !wasTyping) pointer.down(at(event), event.shiftKey);
    };
    over.onpointerup = over.onpointercancel = () => pointer.up();
    over.ondblclick = event => pointer.double(at(event));
    over.onauxclick = event => void (event.button === 1 && event.detail === 2 && ui.zoomExtents());
    over.onwheel = event => {
      event.preventDefault();
      ui.view.zoomAt(at(event), wheelZoom(event.deltaY));
      pointer.move(at(event));
    };
    over.oncontextmenu = ({ clientX, clientY }) => {
      if (ui.wait) ui.submit('');
      else openMenu(contextItems(ui), clientX, clientY);
    };
  }

  editText(
    p: Vec2,
    h: number,
    value: string,
    multiLine: boolean,
    signal: AbortSignal,
  ): Promise<string | null> {
    const { view } = this.ui;
    const size = clamp((h * view.k) / CAP_HEIGHT, 12, 48);
    const [x, y] = view.toPixel(p);
    const width = Math.max(multiLine ? 220 : 140, (multiLine ? 14 : 8) * size);
    const box = document.createElement(multiLine ? 'textarea' : 'input');
    Object.assign(box, { className: 'draft-text', value, spellcheck: false });
    // A typed point may lie outside the view.
    const [left, top] = [
      clamp(x, 0, view.width - 140),
      clamp(y - (multiLine ? 4 : 1.2 * size), 0, view.height - 60),
    ];
    box.style.cssText = `left:${left}px;top:${top}px;font-size:${size}px;min-width:${width}px`;
    this.root.append(box);
    box.focus({ preventScroll: true });
    box.setSelectionRange(value.length, value.length);
    this.draw(true);
    return new Promise(resolve => {
      const finish = (text: string | null) => {
        box.onblur = signal.onabort = null;
        box.remove();
        this.focus();
        resolve(text);
      };
      box.onblur = () => finish(box.value);
      signal.onabort = () => finish(null);
      box.onkeydown = event => {
        // Save, Open and New are the window's, and find the text in the drawing.
        if ((event.ctrlKey || event.metaKey) && /^[son]$/i.test(event.key)) return finish(box.value);
        event.stopPropagation();
        if (event.key === 'Escape') finish(null);
        else if (event.key === 'Enter' && (!multiLine || event.ctrlKey || event.metaKey)) finish(box.value);
      };
    });
  }
}
