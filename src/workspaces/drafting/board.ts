// The drafting board without its window: document, selection and view, and what lies under the cursor.
import { type Box2, boxOf } from '../../base/box2';
import type { NamedValues } from '../../base/expr';
import { clamp } from '../../base/numbers';
import { ANGLE, readNumber, type TypedNumber } from '../../base/typed-number';
import type { Vec2 } from '../../base/vec';
import { BoxIndex, PerEntity } from '../../engine/draft/boxes';
import { least } from '../../engine/draft/curves';
import { layerOf } from '../../engine/draft/document';
import { History } from '../../engine/draft/history';
import type { Matrix } from '../../engine/draft/matrix';
import { bbox, distTo, extents, sizeOf } from '../../engine/draft/strokes';
import { transform } from '../../engine/draft/transform';
import type { Draft, DraftEntity, Shape } from '../../engine/draft/types';
import { SheetView } from '../../ui/sheet-view';

/** What the board asks of the window. */
export interface DraftHooks {
  document(): Draft;
  params(): NamedValues;
  /** An undo step was made, taken back or repeated. */
  changed(): void;
  /** `full`: more than what follows the pointer has changed. */
  draw(full: boolean): void;
  toast(message: string): void;
  /** Null when it was cancelled, as `signal` may ask. */
  editText(p: Vec2, h: number, text: string, multiLine: boolean, signal: AbortSignal): Promise<string | null>;
  list(rows: string[][], more: number): void;
  layers(): void;
  properties(ents: DraftEntity[]): void;
  openFile(): void;
  saveFile(format: 'dwg' | 'dxf' | 'pdf'): void;
  toSketch(): void;
  newDrawing(): void;
}

/** Known to scripts by its middle, and the pixels to a unit. */
class BoardView extends SheetView {
  constructor() {
    super({ up: true, zoom: [1e-6, 1e6] }, { x: 200, y: 500, k: 4, width: 800, height: 600 });
  }
  get cx(): number {
    return this.toSheet(this.middle)[0];
  }
  set cx(x: number) {
    this.pan([x, this.cy], this.middle);
  }
  get cy(): number {
    return this.toSheet(this.middle)[1];
  }
  set cy(y: number) {
    this.pan([this.cx, y], this.middle);
  }
  get s(): number {
    return this.k;
  }
  set s(scale: number) {
    this.pan([this.cx, this.cy], this.middle, scale);
  }
}

const PICK_PIXELS = 7;
const MOST_GHOSTS = 250;

export class Board extends History {
  readonly view = new BoardView();
  /** Pixels at the left edge that the browser panel covers. */
  covered = () => 0;
  sel = new Set<string>();
  private boxes = new PerEntity(bbox);
  private indexed: { index: BoxIndex; revision: number } | null = null;

  constructor(readonly hooks: DraftHooks) {
    super(hooks.document);
  }

  get D(): Draft {
    return this.hooks.document();
  }

  get index(): BoxIndex {
    if (this.indexed?.revision !== this.revision)
      this.indexed = { index: new BoxIndex(this.D, this.boxes), revision: this.revision };
    return this.indexed.index;
  }

  boxOf = (e: Shape) => this.boxes.of(e, this.D);
  extents = (ents?: Shape[]) => extents(this.D, ents, this.boxOf);

  regenerate(): void {
    this.boxes = new PerEntity(bbox);
    this.revision++;
  }

  /** Ends an undo step. */
  after(): void {
    if (this.commit()) this.hooks.changed();
    this.hooks.draw(true);
  }

  /** A typed length in the drawing's unit, or a `plain` factor or angle. */
  read(text: string, plain = false): TypedNumber {
    const kind = plain ? ANGLE : { unit: this.D.units, fixed: true };
    return readNumber(text, kind, { params: this.hooks.params() });
  }

  /** Likewise; NaN where the text gives no number. */
  num(text: string, plain = false): number {
    return this.read(text, plain).value;
  }

  editable = (e: Shape): boolean => {
    const { on, lock } = layerOf(this.D, e);
    return on && !lock;
  };

  selected = (): DraftEntity[] => (this.sel.size ? this.D.ents.filter(({ id }) => this.sel.has(id)) : []);

  select(ents: DraftEntity[]): void {
    this.sel = new Set(ents.map(({ id }) => id));
    this.hooks.draw(true);
  }

  selectAll = (): void => this.select(this.D.ents.filter(this.editable));

  /** Of two that are as near, the one on top. */
  pick(p: Vec2, filter: (e: DraftEntity) => boolean = () => true): DraftEntity | undefined {
    const tol = PICK_PIXELS / this.view.k;
    const near = this.index
      .meeting(boxOf([p], tol))
      .filter(filter)
      .reverse();
    const best = least(near, e => distTo(e, p, this.D));
    return best && distTo(best, p, this.D) < tol ? best : undefined;
  }

  move(ents: DraftEntity[], M: Matrix, copy = false): void {
    if (copy) for (const e of ents) this.add(transform(e, M));
    else this.rep(ents, e => transform(e, M, true));
  }

  ghost(ents: Shape[], matrixAt: (p: Vec2) => Matrix | null): (p: Vec2) => Shape[] {
    return p => {
      const M = matrixAt(p);
      return M ? ents.slice(0, MOST_GHOSTS).map(e => transform(e, M, true)) : [];
    };
  }

  zoomExtents(): void {
    const box = this.extents();
    if (Math.max(...sizeOf(box)) < 1e-9) this.fit(boxOf([[box[0], box[1]]], 50), 0.9);
    else this.fit(box, 0.88);
    this.hooks.draw(true);
  }

  /** Into the part that neither the browser nor the command line covers, of which it fills a share. */
  fit([x0, y0, x1, y1]: Box2, share: number): void {
    const { view } = this;
    const left = view.width > 700 ? clamp(this.covered(), 0, 0.4 * view.width) : 0;
    const bottom = Math.min(0.4 * view.height, 96);
    const [mx, my] = [((1 - share) / 2) * (view.width - left), ((1 - share) / 2) * (view.height - bottom)];
    view.fit([x0, y0, x1, y1], { left: left + mx, right: mx, top: my, bottom: bottom + my });
  }
}
