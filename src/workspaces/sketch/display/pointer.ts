// What follows the pointer while drawing: the shape to come, the snapping mark with its lines of
// sight, picked curves, and the handle that turns a chain of lines into arcs.
import { CircleGeometry, Mesh, MeshBasicMaterial, type Object3D, PlaneGeometry } from 'three';
import { clearGroup } from '../../../app/display/groups';
import type { Vec2 } from '../../../base/vec';
import { add, mul, polar } from '../../../base/vec2';
import type { SketchConstraint } from '../../../engine/sketchcore';
import { distMode } from '../dimensions';
import { drawLiveDims, liveLineRef } from '../live';
import type { SketchEditor } from '../sketch-editor';
import { isKind } from '../tools/catalogue';
import { TOOLS } from '../tools/table';
import { C } from '../colours';
import { dimGeom } from './dim-geometry';
import { dots } from '../../../app/display/dots';
import { fat, fatLines } from './lines';
import { curveLines } from './curves';

/**
 * Everything in the pointer layer is thrown away and made anew on each call. The version grows at
 * the end, after the handle has been placed, so that page labels follow.
 */
export function drawPointer(s: SketchEditor): void {
  const group = s.drawing.pointer;
  clearGroup(group);
  for (const part of [...preview(s), ...picks(s)]) group.add(part);
  const pending = pendingDimension(s);
  if (pending) group.add(pending);
  if (isKind(s.tool, 'create') && s.cur) {
    group.add(...snapMark(s));
    drawLiveDims(s, group);
  }
  drawHandle(s, group);
  s.drawing.version++;
}

/**
 * An error in a tool's preview is caught here, so the picked curves, the snapping mark and the
 * handle are still drawn. A tool without a preview gives an empty list.
 */
function preview(s: SketchEditor): Object3D[] {
  try {
    const made = TOOLS.get(s.tool)?.preview?.(s) ?? [];
    // A tool may return bare entities or an object that also sets width and dashes. The rim is 3
    // pixels wider than the line, so a line of 1.5 lies on one of 4.5.
    const { ents, width = 1.5, dashed = false } = Array.isArray(made) ? { ents: made } : made;
    return ents.flatMap(e =>
      curveLines(e).flatMap(pts => [
        behind(fat(s, pts, C.casing, width + 3)),
        fat(s, pts, e.cons ? C.cons : C.pre, width, dashed || !!e.cons),
      ]),
    );
  } catch (error) {
    console.warn('No preview:', error);
    return [];
  }
}

const behind = (line: Object3D): Object3D => {
  line.renderOrder -= 1;
  return line;
};

/**
 * An item without a curve, or whose curve is no longer found, draws nothing.
 */
function picks(s: SketchEditor): Object3D[] {
  return s.pick.flatMap(item => {
    const e = item.e && s.E(item.e);
    return e ? curveLines(e).map(pts => fat(s, pts, C.sel, 3)) : [];
  });
}

function pendingDimension(s: SketchEditor): Object3D | null {
  const { dimension } = s.making;
  if (!dimension || !s.cursor) return null;
  const { kind: t, refs } = dimension;
  // This constraint exists only for the drawing and is not put into the sketch, so its id may be
  // empty. Its label stands at the cursor.
  const dim: SketchConstraint = { id: '', t, refs, lp: s.cursor };
  if (t === 'dist') dim.mode = distMode(s, refs, s.cursor);
  const shape = dimGeom(dim, s.ents, s.v.pixelSize());
  return shape && fatLines(s, shape.lines, C.pre, 1);
}

