// Ruler numbers along the two edges of the grid nearest the camera, running outwards with the lines.
import { toDegrees, toRadians } from '../../base/numbers';
import { projector } from '../cameras';
import { segDist2 } from '../picking';
import type { GridView } from './index';

const NEAR = 20; // px around the canvas in which a number is still placed
const HEIGHT = 11; // px of a number
const widthOf = (text: string) => 5.9 * text.length + 1;
const textOf = (value: number) => String(+Math.abs(value).toFixed(4));

interface Label {
  text: string;
  x: number;
  y: number;
  turn: number;
}
type ScreenPoint = [number, number, number];

interface LabelledView extends GridView {
  readonly container: HTMLElement;
  /** With them, the main view has a part of the canvas only. */
  panes: object | null;
}

export function updateGridLabels(v: LabelledView): void {
  const overlay = v.container.ownerDocument.querySelector<HTMLElement>('#gridlabels, .gridlabels');
  if (!overlay) return;
  const { group, step } = v.groundGrid;
  if (!group?.visible || !step) {
    overlay.textContent = '';
    return;
  }
  const { clientWidth: w, clientHeight: h } = v.renderer.domElement;
  overlay.style.clipPath = v.panes ? `polygon(0 0, ${w}px 0, ${w}px ${h}px, 0 ${h}px)` : '';
  const xs = edgeLabels(v, 0);
  // Where the two edges meet, one number would lie on the other.
  const labels = [...xs, ...edgeLabels(v, 1).filter(y => !xs.some(x => collide(x, y)))];
  while (overlay.children.length < labels.length) {
    const span = document.createElement('span');
    span.className = 'glabel2';
    overlay.append(span);
  }
  Array.from(overlay.children as HTMLCollectionOf<HTMLElement>).forEach((span, i) => {
    const label = labels[i];
    span.hidden = !label;
    if (!label) return;
    if (span.textContent !== label.text) span.textContent = label.text;
    const place = `translate(${label.x.toFixed(1)}px,${label.y.toFixed(1)}px)`;
    span.style.transform = `${place} translate(-50%,-50%) rotate(${label.turn.toFixed(2)}deg)`;
  });
}

/** Two texts, each taken as a thick line along its middle. */
function collide(a: Label, b: Label): boolean {
  if (Math.hypot(a.x - b.x, a.y - b.y) > (widthOf(a.text) + widthOf(b.text)) / 2 + HEIGHT) return false;
  const ends = ({ text, x, y, turn }: Label) => {
    const half = Math.max(0, widthOf(text) - HEIGHT) / 2;
    const dx = half * Math.cos(toRadians(turn));
    const dy = half * Math.sin(toRadians(turn));
    return [
      [x - dx, y - dy],
      [x + dx, y + dy],
    ];
  };
  const [a0, a1] = ends(a);
  const [b0, b1] = ends(b);
  const near = (p: number[], q0: number[], q1: number[]) => segDist2(p[0], p[1], q0, q1).d < HEIGHT;
  return near(a0, b0, b1) || near(a1, b0, b1) || near(b0, a0, a1) || near(b1, a0, a1);
}

/** The edge along one axis on the camera's side. `t` runs along it, from `-half` to `half`. */
interface GridEdge {
  centre: number;
  half: number;
  at(t: number): ScreenPoint;
  /** A little further out, where the lines of the grid would go on. */
  outside(t: number): ScreenPoint;
  isInView(point: ScreenPoint): boolean;
}

function gridEdge(v: GridView, axis: 0 | 1): GridEdge {
  const { centre, half, group } = v.groundGrid;
  const { clientWidth: w, clientHeight: h } = v.renderer.domElement;
  const project = projector(v);
  const z = group!.position.z;
  const eye = v.cam.position.getComponent(1 - axis);
  const side = eye > centre[1 - axis] ? 1 : -1;
  const point = (t: number, beyond: number): ScreenPoint => {
    const across = centre[1 - axis] + side * (half + beyond);
    return axis === 0 ? project(centre[0] + t, across, z) : project(across, centre[1] + t, z);
  };
  return {
    centre: centre[axis],
    half,
    at: t => point(t, 0),
    outside: t => point(t, 0.05 * half),
    isInView: ([x, y, depth]) => depth < 1 && x >= -NEAR && x <= w + NEAR && y >= -NEAR && y <= h + NEAR,
  };
}

