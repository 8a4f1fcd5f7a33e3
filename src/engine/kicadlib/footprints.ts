// Reads a footprint (.kicad_mod). Its Y axis points down, ours up.
import { boxOf } from '../../base/box2';
import { fileName } from '../../base/file-names';
import { clamp, toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { add, dist } from '../../base/vec2';
import { rotPt, round3, roundPoint } from '../elec/geometry';
import { ROUND_SLOTS } from '../elec/library/registry';
import type { Body3d, Circle, Footprint, Line, Pad } from '../elec/types';
import {
  bareName,
  child,
  childPoint,
  children,
  childText,
  isList,
  type List,
  numberOf,
  parseSexpr,
  pointsOf,
  textOf,
} from './sexpr';
import { arcPts, linesThrough, swept } from './strokes';

/**
 * Subtracting from 0, not negating, keeps a y of 0 from turning into -0, which strict comparisons
 * such as Vitest's toEqual tell apart from 0. Sizes must not come through here, as they have no
 * direction.
 */
const flipped = ([x, y]: Vec2): Vec2 => [x, 0 - y];

function pointIn(item: List, name: string): Vec2 | undefined {
  const p = childPoint(item, name);
  return p && flipped(p);
}

/** A drawing item as a polyline; empty for anything else. */
function polylineOf(item: List): Vec2[] {
  // The first corner is repeated at the end to close the outline. With fewer than two corners
  // there is nothing to draw.
  if (item[0] === 'fp_poly') {
    const corners = pointsOf(item).map(flipped);
    return corners.length > 1 ? [...corners, corners[0]] : [];
  }
  // Only "mid" may be missing, and that matters for arcs alone. A circle has no "start", so it
  // leaves at the next line as an empty polyline.
  const [start, mid, end] = ['start', 'mid', 'end'].map(name => pointIn(item, name));
  if (!start || !end) return [];
  if (item[0] === 'fp_rect') return [start, [end[0], start[1]], end, [start[0], end[1]], start];
  if (item[0] === 'fp_line') return [start, end];
  if (item[0] !== 'fp_arc') return [];
  if (mid) return arcPts(start, mid, end);
  // Older files give the centre as "start", the first point as "end", and a clockwise angle.
  const angle = numberOf(child(item, 'angle')?.[1]);
  // The angle is negated because clockwise is negative once Y points up. A centre of (0, 0), a
  // first point of (2, 0) and an angle of 90 give a start at 0°, a radius of 2 and a sweep of
  // -90°, which ends at (0, -2). Without an angle, the two points are joined by a straight line.
  const from = Math.atan2(end[1] - start[1], end[0] - start[0]);
  return angle ? swept(start, dist(start, end), from, -toRadians(angle)) : [start, end];
}

/**
 * "end" is a point on the rim, so the radius is its distance from the centre. Null for other
 * items, so it can be tried on a whole layer.
 */
function circleOf(item: List): Circle | null {
  const [centre, end] = [pointIn(item, 'center'), pointIn(item, 'end')];
  return item[0] === 'fp_circle' && centre && end ? [...roundPoint(centre), round3(dist(centre, end))] : null;
}

const cornersOf = (x: number, y: number, w: number, h: number): Vec2[] => [
  [x - w / 2, y - h / 2],
  [x + w / 2, y + h / 2],
];

/**
 * Gives just enough points for a bounding box: two opposite corners of the square around a circle,
 * or the points of the polyline.
 */
function extremesOf(item: List): Vec2[] {
  const circle = circleOf(item);
  return circle ? cornersOf(circle[0], circle[1], 2 * circle[2], 2 * circle[2]) : polylineOf(item);
}

/** 0 when none is given. */
function drillOf(pad: List, notes: Set<string>): number {
  // Lists such as (offset 1 0) are taken out first, so that the sizes keep fixed places: 1 for a
  // round hole, 2 and 3 after "oval". For (drill (offset 0 2)) nothing is left at place 1, and the
  // result is 0.
  const atoms = child(pad, 'drill')?.filter(item => !isList(item)) ?? [];
  if (textOf(atoms[1]) !== 'oval') return numberOf(atoms[1]);
  const [w, h] = [numberOf(atoms[2]), numberOf(atoms[3] ?? atoms[2])];
  if (w !== h) notes.add(ROUND_SLOTS);
  return Math.min(w, h);
}

function readPad(item: List, notes: Set<string>): Pad[] {
  const [number, kind, form] = item.slice(1, 4).map(textOf);
  const [at, size] = [pointIn(item, 'at'), childPoint(item, 'size')];
  const layers = child(item, 'layers')?.map(textOf) ?? [];
  const isBare = kind === 'np_thru_hole';
  // Pads without copper, such as openings for paste only, are dropped without a note. A hole
  // without plating is kept even if it names no copper layer.
  if (!at || !size || !(isBare || layers.some(layer => layer.endsWith('.Cu')))) return [];
  const isSurface = kind === 'smd' || kind === 'connect';
  if (isSurface && !layers.some(layer => /^(F|\*|F&B)\.Cu$/.test(layer))) {
    notes.add('Pads on the back of the board were left out.');
    return [];
  }
  if (form === 'custom')
    notes.add('Pads of a custom shape were turned into rectangles, which may be much smaller.');
  const rot = numberOf(child(item, 'at')![3]);
  // The hole is at the pad's place, and the copper may lie beside it.
  const offset = pointIn(child(item, 'drill') ?? [], 'offset');
  // The offset is given in the pad's own directions, so it is turned with the pad before it is
  // added. A pad at (5, -5) turned by 90 with an offset of (1, 0) has its copper at (5, -4), while
  // the hole stays at (5, -5).
  const centre = offset ? add(at, rotPt(offset, rot)) : at;
  const [[x, y], [w, h]] = [roundPoint(centre), roundPoint(size)];
  const shape = form === 'circle' ? 'round' : form === 'oval' ? 'oval' : 'rect';
  // Without a drill size, the hole becomes 0.6 of the narrower side: 1.02 for a pad of 1.7 by 1.7.
  // A separate hole position is stored only if there is an offset.
  const mounting = isSurface
    ? { smd: true }
    : {
        drill: round3(drillOf(item, notes) || 0.6 * Math.min(w, h)),
        ...(offset && { hole: roundPoint(at) }),
      };
  return [{ n: isBare ? '' : number, x, y, w, h, shape, ...(rot ? { rot } : {}), ...mounting }];
}

/** A block over the part's outline, with a height guessed from its size. */
function bodyOver(outline: Vec2[], pads: Pad[]): Body3d {
  const [x0, y0, x1, y1] = boxOf(outline);
  const narrow = Math.min(x1 - x0, y1 - y0);
  // Unplated holes have an empty number and do not count as leads, so a surface part with locating
  // holes keeps its low body.
  const hasLeads = pads.some(pad => pad.drill && pad.n);
  const [ox, oy] = roundPoint([(x0 + x1) / 2, (y0 + y1) / 2]);
  return {
    kind: 'box',
    w: round3(Math.max(0.4, x1 - x0)),
    h: round3(Math.max(0.4, y1 - y0)),
    z: round3(hasLeads ? Math.max(2, 0.6 * narrow) : clamp(0.35 * narrow, 0.5, 1.8)),
    dz: hasLeads ? 0.3 : 0.05,
    ...(Math.abs(ox) > 0.01 && { ox }),
    ...(Math.abs(oy) > 0.01 && { oy }),
  };
}

export function readFootprint(text: string): Footprint {
  const root = parseSexpr(text);
  if (root[0] !== 'footprint' && root[0] !== 'module')
    throw new Error('This is not a KiCad footprint (.kicad_mod)');
  // A set, because many pads can raise the same note and it should be told once.
  const notes = new Set<string>();
  const pads = children(root, 'pad').flatMap(pad => readPad(pad, notes));
  if (!pads.length) throw new Error('This footprint has no pads');

  const on = (layer: RegExp) => root.filter(isList).filter(item => layer.test(childText(item, 'layer')));
  const printed = on(/^F\.SilkS/i);
  const silk: Line[] = printed.flatMap(item => linesThrough(polylineOf(item)));
  const circles = printed.map(circleOf).filter(circle => !!circle);
  // The first source that has any points wins: the fabrication layer, then the courtyard, then the
  // pads themselves. They are not merged, so a wide courtyard does not enlarge a body that the
  // fabrication layer describes.
  const outline =
    [/^F\.Fab/, /^F\.(CrtYd|Courtyard)/]
      .map(layer => on(layer).flatMap(extremesOf))
      .find(points => points.length) ?? pads.flatMap(({ x, y, w, h }) => cornersOf(x, y, w, h));
  const name = bareName(textOf(root[1]));
  const model = fileName(childText(root, 'model'));
  return {
    id: name.slice(0, 60) || 'FOOTPRINT',
    name,
    pads,
    ...(silk.length > 0 && { silk }),
    ...(circles.length > 0 && { circles }),
    body3d: bodyOver(outline, pads),
    ...(model && { model }),
    notes: [...notes],
  };
}
