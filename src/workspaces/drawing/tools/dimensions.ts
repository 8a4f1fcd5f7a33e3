// The tools that measure.
import { dist as dist3, type Vec2 } from '../../../base/vec';
import { dist, mid, sub } from '../../../base/vec2';
import { acrossRound, anchorsAt, anchorsOf } from '../../../engine/drawing/follow/anchors';
import { clearOfOthers, dimensionPrims, placeDimension } from '../../../engine/drawing/compose/dimensions';
import { COLORS } from '../../../engine/drawing/compose/pen';
import { angleAround, angleBetween, armsOf } from '../../../engine/drawing/constructions';
import { axisOf } from '../../../engine/drawing/measure';
import { dimAt, markAt } from '../../../engine/drawing/picking';
import { newId } from '../../../engine/drawing/record';
import type { Sheet, SnapPoint } from '../../../engine/drawing/sheet';
import type {
  DrawingDimension,
  DrawingView,
  LengthDimension,
  Measure,
  OrdinateDimension,
} from '../../../engine/drawing/types';
import { toast } from '../../../ui/messages';
import type { Click, Clicks, DrawingUI, Preview, Tool } from '../board';
import { hitAt, lineAt, marked, rubberBand, SAME_VIEW, sketched, snapped, until } from './steps';

const NO_POINT = 'Click on a point of the view (corners and centres snap)';
const NO_POINT_OF_RUN = 'Click a point of the view (corners and centres snap)';
const NO_LINE = 'Click on a straight line';
const NO_ANGLE =
  'An isometric view shows angles askew: click two corners for a length, or measure the angle in a view that looks straight at it';
const NO_CORNER = 'Two lines only seem to meet there: click two corners of the part';
const NO_RUN = 'Lengths run askew in an isometric view: measure them there with Dimension, one by one';

type Kind = 'dimension' | 'linear' | 'aligned' | 'angular' | 'radius' | 'diameter';
type Measured = { view: DrawingView; measure: Measure };

function placePending(sheet: Sheet, v: DrawingView, dim: DrawingDimension, q: Vec2): void {
  if (dim.kind === 'angular') Object.assign(dim, angleAround(dim, sheet.fromSheet(v, q)));
  if (dim.kind === 'linear' && !dim.dia) dim.axis = wayAt(dim, sheet.fromSheet(v, q));
  placeDimension(sheet, v, dim, q);
}

export function pendingPreview({ pendingDim: dim, sheet }: DrawingUI, { q }: Click): Preview | undefined {
  const v = sheet.view(dim?.view);
  if (!dim || !v) return undefined;
  placePending(sheet, v, dim, q);
  return sketched(COLORS.sel, pen => dimensionPrims(sheet, v, dim, pen));
}

function* dimension(ui: DrawingUI, kind: Kind): Clicks {
  while (!ui.pendingDim) {
    const found = yield* measuring(
      ui,
      kind,
      yield { snap: kind === 'radius' || kind === 'diameter' ? undefined : true },
    );
    if (typeof found === 'string') toast(found);
    else ui.pendingDim = { id: newId(), view: found.view.id, ...found.measure };
  }
  const { q } = yield { hint: 'Click to place the dimension' };
  const dim = ui.pendingDim;
  const v = ui.sheet.view(dim.view)!;
  ui.pendingDim = null;
  placePending(ui.sheet, v, dim, q);
  ui.addDimensions(v, dim);
}

