// Plots the Gerber files of a board as its maker would, and tells which pads their copper joins.
import { groupBy } from '../../../base/maps';
import { inSteps } from '../../../base/numbers';
import { inPoly, polyArea } from '../../../base/polygon';
import { Sets } from '../../../base/sets';
import type { Vec2 } from '../../../base/vec';
import { polar } from '../../../base/vec2';
import { regionMinus, unite } from '../../cam/geometry/regions';
import { layersMeet } from '../copper';
import { placeOf } from '../geometry';
import { allPads, padCentre } from '../placement';
import type { Board, BoardPad, Side } from '../types';
import { gerberLayers } from './gerber';

type Loop = Vec2[];

/** Everything within `r` of the piece from `a` to `b`. */
function capsule(a: Vec2, b: Vec2, r: number): Loop {
  const along = Math.atan2(b[1] - a[1], b[0] - a[0]);
  const cap = (c: Vec2, from: number) =>
    inSteps(16).map(share => polar(c, r, along + from + share * Math.PI));
  return [...cap(b, -Math.PI / 2), ...cap(a, Math.PI / 2)];
}

function flash(kind: string, size: number[], [x, y]: Vec2): Loop {
  const [w, h = w] = size;
  if (kind === 'C') return capsule([x, y], [x, y], w / 2);
  if (kind === 'O') {
    const r = Math.min(w, h) / 2;
    return capsule([x + r - w / 2, y + r - h / 2], [x - r + w / 2, y - r + h / 2], r);
  }
  return [
    [x - w / 2, y - h / 2],
    [x + w / 2, y - h / 2],
    [x + w / 2, y + h / 2],
    [x - w / 2, y + h / 2],
  ];
}

/** The copper as loops; holes run clockwise. */
export function plot(gerber: string): Loop[] {
  const apertures = new Map(
    [...gerber.matchAll(/%AD(D\d+)(\w),(.*)\*%/g)].map(m => [
      `${m[1]}*`,
      { kind: m[2], size: m[3].split('X').map(Number) },
    ]),
  );
  let copper: Loop[] = [];
  let drawn: Loop[] = [];
  let [dark, pen, region] = [true, [0, 0] as Vec2, null as Loop | null];
  let tool = { kind: 'C', size: [0] };
  const settle = () => {
    if (drawn.length) copper = dark ? unite(copper, unite(drawn)) : regionMinus(copper, unite(drawn));
    drawn = [];
  };
  const ccw = (loop: Loop) => (polyArea(loop) < 0 ? loop.toReversed() : loop);
  for (const line of gerber.split('\n')) {
    tool = apertures.get(line) ?? tool;
    if (line.startsWith('%LP')) {
      settle();
      dark = line === '%LPD*%';
    }
    if (line === 'G37*') drawn.push(ccw(region!));
    if (/^G3[67]/.test(line)) region = line === 'G36*' ? [] : null;
    const [, x, y, op] = /^X(.+)Y(.+)D0(\d)/.exec(line) ?? [];
    if (!op) continue;
    const to: Vec2 = [Number(x) / 1e5, Number(y) / 1e5];
    if (region) region.push(to);
    else if (op === '3') drawn.push(ccw(flash(tool.kind, tool.size, to)));
    else if (op === '1') drawn.push(ccw(capsule(pen, to, tool.size[0] / 2)));
    pen = to;
  }
  settle();
  return copper;
}

/** The pads in the groups that the files join; holes are plated. */
export function joinedPads(brd: Board): BoardPad[][] {
  const files = gerberLayers(brd);
  const pads = allPads(brd).filter(pad => pad.n);
  const sides = (['top', 'bottom'] as Side[]).map(side => ({
    side,
    loops: plot(files.get(`board-${side === 'top' ? 'F_Cu.gtl' : 'B_Cu.gbl'}`)!)
      .map(loop => ({ loop, area: Math.abs(polyArea(loop)) }))
      .sort((a, b) => a.area - b.area)
      .map(({ loop }) => loop),
  }));
  const count = sides[0].loops.length;
  const sets = new Sets(pads.length + count + sides[1].loops.length);
  const places = [
    ...pads.map((pad, i) => ({ at: padCentre(pad), layer: pad.layer, node: i })),
    ...brd.vias.map(via => ({ at: placeOf(via), layer: 'both' as const, node: -1 })),
  ];
  for (const { at, layer, node } of places) {
    const found = sides.flatMap(({ side, loops }, s) => {
      const loop = layersMeet(layer, side) ? loops.findIndex(loop => inPoly(at, loop)) : -1;
      return loop < 0 ? [] : pads.length + s * count + loop;
    });
    for (const other of found) sets.join(node < 0 ? found[0] : node, other);
  }
  return [...groupBy(pads, (_, i) => sets.root(i)).values()];
}
