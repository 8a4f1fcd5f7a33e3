// Finds the entities near a place. Their boxes lie side by side in one typed array: 50,000 of them are
// passed in a fraction of a millisecond, with no cells to keep up and none for long lines to flood.
import type { Box2 } from '../../base/box2';
import { layerOf } from './document';
import { bbox } from './strokes';
import type { Draft, DraftEntity, Shape } from './types';

/** What is worked out from an entity holds until blocks or dimension style change: edits make new records. */
export class PerEntity<T> {
  private known = new WeakMap<Shape, T>();
  private basis: Partial<Draft> = {};

  constructor(private readonly work: (e: Shape, D: Draft) => T) {}

  of(e: Shape, D: Draft): T {
    if (this.basis.blocks !== D.blocks || this.basis.dim !== D.dim) {
      this.basis = { blocks: D.blocks, dim: D.dim };
      this.known = new WeakMap();
    }
    let value = this.known.get(e);
    if (value === undefined) this.known.set(e, (value = this.work(e, D)));
    return value;
  }
}

/** Of the document as it is now. */
export class BoxIndex {
  private readonly shown: DraftEntity[];
  private readonly boxes: Float64Array;

  constructor(D: Draft, known = new PerEntity(bbox)) {
    this.shown = D.ents.filter(e => layerOf(D, e).on);
    this.boxes = new Float64Array(4 * this.shown.length);
    for (let i = 0; i < this.shown.length; i++) this.boxes.set(known.of(this.shown[i], D), 4 * i);
  }

  /** The shown entities whose boxes meet this one, in drawing order. */
  meeting([x0, y0, x1, y1]: Box2): DraftEntity[] {
    const { boxes, shown } = this;
    const found: DraftEntity[] = [];
    for (let i = 0, at = 0; i < shown.length; i++, at += 4)
      if (boxes[at] <= x1 && boxes[at + 2] >= x0 && boxes[at + 1] <= y1 && boxes[at + 3] >= y0)
        found.push(shown[i]);
    return found;
  }
}
