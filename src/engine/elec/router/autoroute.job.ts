// The autorouter: turns airwires into traces and vias, shortest first. It only adds copper, and each route
// is an obstacle for those after it.
import { job, type Progress } from '../../../base/job';
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { discShape, padShape, traceShape } from '../copper';
import { newId } from '../document';
import { near, placeOf, pointInPoly } from '../geometry';
import { allPads, boardOutline } from '../placement';
import { type Airwire, ratsnest } from '../ratsnest';
import type { Board, Side, Trace, Via } from '../types';
import { smooth } from './legs';
import { findRoute } from './search';
import { BLOCKED, BOTH, Space } from './space';

export interface AutorouteOptions {
  /** The step of the grid, in mm. */
  pitch?: number;
  width?: number;
  /** What a change of layer costs, in grid steps. */
  viaCost?: number;
}

export interface AutorouteResult {
  routed: number;
  failed: number;
  total: number;
  added: { traces: Trace[]; vias: Via[] };
}

export const VIA_COST = 12;
export const usualPitch = (brd: Board): number => Math.max(0.4, brd.grid || 0.635);

/** The pads come along, because a worker does not know the imported devices. */
export const routingOf = (brd: Board, options: AutorouteOptions = {}) => ({
  brd,
  pads: allPads(brd),
  options,
});

const SIDES: Side[] = ['top', 'bottom'];
const layersOf = (layer: Side | 'both') => (layer === 'both' ? BOTH : [SIDES.indexOf(layer)]);
const given = (value: number | undefined, otherwise: number) => (value && value > 0 ? value : otherwise);

type Routing = ReturnType<typeof routingOf>;

/** Routes the airwires in their order, as far as there is a way for them. */
function routeAll({ brd, pads, options }: Routing, airwires: Airwire[], progress: Progress) {
  const { clearance, viaD, viaDrill, traceWidth } = brd.rules;
  const width = given(options.width, traceWidth);
  const space = new Space(boardOutline(brd), {
    pitch: given(options.pitch, usualPitch(brd)),
    width,
    clearance,
    viaD,
  });

  const numbers = new Map<string, number>();
  const numberOf = (net: string | null) =>
    net === null ? BLOCKED : (numbers.get(net) ?? numbers.set(net, numbers.size + 1).size);
  const layTrace = (trace: Trace) =>
    space.occupy(traceShape(trace), layersOf(trace.layer), numberOf(trace.net));
  const layVia = (via: Via) => space.occupy(discShape(via), BOTH, numberOf(via.net));
  for (const pad of pads) space.occupy(padShape(pad), layersOf(pad.layer), numberOf(pad.net));
  brd.traces.forEach(layTrace);
  brd.vias.forEach(layVia);
  for (const hole of brd.holes) space.occupy(discShape(hole), BOTH, BLOCKED);

  const added: AutorouteResult['added'] = { traces: [], vias: [] };
  const addVia = (net: string, [x, y]: Vec2) => {
    // Two routes may leave a surface pad through the same one.
    if ([...brd.vias, ...added.vias].some(via => near(placeOf(via), [x, y]))) return;
    added.vias.push({ id: newId('v'), net, x, y, d: viaD, drill: viaDrill });
    layVia(added.vias.at(-1)!);
  };
  const addTraces = (net: string, layer: number, run: Vec2[]) => {
    const points = smooth(run, (a, b) => space.legIsClear(a, b, layer, numberOf(net)));
    for (let i = 1; i < points.length; i++) {
      added.traces.push({
        id: newId('t'),
        net,
        layer: SIDES[layer],
        a: [...points[i - 1]],
        b: [...points[i]],
        w: width,
      });
      layTrace(added.traces.at(-1)!);
    }
  };

  let routed = 0;
  for (const [k, { net, a, b, la, lb }] of airwires.entries()) {
    progress(k / airwires.length);
    const from = { at: a, layers: layersOf(la) };
    const to = { at: b, layers: layersOf(lb) };
    const runs = findRoute(space, from, to, numberOf(net), given(options.viaCost, VIA_COST));
    if (!runs) continue;
    routed++;
    for (const [r, { layer, points }] of runs.entries()) {
      if (r) addVia(net, points[0]);
      addTraces(net, layer, points);
    }
  }
  return { added, routed };
}

export const autoroute = job('autoroute', (input: Routing, progress): AutorouteResult => {
  const outline = boardOutline(input.brd);
  // The traces of this run may cut a pour up: its net gets traces as well.
  const { airwires } = ratsnest({ ...input.brd, zones: [] }, input.pads);
  const onBoard = airwires.filter(({ a, b }) => pointInPoly(a, outline) && pointInPoly(b, outline));
  const order = onBoard.sort((p, q) => dist(p.a, p.b) - dist(q.a, q.b));
  const { routed, added } = routeAll(input, order, progress);
  return { routed, failed: airwires.length - routed, total: airwires.length, added };
});
