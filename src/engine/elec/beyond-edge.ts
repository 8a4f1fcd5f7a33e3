import { boxOf } from '../../base/box2';
import type { Vec2 } from '../../base/vec';
import { type CopperShape, discShape, padShape, pointGap, shapeGap, traceShape } from './copper';
import { pointInPoly } from './geometry';
import { allPads, boardOutline, padCentre } from './placement';
import type { Board } from './types';

const TOUCH = 0.01;

/** The copper that the cutter would meet, by name. What lies beside the board altogether is told by the DRC. */
export function beyondEdge(brd: Board): string[] {
  const outline = boardOutline(brd);
  const edges = outline.map((corner, i): CopperShape => {
    const core = [outline.at(i - 1)!, corner];
    return { core, r: 0, box: boxOf(core) };
  });
  const isCut = (shape: CopperShape) => edges.some(edge => shapeGap(shape, edge) < -TOUCH);
  const isOut = (p: Vec2) => !pointInPoly(p, outline) && edges.every(edge => pointGap(p, edge) > TOUCH);
  const on = (net: string | null) => net ?? 'no net';
  return [
    ...new Set([
      ...allPads(brd)
        .filter(pad => pointInPoly(padCentre(pad), outline) && isCut(padShape(pad)))
        .map(pad => `${pad.ref} pad ${pad.n}`),
      ...brd.traces.filter(trace => isCut(traceShape(trace))).map(({ net }) => `a trace of ${on(net)}`),
      ...brd.vias.filter(via => isCut(discShape(via))).map(({ net }) => `a via of ${on(net)}`),
      ...brd.zones.filter(({ pts }) => pts.some(isOut)).map(({ net }) => `the pour of ${on(net)}`),
    ]),
  ];
}
