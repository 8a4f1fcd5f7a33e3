// The copper of pours as it is made: what is left of each outline once it keeps clear of everything foreign.
import { boxesMeet, boxOf } from '../../base/box2';
import { inSteps } from '../../base/numbers';
import { groupBy } from '../../base/maps';
import { inPoly } from '../../base/polygon';
import type { Vec2 } from '../../base/vec';
import { dot, polar, sub } from '../../base/vec2';
import { offsetRegion, piecesOf, regionCommon, regionMinus, unite } from '../cam/geometry/regions';
import { type CopperShape, discShape, layersMeet, padShape, traceShape } from './copper';
import { boardOutline } from './placement';
import { poursOn } from './pour-order';
import type { Board, BoardPad, CopperZone, Side } from './types';

/** More than the polygon operations lose by rounding and chords. */
const SAFETY = 0.005;
const QUARTER = Math.PI / 2;
const CHORDS = 8;

/** What a pour keeps away from. A pad without a net is a pin that must stay open, whatever the pour's net. */
export const foreignTo = ({ net, layer }: CopperZone, brd: Board, pads: BoardPad[]) => ({
  pads: pads.filter(pad => layersMeet(pad.layer, layer) && (pad.net !== net || !net)),
  traces: brd.traces.filter(trace => trace.layer === layer && trace.net !== net),
  discs: [...brd.vias.filter(via => via.net !== net), ...brd.holes],
});

/** In mm, where neither the pour nor the board has one: without a gap the pour would join every net. */
const LEAST_GAP = 0.15;
/** Its own may be wider than that of the rules, which may have changed since. */
export const clearanceOf = ({ clearance = 0 }: CopperZone, { rules }: Board): number =>
  Math.max(clearance, rules.clearance) || LEAST_GAP;

/** A polygon that holds everything within `margin` of the shape, with `chords` for each quarter of a circle. */
function grown({ core, r }: CopperShape, margin: number, chords: number): Vec2[] {
  const [dx, dy] = sub(core[1] ?? core[0], core[0]);
  const radius = (r + margin) / Math.cos(QUARTER / chords / 2);
  return [0, 1, 2, 3].flatMap(quarter => {
    const from = Math.atan2(dy, dx) + quarter * QUARTER;
    const outward = polar([0, 0], 1, from + QUARTER / 2);
    const corner = core.reduce((best, p) => (dot(p, outward) > dot(best, outward) ? p : best));
    return inSteps(chords).map(share => polar(corner, radius, from + share * QUARTER));
  });
}

/**
 * By pour, in the order of `poursOn`. Outlines run counter-clockwise, holes clockwise. Where pours of different nets
 * overlap the later one stays. `rim` is left out all round.
 */
export function pouredCopper(
  zones: CopperZone[],
  brd: Board,
  pads: BoardPad[],
  { rim = 0, chords = CHORDS } = {},
): Vec2[][][] {
  const outlines = zones.map(zone => unite([zone.pts]));
  return zones.map((zone, k) => {
    const margin = clearanceOf(zone, brd) + SAFETY + rim;
    const reach = boxOf(zone.pts, margin);
    const foreign = foreignTo(zone, brd, pads);
    const copper = [
      ...foreign.pads.map(padShape),
      ...foreign.traces.map(traceShape),
      ...foreign.discs.map(discShape),
    ];
    const later = zones.flatMap((other, j) =>
      j > k && other.net !== zone.net
        ? offsetRegion(outlines[j], Math.max(margin, clearanceOf(other, brd) + SAFETY + rim))
        : [],
    );
    const kept = copper
      .filter(shape => boxesMeet(shape.box, reach))
      .map(shape => grown(shape, margin, chords));
    const own = rim ? offsetRegion(outlines[k], -rim) : outlines[k];
    return regionMinus(own, [...later, ...kept]);
  });
}

/** A piece of copper that a pour comes to. */
export interface PourIsland {
  net: string;
  layer: Side;
  /** Not on its rim. */
  holds(p: Vec2): boolean;
}

function islandsOn(brd: Board, pads: BoardPad[], side: Side): PourIsland[] {
  const zones = poursOn(brd.zones, side);
  // What hangs by less than the narrowest trace does not count as joined.
  const rim = brd.rules.minWidth / 2;
  const copper = pouredCopper(zones, brd, pads, { rim, chords: 4 });
  const outline = boardOutline(brd);
  const isWithin = zones.every(({ pts }) => pts.every(p => inPoly(p, outline)));
  const byNet = groupBy(
    zones.flatMap(({ net }, i) => (net ? [{ net, loops: copper[i] }] : [])),
    ({ net }) => net,
  );
  return [...byNet].flatMap(([net, own]) => {
    const made = own.length > 1 ? unite(...own.map(({ loops }) => loops)) : own[0].loops;
    return piecesOf(isWithin ? made : regionCommon(made, unite([outline]))).map(([around, ...holes]) => ({
      net,
      layer: side,
      holds: p => inPoly(p, around) && !holes.some(hole => inPoly(p, hole)),
    }));
  });
}

let last: { key: string; islands: PourIsland[] } | undefined;

/**
 * One change of the board is looked at by the drawing, the tree and the checks. While something `moves` the islands
 * stay as they were before.
 */
export function pourIslands(brd: Board, pads: BoardPad[], moves = false): PourIsland[] {
  if (!brd.zones.length) return [];
  if (moves && last) return last.islands;
  const { zones, traces, vias, holes, outline, w, h, rules } = brd;
  const key = JSON.stringify([zones, traces, vias, holes, outline, w, h, rules, pads]);
  if (last?.key !== key)
    last = { key, islands: (['top', 'bottom'] as const).flatMap(side => islandsOn(brd, pads, side)) };
  return last.islands;
}
