// The drawing in the window: a layer over the 3D view, its pan and zoom, and the pointer on it.
import { html, render } from 'lit-html';
import { drawBrowser } from '../../app/document/hooks';
import { runCommand } from '../../app/shell/run';
import { A } from '../../app/state';
import { clamp } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { dist } from '../../base/vec2';
import { inTitleBlock } from '../../engine/drawing/frame';
import { isOutdated, outdatedWords } from '../../engine/drawing/measure';
import { dimAt } from '../../engine/drawing/picking';
import { openMenu } from '../../ui/menu';
import { toast } from '../../ui/messages';
import { keepFromModel, pixelIn, wheelZoom } from '../../ui/sheet-view';
import { showWork } from '../../ui/status';
import { editView } from './dialogs';
import { type Drag, grab } from './drag';
import { wrongWords } from './files';
import { menuAt } from './menus';
import { drawOverlay, drawPaper } from './paper';
import { ui } from './session';
import { pendingPreview } from './tools/dimensions';

/** Pixels that a press may wander and still be a click. */
const SLACK = 2;

export class Surface {
  readonly root = Object.assign(document.createElement('div'), {
    id: 'drawing',
    className: 'drawing-surface',
    tabIndex: -1,
  });
  private frame = 0;
  private stale = true;
  private projecting = false;
  private warned = '';
  /** What the pressed button does while the pointer moves. */
  private held: { move(event: PointerEvent): void; edits?: boolean } | null = null;

  constructor() {
    render(
      html`
        <svg id="dwgSvg"><g id="dwgRoot"><g id="dwgSheet"></g><g id="dwgOverlay"></g></g></svg>
        <p id="dwgHint"></p>`,
      this.root,
    );
    document.getElementById('view')!.append(this.root);
    this.listen();
    new ResizeObserver(() => this.fit()).observe(this.root);
  }

  private part(id: string): SVGElement {
    return this.root.querySelector(`#${id}`)!;
  }

  // ---------- showing

  fit(): void {
    if (!ui.shown) return;
    const { width, height, left } = this.root.getBoundingClientRect();
    const tree = document.getElementById('browser')!.getBoundingClientRect();
    const covered = tree.height > 60 ? clamp(tree.right - left + 8, 0, 320) : 0;
    Object.assign(ui.view, { width, height });
    const { w, h } = ui.d.sheet;
    ui.view.fit([0, 0, w, h], { left: covered + 30, right: 30, top: 30, bottom: 30 });
    this.draw(false);
  }

  draw(all: boolean): void {
    this.stale ||= all;
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      if (ui.shown && !this.projecting && !this.projectNext()) this.paint();
    });
  }

  /** One view at a time, after the status line has reached the screen. False when all are there. */
  private projectNext(): boolean {
    const { sheet, engine } = ui;
    const { views } = sheet.d;
    const due = this.stale ? views.findIndex(v => !engine.has(sheet.sight(v))) : -1;
    if (due < 0) return false;
    this.projecting = true;
    showWork(`Projecting view ${due + 1} of ${views.length}…`);
    setTimeout(() => {
      this.projecting = false;
      showWork(null);
      if (!ui.shown) return;
      ui.catchUp();
      if (ui.d.views[due]) ui.sheet.geom(ui.d.views[due]);
      this.draw(true);
    });
    return true;
  }

  private paint(): void {
    const { sheet, step, view } = ui;
    if (this.stale) {
      if (!this.held) this.settle();
      this.stale = false;
      drawPaper(this.part('dwgSheet'), sheet, ui.sel);
    }
    const selecting = ui.tool === 'select';
    const click = ui.pointAt(ui.mouseQ ?? [0.3 * ui.d.sheet.w, 0.6 * ui.d.sheet.h]);
    drawOverlay(this.part('dwgOverlay'), sheet, {
      selected: sheet.view(ui.sel),
      hovered: selecting && ui.mouseQ && !this.held ? sheet.viewAt(click.q) : undefined,
      snap: click.snap,
      preview: step.preview?.(click) ?? pendingPreview(ui, click),
      zoom: view.k,
    });
    this.part('dwgRoot').setAttribute('transform', `translate(${view.x} ${view.y}) scale(${view.k})`);
    this.part('dwgHint').textContent = (selecting && this.tip()) || ui.hint;
    this.root.style.cursor = selecting ? '' : 'crosshair';
  }

  /** Why the dimension under the pointer is red, if only its text is. */
  private tip(): string {
    const outdated = ui.d.dims.some(dim => isOutdated(dim, ui.d));
    const dim = outdated && ui.mouseQ && dimAt(ui.sheet, ui.mouseQ);
    return dim ? outdatedWords([dim], ui.d) : '';
  }

  private settle(): void {
    ui.catchUp();
    const wrong = wrongWords(ui.sheet).find(Boolean);
    const warned = `${ui.d.id} ${wrong}`;
    if (wrong && warned !== this.warned) toast(wrong, 'err');
    this.warned = warned;
    drawBrowser();
  }

  // ---------- the pointer

  private toSheet(event: MouseEvent): Vec2 {
    const [x, y] = ui.view.toSheet(pixelIn(this.root, event));
    return [x, ui.d.sheet.h - y];
  }

  /** Puts a place of the sheet under the pointer. */
  private bring([x, y]: Vec2, event: MouseEvent): void {
    ui.view.pan([x, ui.d.sheet.h - y], pixelIn(this.root, event));
    this.draw(false);
  }

  private listen(): void {
    const { root } = this;
    keepFromModel(root, 'pointermove');
    // The browser would move the focus out of a question that this click has just opened.
    root.onmousedown = event => event.preventDefault();
    root.onpointerdown = event => this.press(event);
    root.onpointermove = event => {
      this.held?.move(event);
      ui.mouseQ = this.toSheet(event);
      this.draw(!!this.held?.edits);
    };
    root.onpointerup = root.onpointercancel = () => this.release();
    root.onwheel = event => {
      event.preventDefault();
      ui.view.zoomAt(pixelIn(root, event), wheelZoom(event.deltaY * A.viewer.zoomDir));
      this.draw(false);
    };
    root.ondblclick = event => {
      if (ui.tool !== 'select') return;
      const q = this.toSheet(event);
      const view = ui.sheet.viewAt(q);
      if (view) editView(view);
      else if (inTitleBlock(ui.d, q)) runCommand('dwg_title');
    };
    root.oncontextmenu = event => {
      event.preventDefault();
      if (ui.tool !== 'baseview') openMenu(menuAt(this.toSheet(event)), event.clientX, event.clientY);
    };
  }

  private press(event: PointerEvent): void {
    const q = this.toSheet(event);
    this.root.focus({ preventScroll: true });
    if (event.button > 1) return;
    this.root.setPointerCapture(event.pointerId);
    if (event.button === 1) this.held = { move: now => this.bring(q, now) };
    else if (ui.tool === 'select') this.follow(event, grab(ui, q), true);
    else {
      // The view of the dialog can be dragged as well as put down.
      if (ui.tool === 'baseview') this.follow(event, place => ui.toolClick(place), false);
      ui.toolClick(q);
    }
  }

  private follow(press: PointerEvent, drag: Drag | null, edits: boolean): void {
    let moving = false;
    const move = (now: PointerEvent) => {
      moving ||= dist(pixelIn(this.root, now), pixelIn(this.root, press)) > SLACK;
      if (moving) drag?.(this.toSheet(now));
    };
    this.held = { move, edits };
  }

  /** A whole drag is one undo step. */
  release(): void {
    const edited = this.held?.edits;
    this.held = null;
    if (edited) ui.commit();
  }
}
