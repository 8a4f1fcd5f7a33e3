// Ruler numbers along the two edges of the grid nearest the camera, running outwards with the lines.
import { toDegrees, toRadians } from '../base/numbers';
import { projector } from './cameras';
import { segDist2 } from './picking';
import type { Viewer } from './viewer';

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

export function updateGridLabels(v: Viewer): void {
  const overlay = v.container.ownerDocument.querySelector<HTMLElement>('#gridlabels, .gridlabels');
  if (!overlay) return;
  if (!v.grid?.visible || !v.gridM) {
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

/** The numbers of the x coordinates (axis 0) or of the y coordinates (axis 1). */
function edgeLabels(v: Viewer, axis: 0 | 1): Label[] {
  const { gridC: centre, gridHalf: half, gridRatio: ratio } = v;
  const { clientWidth: w, clientHeight: h } = v.renderer.domElement;
  const project = projector(v);
  const z = v.grid!.position.z;
  const eye = v.cam.position.getComponent(1 - axis);
  const side = eye > centre[1 - axis] ? 1 : -1;
  const at = (t: number, beyond = 0): ScreenPoint => {
    const across = centre[1 - axis] + side * (half + beyond);
    return axis === 0 ? project(centre[0] + t, across, z) : project(across, centre[1] + t, z);
  };
  const outside = (t: number) => at(t, 0.05 * half);
  const usable = ([x, y, depth]: ScreenPoint) =>
    depth < 1 && x >= -NEAR && x <= w + NEAR && y >= -NEAR && y <= h + NEAR;

  // The part of the edge that can be seen.
  const sample = (i: number) => -half + (i * half) / 48;
  let first = -1;
  let last = -1;
  for (let i = 0; i <= 96; i++) {
    if (!usable(at(sample(i)))) continue;
    if (first < 0) first = i;
    last = i;
  }
  if (first < 0) return [];
  const from = Math.max(-half, sample(first - 1));
  const to = Math.min(half, sample(last + 1));
  const c = centre[axis];
  const widest = widthOf(textOf(Math.max(Math.abs(c + from), Math.abs(c + to))));

  const hasRoom = (t: number, step: number): boolean => {
    const a = at(t);
    const b = at(t + step);
    const o = outside(t);
    if (a[2] >= 1 || b[2] >= 1 || o[2] >= 1) return true;
    const [ux, uy] = unit(a, o);
    const dx = b[0] - a[0];
    const dy = b[1] - a[1];
    return Math.abs(dx * uy - dy * ux) >= 12.5 || Math.abs(dx * ux + dy * uy) >= widest + 7;
  };

  let step = v.gridM;
  for (let tries = 0; tries < 6; tries++) {
    const span = to - step - from;
    let room = 0;
    for (let i = 0; span >= 0 && i < 13; i++) if (hasRoom(from + (span * i) / 12, step)) room++;
    if (span < 0 || room >= 6.5 || step * ratio > 2 * half) break;
    step *= ratio;
  }

  const lo = Math.ceil((c + from) / step - 1e-9);
  const hi = Math.floor((c + to) / step + 1e-9);
  if (hi - lo + 1 > 401) return [];
  const labels: Label[] = [];
  for (let i = lo; i <= hi; i++) {
    const t = i * step - c;
    const q = at(t);
    if (!usable(q) || !hasRoom(Math.min(t, half - step), step)) continue;
    const text = textOf(i * step);
    const [ux, uy] = unit(q, outside(t));
    const out = 5 + widthOf(text) / 2;
    let turn = toDegrees(Math.atan2(uy, ux));
    if (turn > 90) turn -= 180;
    if (turn < -90) turn += 180;
    labels.push({ text, x: q[0] + ux * out, y: q[1] + uy * out, turn });
  }
  return labels;
}

function unit(a: ScreenPoint, b: ScreenPoint): [number, number] {
  const dx = b[0] - a[0];
  const dy = b[1] - a[1];
  const l = Math.hypot(dx, dy) || 1;
  return [dx / l, dy / l];
}