/** What the first click and those after it measure, or why they do not. */
function* measuring(ui: DrawingUI, kind: Kind, { q, snap }: Click): Clicks<Measured | string> {
  if (!snap && !ui.sheet.viewAt(q)) return 'Click on a view';
  const smart = kind === 'dimension';
  const hit = hitAt(ui, q);
  const round = kind === 'radius' || kind === 'diameter';
  if (hit?.circle && (smart || round)) {
    const { c, r, closed } = hit.circle;
    return { view: hit.view, measure: { kind: round ? kind : closed ? 'diameter' : 'radius', c, r } };
  }
  const bolted =
    (round || (smart && !snap && !hit)) && boltCircleAt(ui, q, kind === 'radius' ? kind : 'diameter');
  if (bolted) return bolted;
  if (round) return 'Click on a circle or arc';
  if (kind !== 'angular' && snap) return yield* length(ui, kind, snap);
  const first = (smart || kind === 'angular') && lineAt(ui, q);
  if (!first) return kind === 'angular' ? NO_LINE : NO_POINT;
  if (ui.sheet.isPictorial(first.view)) return NO_ANGLE;
  const second = yield* until({ preview: marked(ui, first) }, click => {
    const line = lineAt(ui, click.q);
    return !line ? NO_LINE : line.view === first.view ? line : SAME_VIEW;
  });
  const arms = armsOf(first, second);
  return arms ? { view: first.view, measure: { ...angleBetween(arms)!, rad: 15 } } : 'The lines are parallel';
}

function boltCircleAt({ sheet }: DrawingUI, q: Vec2, kind: 'radius' | 'diameter'): Measured | undefined {
  const mark = markAt(sheet, q);
  if (mark?.kind !== 'pattern' || !mark.bolt) return undefined;
  return { view: sheet.view(mark.view)!, measure: { kind, c: mark.bolt.c, r: mark.bolt.R, holes: mark.cs } };
}

const longerWay = ([dx, dy]: Vec2) => (Math.abs(dx) >= Math.abs(dy) ? 'x' : 'y');

/** The longer way, unless the pointer stands where only the shorter one can be drawn. */
function wayAt({ p1, p2 }: LengthDimension, p: Vec2): string {
  const [inX, inY] = [0, 1].map(k => (p[k] - p1[k]) * (p[k] - p2[k]) < 0);
  return inX === inY ? longerWay(sub(p2, p1)) : inX ? 'x' : 'y';
}

/** On an isometric view. The outline of something round ends a little beside the points at which it is measured. */
function lengthInModel({ sheet }: DrawingUI, view: DrawingView, ends: [Vec2, Vec2]): Measured | string {
  const frame = sheet.frame(view);
  const anchors = anchorsOf(sheet.bodies(view), frame);
  const [x0, y0, x1, y1] = sheet.geom(view).bbox;
  const [a, b] = anchorsAt(anchors, ends, dist([x0, y0], [x1, y1]) / 100);
  const real = a && b ? dist3(a.ref.p, b.ref.p) : 0;
  if (!a || !b || real < 1e-6) return NO_CORNER;
  const [p1, p2] = [a.seen, b.seen];
  const axis = longerWay(sub(p2, p1));
  // From one end of a shaft to the other side of the other end, a length is seen shorter than it is.
  const isFull = dist(p1, p2) > real - 1e-3;
  const dia = isFull && acrossRound(anchors, frame, p1, p2, axisOf({ axis }));
  return { view, measure: { kind: 'aligned', p1, p2, axis, real, ...(dia && { dia }) } };
}

function* length(ui: DrawingUI, kind: Kind, { view, at: p1, p }: SnapPoint): Clicks<Measured | string> {
  const step = { preview: rubberBand(p, COLORS.dim, [2, 1]) };
  let p2 = p1;
  while (dist(p1, p2) < 1e-6) p2 = (yield* snapped(ui, NO_POINT, view, step)).at;
  if (ui.sheet.isPictorial(view)) return lengthInModel(ui, view, [p1, p2]);
  const [short, long] = sub(p2, p1)
    .map(Math.abs)
    .sort((a, b) => a - b);
  const slanted = kind === 'aligned' || (kind === 'dimension' && short > 0.01 && short / long > 0.15);
  const measure: LengthDimension = {
    kind: slanted ? 'aligned' : 'linear',
    p1,
    p2,
    axis: longerWay(sub(p2, p1)),
  };
  const frame = ui.sheet.frame(view);
  // In the whole bodies: a section leaves half of each circle.
  const whole = ui.engine.bodies({ flat: ui.sheet.sight(view).flat });
  if (!slanted && acrossRound(anchorsOf(whole, frame), frame, p1, p2, axisOf(measure))) measure.dia = true;
  return { view, measure };
}

