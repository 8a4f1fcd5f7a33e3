// Laying and ripping up copper, and the shape of the board.
import { boxOf } from '../../../base/box2';
import type { Vec2 } from '../../../base/vec';
import { someInWords } from '../../../base/words';
import { discShape, padShape, pointGap } from '../copper';
import { newId } from '../document';
import { near, round3, roundPoint } from '../geometry';
import { allPads, roundedRect } from '../placement';
import type { Board, Side, Trace } from '../types';

/** The points after `a` of a route to `b`: bend 0 runs straight first, bend 1 at 45° first. */
export function path45(a: Vec2, b: Vec2, bend = 0): Vec2[] {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]];
  const d = Math.min(Math.abs(dx), Math.abs(dy));
  if (d < 1e-9 || Math.abs(Math.abs(dx) - Math.abs(dy)) < 1e-9) return [b];
  const [sx, sy] = [Math.sign(dx) * d, Math.sign(dy) * d];
  if (bend) return [[a[0] + sx, a[1] + sy], b];
  return [Math.abs(dx) > Math.abs(dy) ? [b[0] - sx, a[1]] : [a[0], b[1] - sy], b];
}

export const tracesAlong = (points: Vec2[], net: string | null, layer: Side, w: number): Trace[] =>
  points.slice(1).map((b, i) => ({ id: newId('t'), net, layer, a: [...points[i]], b: [...b], w }));

export function addVia(
  brd: Board,
  [x, y]: Vec2,
  net: string | null,
  d = brd.rules.viaD,
  drill = brd.rules.viaDrill,
): void {
  brd.vias.push({ id: newId('v'), net, x, y, d, drill });
}

/** The remark on copper for a net that is still to be drawn. */
export function awaitedNet({ nets = [] }: Board, net: string): string | undefined {
  const names = nets.map(({ name }) => name);
  if (names.includes(net)) return undefined;
  return `The schematic has no net ${net} yet${names.length ? `, only ${someInWords(names, 6)}` : ''}`;
}

/** A drilled pad or a via already leads to the other side here. */
export const changesLayer = (brd: Board, p: Vec2): boolean =>
  allPads(brd).some(pad => pad.drill && pointGap(p, padShape(pad)) <= 0) ||
  brd.vias.some(({ x, y }) => near(p, [x, y]));

/** Removes the trace and those joined to it end to end on its layer, up to pads and vias. */
export function ripConnected(brd: Board, first: Trace): void {
  const stops = [...allPads(brd).map(padShape), ...brd.vias.map(discShape)];
  const reached = new Set([first]);
  for (const { a, b } of reached)
    for (const end of [a, b]) {
      if (stops.some(stop => pointGap(end, stop) <= 0)) continue;
      for (const trace of brd.traces)
        if (trace.layer === first.layer && (near(trace.a, end) || near(trace.b, end))) reached.add(trace);
    }
  brd.traces = brd.traces.filter(trace => !reached.has(trace));
}

/** The traces and vias of one net, null being those without one; all of them when no net is given. */
export function ripup(brd: Board, net?: string | null): void {
  const stays = (copper: { net: string | null }) => net !== undefined && copper.net !== net;
  brd.traces = brd.traces.filter(stays);
  brd.vias = brd.vias.filter(stays);
}

/** Without the repeats that a double click leaves. */
export const cleanCorners = (points: Vec2[]): Vec2[] =>
  points.map(roundPoint).filter((p, i, all) => !i || !near(p, all[i - 1]));

export function setOutline(brd: Board, outline: Vec2[]): void {
  const [x0, y0, x1, y1] = boxOf(outline);
  Object.assign(brd, { outline, w: round3(x1 - x0), h: round3(y1 - y0) });
}

/** A rectangle from (0, 0) in place of any outline. */
export function setRectangle(brd: Board, w: number, h: number, corner: number): void {
  const outline = corner > 0 ? roundedRect(w, h, Math.min(corner, w / 2, h / 2)) : null;
  Object.assign(brd, { w, h, corner, outline });
}

/** As `setRectangle`, for sizes that are shown and may come back as they were: a drawn outline then stays. */
export function resizeBoard(brd: Board, w: number, h: number, corner: number): void {
  if (Math.hypot(w - brd.w, h - brd.h, corner - (brd.corner ?? 0)) > 1e-3) setRectangle(brd, w, h, corner);
}
