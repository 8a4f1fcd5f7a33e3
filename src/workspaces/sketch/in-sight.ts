// The face that a sketch is begun on comes to lie between the panels, not under one.
import { displayedBody } from '../../app/display/displayed-body';
import { faceItemAtPoint } from '../../app/selection';
import { clamp } from '../../base/numbers';
import { add, dot, scale, sub, type Vec3 } from '../../base/vec';
import { bounds } from '../../engine/kernel/occt';
import { planeY } from '../../engine/kernel/planes';
import type { PlaneFrame } from '../../engine/kernel/types';
import type { SketchEditor } from './sketch-editor';

/** Pixels between the face and what lies around it. */
const MARGIN = 40;

type Span = [from: number, to: number];

/** The view without its panels, in pixels from its middle: to the right, and upwards. */
function freeRoom(): Span[] {
  const box = (id: string) => document.getElementById(id)!.getBoundingClientRect();
  const [view, ...panels] = ['view', 'browser', 'palette'].map(box);
  const middle = view.left + view.width / 2;
  let [left, right] = [view.left, view.right];
  for (const panel of panels.filter(({ width }) => width))
    if (panel.right < middle) left = Math.max(left, panel.right);
    else if (panel.left > middle) right = Math.min(right, panel.left);
  const half = view.height / 2 - MARGIN;
  return [
    [left + MARGIN - middle, right - MARGIN - middle],
    [-half, half],
  ];
}

/** Moves and widens a view onto the plane's origin from `distance`, no more than the face needs. */
export function faceInSight(
  { v }: Pick<SketchEditor, 'v'>,
  plane: PlaneFrame,
  distance: number,
): { target: Vec3; distance: number } {
  const item = plane.face && faceItemAtPoint(plane.face.p);
  const face = item && displayedBody(item.body)?.faces.get(item.faceId!);
  const room = face ? freeRoom() : [];
  if (!face || room.some(([from, to]) => to <= from)) return { target: plane.o, distance };

  const box = bounds(face);
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].map(
    (i): Vec3 => [box[i & 1][0], box[(i >> 1) & 1][1], box[i >> 2][2]],
  );
  const axes = [plane.x, planeY(plane)];
  const spans = axes.map((axis): Span => {
    const along = corners.map(corner => dot(sub(corner, plane.o), axis));
    return [Math.min(...along), Math.max(...along)];
  });
  const now = (v.pixelSize() * distance) / v.camera.position.distanceTo(v.target);
  const pixel = Math.max(now, ...spans.map(([from, to], i) => (to - from) / (room[i][1] - room[i][0])));
  const shifts = spans.map(([from, to], i) => clamp(0, to - room[i][1] * pixel, from - room[i][0] * pixel));
  return {
    target: axes.reduce((at, axis, i) => add(at, scale(axis, shifts[i])), plane.o),
    distance: (distance * pixel) / now,
  };
}
