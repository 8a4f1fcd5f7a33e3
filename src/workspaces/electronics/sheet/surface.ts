// The editor in the window: an SVG layer over the 3D view, and the events on it.
import type { Attributes } from '../../../base/svg';
import { html, render } from 'lit-html';
import { A } from '../../../app/state';
import type { Vec2 } from '../../../base/vec';
import { boardSvg } from '../../../engine/elec/drawing/board';
import { type Drawing, schematicSvg } from '../../../engine/elec/drawing/schematic';
import { markup, type Piece } from '../../../engine/elec/drawing/svg';
import { allPads } from '../../../engine/elec/placement';
import { type Airwire, ratsnest } from '../../../engine/elec/ratsnest';
import { openMenu } from '../../../ui/menu';
import { pixelIn, wheelZoom } from '../../../ui/sheet-view';
import { onDouble, onDown, onMove, onRight, onUp } from './input';
import { contextItems } from './menu';
import { groundSvg, marksSvg, overlaySvg, statusLine } from './overlay';
import type { ElecUI, Stale } from './ui';

/**
 * Puts the editor into the page, paints it and passes pointer events on as points of the sheet.
 * The input functions change the editor, and draw notes what went stale and asks for one animation
 * frame, in which paint renews only the layers concerned. A stale drawing renews everything, a
 * stale view spares the shapes and texts, and the overlay is renewed at each paint. While hidden,
 * nothing is painted and the stale marks are kept.
 */
const LAYERS = html`
  <svg id="elecSvg">
    <g id="elecRoot"><g id="elecGrid"></g><g id="elecShapes"></g><g id="elecMarks"></g><g id="elecOv"></g></g>
    <g id="elecTexts"></g>
  </svg>
  <div id="elecHint"></div>
  <div id="elecStatus"></div>`;

/** What lies on the sheet takes the theme that suits the paper. */
const ON_SHEET = '#browser, #navbar';

export class Surface {
  readonly root = Object.assign(document.createElement('div'), { id: 'elec', hidden: true });
  private readonly stale = new Set<Stale>();
  /**
   * The requested animation frame, or 0 when none is waiting.
   */
  private frame = 0;
  /**
   * The pieces now in the page. They must match its elements one to one, because patch finds
   * elements by their index.
   */
  private shown: Drawing = { shapes: [], texts: [] };
  /** Kept until the board changes: the view alone does not move them. */
  private airwires: Airwire[] = [];
  /** The point of the sheet that a pan holds. */
  private held: Vec2 | null = null;

  /**
   * The layers have to be rendered before anything looks them up by id, and the page must already
   * have its view element.
   */
  constructor(private readonly ui: ElecUI) {
    render(LAYERS, this.root);
    document.getElementById('view')!.append(this.root);
    this.listen();
    new ResizeObserver(() => {
      this.measure();
      this.draw('view');
    }).observe(this.root);
  }

  private part(id: string): Element {
    return this.root.querySelector(`#${id}`)!;
  }

  /**
   * The root is unhidden first, because measure does nothing while it is hidden.
   */
  show(): void {
    const { mode } = this.ui;
    this.root.hidden = false;
    document.body.dataset.elec = mode;
    for (const panel of document.querySelectorAll<HTMLElement>(ON_SHEET))
      panel.dataset.theme = mode === 'sch' ? 'light' : 'dark';
    this.measure();
    this.draw('drawing');
  }

  hide(): void {
    this.root.hidden = true;
    delete document.body.dataset.elec;
    for (const panel of document.querySelectorAll<HTMLElement>(ON_SHEET)) delete panel.dataset.theme;
  }

  private measure(): void {
    if (this.root.hidden) return;
    const { width, height, left } = this.root.getBoundingClientRect();
    const tree = document.getElementById('browser')!.getBoundingClientRect();
    // The width on the left that the tree hides, counted only if the tree is taller than 60 pixels
    // and narrower than a third of the sheet. A tree 250 wide at the left edge covers 250 of 1200
    // pixels, but counts as 0 on a sheet of 700.
    this.ui.covered = tree.height > 60 && width > 3 * tree.width ? tree.right - left : 0;
    Object.assign(this.ui.view, { width, height });
  }

  /**
   * Many calls before the next frame share one request, and their marks add up.
   */
  draw(stale: Stale): void {
    this.stale.add(stale);
    this.frame ||= requestAnimationFrame(() => this.paint());
  }

  /**
   * This can also be called directly, so a waiting frame is cancelled to avoid painting twice.
   */
  paint(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
    if (this.root.hidden) return;
    const { ui, stale } = this;
    // The drawing goes first, since it works out the airwires that the marks show.
    if (stale.has('drawing')) this.paintDrawing();
    if (stale.has('drawing') || stale.has('view')) {
      const { x, y, k } = ui.view;
      for (const id of ['elecRoot', 'elecTexts']) {
        // The negative scale makes y point upwards on the sheet. With x 100, y 300 and k 4, the
        // point (5, 10) appears at pixel (120, 260).
        const transform = `translate(${x} ${y}) scale(${k} ${-k})`;
        if (this.part(id).getAttribute('transform') !== transform)
          this.part(id).setAttribute('transform', transform);
      }
      this.fill('elecGrid', groundSvg(ui));
      this.fill('elecMarks', marksSvg(ui, this.airwires));
    }
    stale.clear();
    this.fill('elecOv', overlaySvg(ui));
    this.part('elecHint').textContent = ui.hint;
    this.part('elecStatus').textContent = statusLine(ui);
  }

