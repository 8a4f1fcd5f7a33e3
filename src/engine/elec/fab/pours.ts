// The copper pours of one side. Clear polarity wipes whatever was drawn before, so only a lone pour can be
// cleared with flashes; several are worked out as polygons, each within its own outline.
import { polyArea } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { unite } from '../../cam/geometry/regions';
import { placeOf } from '../geometry';
import { clearanceOf, foreignTo, pouredCopper } from '../pour-copper';
import { poursOn } from '../pour-order';
import type { Board, BoardPad, CopperZone, Side } from '../types';
import type { Layer } from './layer';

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
  else if (zones.length) fill(layer, unite(...pouredCopper(zones, brd, pads)));
}
