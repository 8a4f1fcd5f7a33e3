import { boxOf } from '../../base/box2';
import type { Vec2 } from '../../base/vec';
import { type CopperShape, discShape, padShape, pointGap, shapeGap, traceShape } from './copper';
import { placeOf, pointInPoly } from './geometry';
import { allPads, boardOutline, padCentre } from './placement';
import type { Board } from './types';

const TOUCH = 0.01;

export interface Overhang {
  name: string;
  at: Vec2;
  isTrace?: true;
}

/** The copper and the holes that the cutter would meet. The DRC tells of parts that lie beside the board. */
export function beyondEdge(brd: Board): Overhang[] {
  const outline = boardOutline(brd);
  const edges = outline.map((corner, i): CopperShape => {
    const core = [outline.at(i - 1)!, corner];
    return { core, r: 0, box: boxOf(core) };
  });
  const isCut = (shape: CopperShape) => edges.some(edge => shapeGap(shape, edge) < -TOUCH);
  const isOut = (p: Vec2) => !pointInPoly(p, outline) && edges.every(edge => pointGap(p, edge) > TOUCH);
  const on = (net: string | null) => net ?? 'no net';
  return [
    ...allPads(brd)
      .filter(pad => pointInPoly(padCentre(pad), outline) && isCut(padShape(pad)))
      .map(pad => ({ name: `${pad.ref} pad ${pad.n}`, at: padCentre(pad) })),
    ...brd.traces
      .filter(trace => isCut(traceShape(trace)))
      .map(({ net, a }) => ({ name: `a trace of ${on(net)}`, at: a, isTrace: true as const })),
    ...brd.vias
      .filter(via => isCut(discShape(via)))
      .map(via => ({ name: `a via of ${on(via.net)}`, at: placeOf(via) })),
    ...brd.zones.flatMap(({ net, pts }) => {
      const at = pts.find(isOut);
      return at ? [{ name: `the pour of ${on(net)}`, at }] : [];
    }),
    ...brd.holes
      .filter(hole => isCut(discShape(hole)) || isOut(placeOf(hole)))
      .map(hole => ({ name: 'a hole', at: placeOf(hole) })),
  ];
}