  private paintDrawing(): void {
    const { mode, sch, brd, sel, layer, drag } = this.ui;
    // The pads are worked out once and serve both the drawing and the airwires.
    const pads = mode === 'brd' ? allPads(brd) : [];
    const drawing = mode === 'sch' ? schematicSvg(sch, sel) : boardSvg(brd, sel, layer, pads);
    this.airwires = mode === 'brd' && brd.layers.unrouted ? ratsnest(brd, pads, !!drag).airwires : [];
    patch(this.part('elecShapes'), this.shown.shapes, drawing.shapes);
    patch(this.part('elecTexts'), this.shown.texts, drawing.texts);
    this.shown = drawing;
  }

  /**
   * The last text written to each layer. It holds true only as long as these layers are written
   * through fill alone.
   */
  private readonly filled = new Map<string, string>();

  /** What stays the same is left alone, so that the browser paints only what changed. */
  private fill(id: string, svg: string): void {
    if (this.filled.get(id) !== svg) this.part(id).innerHTML = svg;
    this.filled.set(id, svg);
  }

  /** The drawing as it is seen, as a file that opens by itself. */
  svgText(): string {
    // Painting at once brings changes that still wait for a frame into the file.
    this.paint();
    const copy = this.part('elecSvg').cloneNode(true) as SVGElement;
    const [width, height] = [this.ui.view.width, this.ui.view.height].map(Math.round);
    for (const [name, value] of Object.entries({ width, height, viewBox: `0 0 ${width} ${height}` }))
      copy.setAttribute(name, String(value));
    // The serializer writes the SVG namespace, without which the file would not open as an image.
    return new XMLSerializer().serializeToString(copy);
  }

  private listen(): void {
    const { root, ui } = this;
    const pixel = (event: MouseEvent) => pixelIn(root, event);
    const world = (event: MouseEvent) => ui.view.toSheet(pixel(event));
    // Ends a pan or a drag, whichever is going on; without a drag, onUp changes nothing.
    const release = () => {
      this.held = null;
      onUp(ui);
    };

    root.addEventListener('pointerdown', event => {
      if (event.button === 1 || (event.button === 0 && A.viewer.navOverride === 'pan'))
        this.held = world(event);
      else if (event.button === 0) void onDown(ui, world(event), event.shiftKey);
      // With the pointer captured, moves and the release still arrive when it leaves the sheet.
      if (this.held || ui.drag) root.setPointerCapture(event.pointerId);
    });
    root.addEventListener('pointermove', event => {
      // A release can be lost, and with a second button down it comes as a move.
      if (this.held ? !event.buttons : ui.drag && !(event.buttons & 1)) release();
      // During a pan the pointer does not reach the tools, so neither the hover mark nor a preview
      // follows it.
      if (!this.held) return onMove(ui, world(event));
      ui.view.pan(this.held, pixel(event));
      this.draw('view');
    });
    root.addEventListener('pointerleave', () => {
      ui.hover = null;
      this.draw('overlay');
    });
    root.addEventListener('pointerup', release);
    root.addEventListener('pointercancel', release);
    root.addEventListener('dblclick', event => void onDouble(ui, world(event)));
    root.addEventListener('contextmenu', event => {
      event.preventDefault();
      // The right press comes first because it may select what was hit; with another tool it only
      // acts on that tool, and no menu opens.
      if (onRight(ui, world(event)))
        openMenu(contextItems(ui, ui.hitAt(world(event))), event.clientX, event.clientY);
    });
    // The listener must not be passive, or the browser would ignore preventDefault and scroll or
    // zoom the page.
    root.addEventListener(
      'wheel',
      event => {
        event.preventDefault();
        ui.view.zoomAt(pixel(event), wheelZoom(-event.deltaY * (A.viewer.zoomDir || -1)));
        this.draw('view');
      },
      { passive: false },
    );
  }
}

/**
 * The order of the keys counts, too. A false difference only costs a rebuild of that element.
 */
const sameLook = (a: Attributes, b: Attributes) => JSON.stringify(a) === JSON.stringify(b);

/** Replaces only the elements whose text changed: a drag step touches a few of thousands. */
function patch(group: Element, before: Piece[], now: Piece[]): void {
  // Texts are compared by value, groups by identity, so a group that was built anew counts as
  // changed even if it looks the same. When the lengths differ, the indices no longer match and
  // everything is rebuilt, as it is for more than 100 changes.
  const changed =
    before.length === now.length ? now.flatMap((piece, i) => (piece === before[i] ? [] : i)) : null;
  if (!changed || changed.length > 100) {
    group.innerHTML = now.map(markup).join('');
    return;
  }
  // Each piece has to give exactly one element, so that replacing one leaves the other indices
  // valid. A group with the same look is kept, and only its own pieces are compared.
  for (const i of changed) {
    const [old, piece] = [before[i], now[i]];
    if (typeof old === 'object' && typeof piece === 'object' && sameLook(old.look, piece.look))
      patch(group.children[i], old.pieces, piece.pieces);
    else group.children[i].outerHTML = markup(piece);
  }
}