function snapMark(s: SketchEditor): Object3D[] {
  const { p, kind, infer = [] } = s.cur!;
  const px = s.v.pixelSize();
  // Offsets are in pixels and become sketch units here: with 0.1 units to a pixel, the square
  // reaches 0.5 to each side of the point.
  const at = (x: number, y: number): Vec2 => [p[0] + x * px, p[1] + y * px];
  const square = [at(-5, -5), at(5, -5), at(5, 5), at(-5, 5), at(-5, -5)];
  // Each tick starts on the middle of a side of the square, 5 pixels out, and ends at 9.
  const ticks = [
    [1, 0],
    [0, 1],
    [-1, 0],
    [0, -1],
  ].map(([x, y]) => [at(5 * x, 5 * y), at(9 * x, 9 * y)]);
  const marks: Object3D[] = [
    ...infer.map(({ from }) => fat(s, [from, p], C.sight, 1.8, true)),
    fat(s, square, C.snap, 1.2),
    fatLines(s, ticks, C.snap, 1),
  ];
  if (kind === 'point' || kind === 'mid' || kind === 'on') marks.push(dots([{ p }], C.snap, 5, 20));
  return marks;
}

const REACH = 105; // pixels from the end of the chain to the arc of the handle
const SIDE = 40;

function drawHandle(s: SketchEditor, group: Object3D): void {
  const first = s.clicks[0];
  // Cleared before the early return, so that no place of an earlier handle is left when none is
  // drawn.
  s.handlePos = null;
  if (s.tool !== 'line' || !first?.chainRef) return;
  const px = s.v.pixelSize();
  const { p } = first;
  // The handle lines up with the reference direction found for the line being drawn. Without one
  // it takes the axes of the sketch.
  const found = s.cur && liveLineRef(p, s.cur.p);
  const along: Vec2 = found ? found.ref : [1, 0];
  const aside: Vec2 = found ? found.side : [0, 1];
  // Takes pixels along and aside of the direction and gives a place in the sketch.
  const from = (u: number, v: number) => add(p, add(mul(along, u * px), mul(aside, v * px)));
  const start = Math.atan2(along[1], along[0]);
  // One step is 3.75 degrees, so steps 0 to 24 make a quarter turn and step 12, where the dot
  // sits, is at 45 degrees.
  const turn = (i: number) => polar(p, REACH * px, start + (i * Math.PI) / 48);
  s.handlePos = from(SIDE, SIDE);
  const disc = (r: number) => new CircleGeometry(r * px, 32);
  group.add(
    fat(s, [p, from(0, REACH)], '#3FAE55', 1.4, true),
    fat(s, [p, from(REACH, 0)], '#C0443F', 1.4, true),
    fat(
      s,
      Array.from({ length: 25 }, (_, i) => turn(i)),
      '#8A9099',
      1,
    ),
    plate(disc(8), '#FFFFFF', turn(12), 21),
    plate(disc(0.35 * 8), '#1D2229', turn(12), 22),
    plate(new PlaneGeometry(SIDE * px, SIDE * px), s.arcMode ? '#F3A660' : '#208F9C', s.handlePos, 21),
    handleSign(s, s.handlePos),
  );
}

/** What a click on the handle switches to: a line that runs into an arc, or a line. */
function handleSign(s: SketchEditor, middle: Vec2): Object3D {
  // A half circle of radius 10 about [1, 0], in 13 points from -90 to 90 degrees: from [1, -10]
  // through [11, 0] to [1, 10]. The points put before and after it make the straight ends.
  const bend = Array.from({ length: 13 }, (_, i) => polar([1, 0], 10, ((i - 6) * Math.PI) / 12));
  const pixels: Vec2[] = s.arcMode ? [[-11, -11], [11, 11]] : [[-12, -10], ...bend, [-3, 10]]; // biome-ignore format: points
  const px = s.v.pixelSize();
  const sign = fat(
    s,
    pixels.map(p => add(middle, mul(p, px))),
    s.arcMode ? '#1D2229' : '#FFFFFF',
    2.2,
  );
  // One above the plate's 21. Both are at the same depth, and the later one drawn is on top.
  sign.renderOrder = 22;
  return sign;
}

/**
 * With the depth test off, the render order alone decides what covers what: the dark dot at 22
 * lies on the white disc at 21. Side 2 is DoubleSide, so the plate also shows from behind.
 */
function plate(geometry: CircleGeometry | PlaneGeometry, color: string, [x, y]: Vec2, order: number): Mesh {
  const made = new Mesh(
    geometry,
    new MeshBasicMaterial({ color, depthTest: false, side: 2, transparent: true }),
  );
  made.position.set(x, y, 0);
  made.renderOrder = order;
  return made;
}
