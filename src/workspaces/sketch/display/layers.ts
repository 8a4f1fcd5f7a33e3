import { Group } from 'three';
import type { Vec2 } from '../../../base/vec';
import { CurveStore } from './curve-store';

/** The picture of the sketch being edited, in layers that change at different times. */
export class Layers {
  readonly areas = new Group();
  readonly curves = new Group();
  readonly points = new Group();
  /** The points that are selected or under the pointer. */
  readonly marked = new Group();
  readonly dims = new Group();
  readonly pointer = new Group();
  readonly store = new CurveStore();
  /** Where the values of dimensions stand. */
  readonly labels = new Map<string, Vec2>();
  /** What the areas were made from. */
  areasOf = '';
  /** How long that took. */
  areasMs = 0;
  /** The length of a pixel when marks were last drawn. */
  px = 0;
  dashPx = 0;
  /** Grows with every change, so that the page labels follow. */
  version = 0;

  get layers(): Group[] {
    return [this.areas, this.curves, this.points, this.marked, this.dims, this.pointer];
  }
}
