// An open sketch without a page, for tests.
import { Group, PerspectiveCamera, Raycaster, Vector2, Vector3 } from 'three';
import { A } from '../../app/state';
import type { Vec2 } from '../../base/vec';
import { ORIGIN_PLANES } from '../../engine/kernel/planes';
import type { SketchConstraint, SketchEntity } from '../../engine/sketchcore';
import { Viewer } from '../../viewer';
import { Sketcher2 } from './sketcher';

const box = { left: 0, top: 0, right: 800, bottom: 600, width: 800, height: 600 };
const element = {
  clientWidth: 800,
  clientHeight: 600,
  width: 800,
  height: 600,
  getBoundingClientRect: () => box,
};
const MM = 10; // pixels

/** Looks straight down on the plane, with its origin in the middle of 800 x 600 pixels. */
function view(): Viewer {
  const camera = new PerspectiveCamera(35, 800 / 600, 0.1, 1000);
  camera.position.z = 300 / MM / Math.tan((35 * Math.PI) / 360);
  const more = {
    camera,
    target: new Vector3(),
    projection: 'perspective',
    viewports: 1,
    raycaster: new Raycaster(),
    mouse: new Vector2(),
    world: new Group(),
    sketchGroup: new Group(),
    bodies: [],
    container: element,
    renderer: { domElement: element },
  };
  return Object.assign(Object.create(Viewer.prototype), more);
}

export function openSketch(ents: SketchEntity[] = [], cons: SketchConstraint[] = []): Sketcher2 {
  const s = new Sketcher2(A, view());
  A.sketcher = s;
  A.mode = 'sketch';
  s.plane = ORIGIN_PLANES.XY;
  s.ents = ents;
  s.cons = cons;
  return s;
}

/** The pointer over a point of the sketch, and so many pixels beside it. */
export const over = ([x, y]: Vec2, dx = 0, dy = 0) => ({
  clientX: 400 + MM * x + dx,
  clientY: 300 - MM * y - dy,
  button: 0,
  shiftKey: false,
  ctrlKey: false,
});

/** A press and a release in one place. */
export function click(s: Sketcher2, ...at: Parameters<typeof over>): void {
  s.onMove(over(...at));
  s.onDown(over(...at));
  s.onUp(over(...at));
}
