// Lines that lie on each other are drawn once. Two dashed ones would fill each other's gaps, and a cutter
// or plotter would go over them twice.
import { addTo } from '../../base/maps';
import type { Vec2 } from '../../base/vec';
import { crs, dist, dot, mid, sub, unit } from '../../base/vec2';

type Segment = [Vec2, Vec2];
interface Piece {
  ends: Segment;
  visible: boolean;
  angle: number;
}

/** Radians. */
const PARALLEL = 2e-4;
/** The cosine of the sharpest turn at which two pieces still make one line. */
const SMOOTH = 0.9;

/** Without the points that lie within `tol` of the line through their neighbours. */
export function simplify(pts: Vec2[], tol = 0.001): Vec2[] {
  if (pts.length < 3) return pts;
  const kept = [pts[0]];
  for (let i = 1; i + 1 < pts.length; i++) {
    const [a, b, c] = [kept.at(-1)!, pts[i], pts[i + 1]];
    const off = Math.abs(crs(sub(b, a), sub(c, a))) / (dist(a, c) || 1);
    if (off > tol || dot(sub(b, a), sub(c, b)) < 0) kept.push(b);
  }
  return [...kept, pts.at(-1)!];
}

/** Neighbours in the order of `value`, in groups no wider than `width`. */
function clusters<T>(items: T[], value: (item: T) => number, width: number): T[][] {
  const groups: T[][] = [];
  let start = -Infinity;
  for (const [at, item] of items.map(item => [value(item), item] as const).sort((a, b) => a[0] - b[0])) {
    if (at - start > width) {
      groups.push([]);
      start = at;
    }
    groups.at(-1)!.push(item);
  }
  return groups;
}

/** `gap` is the distance below which two lines are one. */
export function withoutOverlaps(lines: readonly { pts: Vec2[]; visible: boolean }[], gap: number) {
  const pieces = lines.flatMap(({ pts, visible }) =>
    pts.slice(1).map((b, i): Piece => {
      const [dx, dy] = sub(b, pts[i]);
      // The half turn begins at an angle that no drawing favours.
      return { ends: [pts[i], b], visible, angle: (Math.atan2(dy, dx) + 2 * Math.PI + 0.0123) % Math.PI };
    }),
  );
  const [visible, hidden]: Segment[][] = [[], []];
  for (const parallel of clusters(pieces, piece => piece.angle, PARALLEL)) {
    const { ends } = parallel.reduce((a, b) => (dist(...a.ends) > dist(...b.ends) ? a : b));
    const along = unit(sub(ends[1], ends[0]));
    for (const inLine of clusters(parallel, piece => crs(along, mid(...piece.ends)), gap))
      sweep(inLine, along, gap, (shows, segment) => (shows ? visible : hidden).push(segment));
  }
  return { visible: chained(visible, gap), hidden: chained(hidden, gap) };
}

/** Goes along one line and counts the pieces that cover each stretch of it. */
function sweep(
  pieces: Piece[],
  along: Vec2,
  gap: number,
  take: (visible: boolean, ends: Segment) => void,
): void {
  const stops = pieces.flatMap(({ ends, visible }) =>
    ends
      .toSorted((a, b) => dot(a, along) - dot(b, along))
      .map((p, i) => ({ p, at: dot(p, along), kind: Number(visible), step: i ? -1 : 1 })),
  );
  const covering = [0, 0];
  let open = null as { p: Vec2; visible: boolean } | null;
  for (const together of clusters(stops, stop => stop.at, gap)) {
    for (const { kind, step } of together) covering[kind] += step;
    const now: boolean | undefined = covering[1] ? true : covering[0] ? false : undefined;
    if (now === open?.visible) continue;
    const { p } = together[0];
    if (open) take(open.visible, [open.p, p]);
    open = now === undefined ? null : { p, visible: now };
  }
}

/** Joins the pieces of a curve again, so that its dashes run on. */
function chained(segments: Segment[], gap: number): Vec2[][] {
  const keyOf = ([x, y]: Vec2) => Math.round(x / gap) * 2 ** 24 + Math.round(y / gap);
  const meeting = new Map<number, Segment[]>();
  for (const segment of segments) for (const end of segment) addTo(meeting, keyOf(end), segment);
  const left = new Set(segments);
  const extend = (line: Vec2[]): Vec2[] => {
    for (;;) {
      const [before, end] = line.slice(-2);
      const far = ([a, b]: Segment) => (keyOf(a) === keyOf(end) ? b : a);
      const next = meeting
        .get(keyOf(end))!
        .find(other => left.has(other) && dot(unit(sub(end, before)), unit(sub(far(other), end))) > SMOOTH);
      if (!next) return line;
      left.delete(next);
      line.push(far(next));
    }
  };
  return segments.flatMap(segment => (left.delete(segment) ? [extend(extend([...segment]).reverse())] : []));
}
