import { Group } from 'three';
import type { Vec2 } from '../../../base/vec';
import type { TiedPart } from '../../../engine/sketchcore';
import { CurveStore } from './curve-store';

/** Some curves with their points and dimensions. */
export class Sheet {
  part: Pick<TiedPart, 'ents' | 'cons'> = { ents: [], cons: [] };
  readonly curves = new Group();
  readonly points = new Group();
  readonly dims = new Group();
}

/** The picture of the sketch being edited, in layers that change at different times. */
export class Layers {
  readonly areas = new Group();
  readonly still = new Sheet();
  /** What is being dragged, drawn apart: a step of the drag costs what moves, not what is there. */
  readonly moved = new Sheet();
  moving: TiedPart | null = null;
  /** What is under the pointer, and the points that are selected. */
  readonly marked = new Group();
  readonly pointer = new Group();
  readonly store = new CurveStore();
  /** Where the values of dimensions stand. */
  readonly labels = new Map<string, Vec2>();
  /** What the areas were made from. */
  areasOf = '';
  /** How long that took. */
  areasMs = 0;
  /** The length of a pixel when marks were last drawn, and when curves were. */
  px = 0;
  curvesPx = 0;
  dashPx = 0;
  /** Grow with every change, and with every step of a drag, so that the page labels follow. */
  version = 0;
  steps = 0;

  get layers(): Group[] {
    const { still, moved } = this;
    const sheets = [still, moved].flatMap(({ curves, points, dims }) => [curves, points, dims]);
    return [this.areas, ...sheets, this.marked, this.pointer];
  }
}