/** The numbers of the x coordinates (axis 0) or of the y coordinates (axis 1). */
function edgeLabels(v: GridView, axis: 0 | 1): Label[] {
  const edge = gridEdge(v, axis);
  const { centre, half } = edge;
  const seen = seenPart(edge);
  if (!seen) return [];
  const [from, to] = seen;
  const widest = widthOf(textOf(Math.max(Math.abs(centre + from), Math.abs(centre + to))));
  const step = stepWithRoom(edge, seen, widest, v.groundGrid.step, v.groundGrid.ratio);

  const lo = Math.ceil((centre + from) / step - 1e-9);
  const hi = Math.floor((centre + to) / step + 1e-9);
  if (hi - lo + 1 > 401) return [];
  const labels: Label[] = [];
  for (let i = lo; i <= hi; i++) {
    const t = i * step - centre;
    if (!edge.isInView(edge.at(t)) || !hasRoom(edge, widest, Math.min(t, half - step), step)) continue;
    labels.push(labelAt(edge, t, textOf(i * step)));
  }
  return labels;
}

function labelAt(edge: GridEdge, t: number, text: string): Label {
  const [x, y] = edge.at(t);
  const [ux, uy] = unit(edge.at(t), edge.outside(t));
  const out = 5 + widthOf(text) / 2;
  let turn = toDegrees(Math.atan2(uy, ux));
  if (turn > 90) turn -= 180;
  if (turn < -90) turn += 180;
  return { text, x: x + ux * out, y: y + uy * out, turn };
}

/** The part of the edge that can be seen. */
function seenPart({ half, at, isInView }: GridEdge): [from: number, to: number] | null {
  const sample = (i: number) => -half + (i * half) / 48;
  const seen = Array.from({ length: 97 }, (_, i) => i).filter(i => isInView(at(sample(i))));
  if (!seen.length) return null;
  return [Math.max(-half, sample(seen[0] - 1)), Math.min(half, sample(seen.at(-1)! + 1))];
}

/** The finest step of the grid at which the numbers stand clear of each other along half of the edge. */
function stepWithRoom(
  edge: GridEdge,
  [from, to]: [number, number],
  widest: number,
  finest: number,
  ratio: number,
): number {
  let step = finest;
  for (let tries = 0; tries < 6; tries++) {
    const span = to - step - from;
    let room = 0;
    for (let i = 0; span >= 0 && i < 13; i++) if (hasRoom(edge, widest, from + (span * i) / 12, step)) room++;
    if (span < 0 || room >= 6.5 || step * ratio > 2 * edge.half) break;
    step *= ratio;
  }
  return step;
}

/** Whether the numbers at `t` and one step on stand clear of each other, side by side or one behind the other. */
function hasRoom({ at, outside }: GridEdge, widest: number, t: number, step: number): boolean {
  const a = at(t);
  const b = at(t + step);
  const o = outside(t);
  if (a[2] >= 1 || b[2] >= 1 || o[2] >= 1) return true;
  const [ux, uy] = unit(a, o);
  const dx = b[0] - a[0];
  const dy = b[1] - a[1];
  return Math.abs(dx * uy - dy * ux) >= 12.5 || Math.abs(dx * ux + dy * uy) >= widest + 7;
}

function unit(a: ScreenPoint, b: ScreenPoint): [number, number] {
  const dx = b[0] - a[0];
  const dy = b[1] - a[1];
  const l = Math.hypot(dx, dy) || 1;
  return [dx / l, dy / l];
}
