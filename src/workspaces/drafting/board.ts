// The drafting board without its window: document, selection and view, and what lies under the cursor.
import { boxOf } from '../../base/box2';
import type { NamedValues } from '../../base/expr';
import { ANGLE, readNumber, type TypedNumber } from '../../base/typed-number';
import type { Vec2 } from '../../base/vec';
import { BoxIndex, PerEntity } from '../../engine/draft/boxes';
import { least } from '../../engine/draft/curves';
import { layerOf } from '../../engine/draft/document';
import { History } from '../../engine/draft/history';
import type { Matrix } from '../../engine/draft/matrix';
import { bbox, distTo, extents } from '../../engine/draft/strokes';
import { transform } from '../../engine/draft/transform';
import type { Draft, DraftEntity, Shape } from '../../engine/draft/types';
import { View } from './view';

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

const PICK_PIXELS = 7;
const MOST_GHOSTS = 250;

export class Board extends History {
  readonly view = new View();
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
    const tol = PICK_PIXELS / this.view.s;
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
    this.view.fitExtents(this.extents());
    this.hooks.draw(true);
  }
}
