// What the two canvases show: the drawing on its grid, and above it whatever follows the pointer.
import type { Vec2 } from '../../base/vec';
import { grips, moveGrip, type Snap, type SnapKind } from '../../engine/draft/grips';
import type { Matrix } from '../../engine/draft/matrix';
import type { Shape } from '../../engine/draft/types';
import type { SheetView } from '../../ui/sheet-view';
import type { DraftUI } from './command-line';
import { Painter } from './painter';
import { paper } from './paper';
import { MOST_GRIPPED, type Pointer } from './pointer';
import { gridStep, SNAP_NAMES } from './snaps';

type Canvas = CanvasRenderingContext2D;

const SELECTED = 'rgb(90,170,255)';
const PREVIEW = 'rgb(255,190,80)';
/** From so many entities on, they are painted by look instead of in order. */
export const MANY = 5000;

const crisp = (value: number) => Math.round(value) + 0.5;

function stroke(c: Canvas, ink: string, path: string, dash: number[] = [], width = 1): void {
  Object.assign(c, { strokeStyle: ink, lineWidth: width });
  c.setLineDash(dash);
  c.stroke(new Path2D(path));
}

const matrixOf = ({ x, y, k }: SheetView): Matrix => [k, 0, 0, -k, x, y];

function drawGrid(c: Canvas, view: SheetView): void {
  const [step, box] = [gridStep(view.k), view.area];
  const paths = ['', ''];
  for (const axis of [0, 1])
    for (let i = Math.floor(box[axis] / step), n = 0; i * step <= box[axis + 2] && n < 1000; i++, n++) {
      const at = crisp(view.toPixel([i * step, i * step])[axis]);
      paths[i % 5 ? 0 : 1] += axis ? `M0 ${at}h${view.width}` : `M${at} 0v${view.height}`;
    }
  stroke(c, paper().minor, paths[0]);
  stroke(c, paper().major, paths[1]);
}

/** Answers how many entities were in view. */
export function drawBase(c: Canvas, ui: DraftUI): number {
  const { view, D } = ui;
  c.fillStyle = paper().fill;
  c.fillRect(0, 0, view.width, view.height);
  if (ui.gridOn) drawGrid(c, view);
  const origin = view.toPixel([0, 0]).map(crisp).join(' ');
  stroke(c, '#c2504a', `M${origin}h40`);
  stroke(c, '#59a35b', `M${origin}v-40`);
  const shown = ui.index.meeting(view.area);
  new Painter(c, D, matrixOf(view), null, shown.length < MANY).paint(shown);
  // Here and not on the overlay, so that a large selection does not slow the pointer.
  if (ui.sel.size)
    new Painter(c, D, matrixOf(view), SELECTED).paint(shown.filter(({ id }) => ui.sel.has(id)));
  return shown.length;
}

const SQUARE = 'm-6 -6h12v12h-12z';
const MARKERS: Partial<Record<SnapKind, string>> = {
  end: SQUARE,
  node: SQUARE,
  mid: 'm0 -7l7 13h-14z',
  cen: 'm-7 0a7 7 0 1 0 14 0a7 7 0 1 0 -14 0',
  quad: 'm0 -8l8 8l-8 8l-8 -8z',
  int: 'm-7 -7l14 14m0 -14l-14 14',
  perp: 'm-7 -7v14h14m-14 -7h7v7',
};
const HOURGLASS = 'm-7 -7h14l-14 14h14z';

function drawSnap(c: Canvas, [x, y]: Vec2, { k }: Snap): void {
  stroke(c, '#43d17a', `M${x} ${y}${MARKERS[k] ?? HOURGLASS}`, [], 2);
  Object.assign(c, { fillStyle: '#43d17a', font: '11px "IBM Plex Sans", sans-serif' });
  c.fillText(SNAP_NAMES[k], x + 12, y - 10);
}

function drawGrips(c: Canvas, ui: DraftUI): void {
  const places = ui
    .selected()
    .slice(0, MOST_GRIPPED)
    .flatMap(grips)
    .map(({ p }) => ui.view.toPixel(p).map(Math.round));
  c.fillStyle = '#3d8bff';
  for (const [x, y] of places) c.fillRect(x - 4, y - 4, 8, 8);
  stroke(c, '#0b2a55', places.map(([x, y]) => `M${x - 4.5} ${y - 4.5}h9v9h-9z`).join(''));
}

function drawBox(c: Canvas, from: Vec2, to: Vec2): void {
  const crossing = to[0] < from[0];
  const [x0, y0, x1, y1] = [...from, ...to].map(crisp);
  c.fillStyle = crossing ? 'rgba(80,200,120,0.15)' : 'rgba(80,140,255,0.15)';
  c.fillRect(x0, y0, x1 - x0, y1 - y0);
  stroke(c, crossing ? '#50c878' : '#508cff', `M${x0} ${y0}H${x1}V${y1}H${x0}z`, crossing ? [5, 4] : []);
}

export function drawOver(
  c: Canvas,
  ui: DraftUI,
  { hover, grip, box, mouse }: Pointer,
  cursor: boolean,
): void {
  const { view, D, wait, cur } = ui;
  const asksPoint = wait?.kind === 'point';
  const paint = (shapes: Shape[], ink: string) => new Painter(c, D, matrixOf(view), ink).paint(shapes);
  c.clearRect(0, 0, view.width, view.height);
  if (hover && !asksPoint && !ui.sel.has(hover.id)) paint([hover], `rgb(${paper().pen})`);
  if (grip) paint([moveGrip(grip.e, grip.k, cur, grip.from)], PREVIEW);
  if (wait?.rubber)
    paint(
      wait.rubber(cur).filter(shape => !!shape),
      PREVIEW,
    );
  if (!ui.cmd) drawGrips(c, ui);
  if (box) drawBox(c, box.from, mouse);
  const at = asksPoint || grip ? view.toPixel(cur) : mouse;
  if (asksPoint && wait.base)
    stroke(c, `rgba(${paper().pen},0.35)`, `M${view.toPixel(wait.base)}L${at}`, [3, 3]);
  if (ui.snap) drawSnap(c, view.toPixel(ui.snap.p), ui.snap);
  if (!cursor) return;
  const [[x, y], arm] = [at.map(crisp), asksPoint ? 2000 : 26];
  const pickBox = asksPoint ? '' : `M${x - 4} ${y - 4}h8v8h-8z`;
  stroke(c, `rgba(${paper().pen},0.75)`, `M${x - arm} ${y}h${2 * arm}M${x} ${y - arm}v${2 * arm}${pickBox}`);
}
