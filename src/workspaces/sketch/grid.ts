// The grid of the sketch plane: as wide as the view, and as fine as the zoom allows.
import { BufferAttribute, BufferGeometry, LineBasicMaterial, LineSegments } from 'three';
import { clearGroup } from '../../app/display/groups';
import type { Vec2 } from '../../base/vec';
import { mul } from '../../base/vec2';
import type { SeenSketch, SketchEditor } from './sketch-editor';
import { localAt, planeMatrix } from './snap/hits';
import { C } from './colours';

const STEPS = [0.1, 0.25, 0.5, 1, 2, 2.5, 5, 10, 20, 25, 50, 100];
const CLOSEST = 14; // pixels between two lines
const MOST = 500; // lines each way
/** Just under the plane, so that curves draw over it. */
const BELOW = -0.001;

/** Millimetres between two lines. */
export function gridStep(s: Pick<SketchEditor, 'v'>): number {
  const least = CLOSEST * s.v.pixelSize();
  return STEPS.find(step => step >= least) ?? 100;
}

type OnGrid = SeenSketch & Pick<SketchEditor, 'A' | 'opt' | 'root' | 'gridGroup' | 'gridSeen'>;

/** Draws the grid anew when the view, the plane or the theme has changed. */
export function gridTick(s: OnGrid, force = false): void {
  if (s.A.mode !== 'sketch' || !s.plane) return;
  const { gridGroup: group } = s;
  group.visible = s.opt.grid;
  if (!group.visible) return;
  const { cam, renderer } = s.v;
  const { width, height } = renderer.domElement;
  const { n, o } = s.plane;
  const seen = [
    ...cam.matrixWorld.elements,
    ...cam.projectionMatrix.elements,
    width,
    height,
    n,
    o,
    C.grid,
  ].join();
  if (!force && seen === s.gridSeen && group.parent) return;
  s.gridSeen = seen;
  clearGroup(group);
  group.add(...lines(s));
  group.matrixAutoUpdate = false;
  group.matrix.copy(planeMatrix(s.plane));
  s.root.add(group);
}

function lines(s: SeenSketch): LineSegments[] {
  const step = gridStep(s);
  const [lo, middle, hi] = covered(s, step).map(p => mul(p, 1 / step));
  const xs = indices(lo[0], middle[0], hi[0]);
  const ys = indices(lo[1], middle[1], hi[1]);
  const minor: number[] = [];
  const major: number[] = [];
  const put = (i: number, ...ends: number[]) => (i % 5 ? minor : major).push(...ends);
  const [x0, x1, y0, y1] = [xs[0], xs[1], ys[0], ys[1]].map(i => i * step);
  for (const i of every(xs)) put(i, i * step, y0, BELOW, i * step, y1, BELOW);
  for (const i of every(ys)) put(i, x0, i * step, BELOW, x1, i * step, BELOW);
  return [segments(minor, C.grid, -12), segments(major, C.grid2, -11)];
}

/** The part of the plane that the view shows, by its lower end, what is seen in the middle of the view, and
 *  its upper end; a wide field when the view reaches the horizon. */
function covered(s: SeenSketch, step: number): [Vec2, Vec2, Vec2] {
  const { left, right, top, bottom } = s.v.renderer.domElement.getBoundingClientRect();
  const corners = [left, right].flatMap(x => [top, bottom].map(y => localAt(s, x, y)));
  const middle = localAt(s, (left + right) / 2, (top + bottom) / 2);
  const points = [middle, ...corners].filter(p => p !== null);
  if (!middle || points.length < 5) return [-60, 0, 60].map(i => [i * step, i * step]) as [Vec2, Vec2, Vec2];
  const end = (pick: typeof Math.min): Vec2 => [
    pick(...points.map(p => p[0])),
    pick(...points.map(p => p[1])),
  ];
  return [end(Math.min), middle, end(Math.max)];
}

/** The first and the last line. Where the view goes far into the distance, lines near its middle count. */
function indices(from: number, middle: number, to: number): [number, number] {
  const lo = Math.floor(from) - 1;
  const hi = Math.ceil(to) + 1;
  if (hi - lo <= MOST) return [lo, hi];
  const first = Math.min(Math.max(lo, Math.round(middle) - MOST / 2), hi - MOST);
  return [first, first + MOST];
}

const every = ([first, last]: [number, number]): number[] =>
  Array.from({ length: last - first + 1 }, (_, n) => first + n);

function segments(points: number[], color: string, order: number): LineSegments {
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(points), 3));
  const made = new LineSegments(
    geometry,
    new LineBasicMaterial({ color, opacity: C.gridStrength, transparent: true, depthWrite: false }),
  );
  made.renderOrder = order;
  made.frustumCulled = false;
  return made;
}
