// The copper pours of one side. Clear polarity wipes whatever was drawn before, so only a lone pour can be
// cleared with flashes; several are worked out as polygons, each within its own outline.
import { boxesMeet, boxOf } from '../../../base/box2';
import { inSteps } from '../../../base/numbers';
import { polyArea } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { dot, polar, sub } from '../../../base/vec2';
import { offsetRegion, regionMinus, unite } from '../../cam/geometry/regions';
import { type CopperShape, discShape, layersMeet, padShape, traceShape } from '../copper';
import { placeOf } from '../geometry';
import { poursOn } from '../pour-order';
import type { Board, BoardPad, CopperZone, Side } from '../types';
import type { Layer } from './layer';

/** More than the polygon operations lose by rounding and chords. */
const SAFETY = 0.005;
const QUARTER = Math.PI / 2;
const CHORDS = 8;

/** What a pour keeps away from. A pad without a net is a pin that must stay open, whatever the pour's net. */
const foreignTo = ({ net, layer }: CopperZone, brd: Board, pads: BoardPad[]) => ({
  pads: pads.filter(pad => layersMeet(pad.layer, layer) && (pad.net !== net || !net)),
  traces: brd.traces.filter(trace => trace.layer === layer && trace.net !== net),
  discs: [...brd.vias.filter(via => via.net !== net), ...brd.holes],
});

/** In mm, where neither the pour nor the board has one: without a gap the pour would join every net. */
const LEAST_GAP = 0.15;
const clearanceOf = (zone: CopperZone, brd: Board): number =>
  zone.clearance || brd.rules.clearance || LEAST_GAP;

/** A polygon that holds everything within `margin` of the shape. */
function grown({ core, r }: CopperShape, margin: number): Vec2[] {
  const [dx, dy] = sub(core[1] ?? core[0], core[0]);
  const radius = (r + margin) / Math.cos(QUARTER / CHORDS / 2);
  return [0, 1, 2, 3].flatMap(quarter => {
    const from = Math.atan2(dy, dx) + quarter * QUARTER;
    const outward = polar([0, 0], 1, from + QUARTER / 2);
    const corner = core.reduce((best, p) => (dot(p, outward) > dot(best, outward) ? p : best));
    return inSteps(CHORDS).map(share => polar(corner, radius, from + share * QUARTER));
  });
}

/** Outlines run counter-clockwise, holes clockwise. Where pours of different nets overlap the later one stays. */
function copperOf(zones: CopperZone[], brd: Board, pads: BoardPad[]): Vec2[][] {
  const outlines = zones.map(zone => unite([zone.pts]));
  const poured = zones.map((zone, k) => {
    const margin = clearanceOf(zone, brd) + SAFETY;
    const reach = boxOf(zone.pts, margin);
    const foreign = foreignTo(zone, brd, pads);
    const copper = [
      ...foreign.pads.map(padShape),
      ...foreign.traces.map(traceShape),
      ...foreign.discs.map(discShape),
    ];
    const later = zones.flatMap((other, j) =>
      j > k && other.net !== zone.net
        ? offsetRegion(outlines[j], Math.max(margin, clearanceOf(other, brd) + SAFETY))
        : [],
    );
    const kept = copper.filter(shape => boxesMeet(shape.box, reach)).map(shape => grown(shape, margin));
    return regionMinus(outlines[k], [...later, ...kept]);
  });
  return unite(...poured);
}

/** Each loop before those that can lie in it. */
function fill(layer: Layer, loops: Vec2[][]): void {
  let dark = true;
  const areas = loops.map(loop => ({ loop, area: polyArea(loop) }));
  for (const { loop, area } of areas.sort((a, b) => Math.abs(b.area) - Math.abs(a.area))) {
    if (area > 0 !== dark) layer.polarity((dark = !dark));
    layer.region(loop);
  }
  if (!dark) layer.polarity(true);
}

function lonePour(layer: Layer, zone: CopperZone, brd: Board, pads: BoardPad[]): void {
  // A region must not cross itself; one that does falls into pieces with another area.
  const pieces = unite([zone.pts]);
  const isSimple =
    pieces.length === 1 && Math.abs(polyArea(pieces[0]) / Math.abs(polyArea(zone.pts)) - 1) < 1e-4;
  fill(layer, isSimple ? [polyArea(zone.pts) > 0 ? zone.pts : zone.pts.toReversed()] : pieces);
  const margin = clearanceOf(zone, brd);
  const foreign = foreignTo(zone, brd, pads);
  layer.polarity(false);
  for (const pad of foreign.pads) layer.pad(pad, margin);
  for (const { a, b, w } of foreign.traces) layer.line(a, b, w + 2 * margin);
  for (const disc of foreign.discs) layer.disc(placeOf(disc), disc.d + 2 * margin);
  layer.polarity(true);
}

/** The first thing drawn on a copper layer. */
export function drawPours(layer: Layer, brd: Board, pads: BoardPad[], side: Side): void {
  const zones = poursOn(brd.zones, side);
  if (zones.length === 1) lonePour(layer, zones[0], brd, pads);
  else if (zones.length) fill(layer, copperOf(zones, brd, pads));
}