/** The first point of several dimensions in a row. */
const firstOfRun = (ui: DrawingUI): Clicks<SnapPoint> =>
  until({ snap: true }, ({ snap }) =>
    snap && ui.sheet.isPictorial(snap.view) ? NO_RUN : (snap ?? NO_POINT_OF_RUN),
  );

/** Baseline dimensions stack outward from the view; those of a chain share one line. */
function* run(ui: DrawingUI, baseline: boolean): Clicks {
  const { sheet } = ui;
  const { view, at: first } = yield* firstOfRun(ui);
  const hint = baseline
    ? 'Click the next point (all dimensions measure from the first)'
    : 'Click the next point (each dimension continues from the last)';
  const next = () => snapped(ui, NO_POINT_OF_RUN, view, { hint });
  let [p1, p2] = [first, (yield* next()).at];
  const axis = longerWay(sub(p2, p1));
  const { x0, y0, x1, y1 } = sheet.viewBounds(view, true);
  const [low, high] = axis === 'x' ? [y0, y1] : [x0, x1];
  const side = sheet.upright(view, mid(p1, p2))[1 - axisOf({ axis })] < (low + high) / 2 ? -1 : 1;
  const group = newId();
  for (let n = 0; ; n++) {
    const line = (side < 0 ? low : high) + side * (10 + (baseline ? 8 * n : 0));
    ui.addDimensions(view, { kind: 'linear', p1, p2, axis, group, [axis === 'x' ? 'offY' : 'offX']: line });
    p1 = baseline ? first : p2;
    p2 = (yield* next()).at;
  }
}

function* ordinate(ui: DrawingUI): Clicks {
  const { view, at: o } = yield* firstOfRun(ui);
  const { x0, y0 } = ui.sheet.viewBounds(view, true);
  const both = (p: Vec2): OrdinateDimension[] => [
    { kind: 'ordinate', o, p, axis: 'x', offY: y0 - 12, origin: p === o || undefined },
    { kind: 'ordinate', o, p, axis: 'y', offX: x0 - 12 },
  ];
  ui.addDimensions(view, ...both(o));
  const hint = 'Click points to add X and Y ordinates (Esc to finish)';
  for (;;) {
    const { at } = yield* snapped(ui, NO_POINT_OF_RUN, view, { hint });
    const fresh = both(at).filter((_, k) => Math.abs(at[k] - o[k]) > 1e-6);
    ui.addDimensions(view, ...fresh.map(dim => ({ ...dim, jog: clearOfOthers(ui.sheet, view, dim) })));
  }
}

function* dimensionBreak(ui: DrawingUI): Clicks {
  const dim = yield* until({}, ({ q }) => dimAt(ui.sheet, q) ?? 'Click a dimension that crosses another one');
  ui.edit(() => (dim.brk = !dim.brk));
  toast(dim.brk ? 'Dimension break added' : 'Dimension break removed');
}

const placed = (kind: Kind, hint: string): Tool => ({ hint, run: ui => dimension(ui, kind) });

export const DIMENSION_TOOLS: Record<string, Tool> = {
  dimension: placed(
    'dimension',
    'Click two points, or a circle, or two lines — then click to place the dimension.',
  ),
  linear: placed('linear', 'Click two points, then place the dimension.'),
  aligned: placed('aligned', 'Click two points, then place the dimension.'),
  angular: placed('angular', 'Click two lines, then place the dimension.'),
  radius: placed('radius', 'Click an arc or circle, then place the dimension.'),
  diameter: placed('diameter', 'Click a circle, then place the dimension.'),
  baseline: { hint: '', run: ui => run(ui, true) },
  chain: { hint: '', run: ui => run(ui, false) },
  ordinate: { hint: '', run: ordinate },
  dimbreak: {
    hint: 'Click a dimension — it gets small gaps where other dimensions cross it. Click again to remove.',
    run: dimensionBreak,
  },
};
