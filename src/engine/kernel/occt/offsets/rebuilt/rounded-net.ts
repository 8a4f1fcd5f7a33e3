// The net of points of a small round, behind an edge that is rounded by less than the wall is thick. It lies between the
// walls on both sides of that edge, and ends where the faces at the ends of the edge have theirs.
import { add, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { KernelFailure } from '../../runtime';
import { edgesOf, facesByEdge, isFlatFace, partsOf, placeOfVertex, planeOfFace } from '../../shape';
import { behind, type Foot, type Level, meetingPoint } from './parallel';
import { endAt, facesByCorner, feetOf, levelOf, type Model, type MovedEdge, wayAt } from './skin-model';
import { across, indexOn, LEAST, type Strip } from './strips';

export interface Rounds {
  corners: Map<KernelShape, Vec3>;
  edges: Map<KernelShape, MovedEdge>;
  /** The points of each new face. */
  nets: Map<KernelShape, Vec3[][]>;
}

/** What the round lies between at one place of the strip. */
interface Place {
  sides: [left: KernelShape[], right: KernelShape[]];
  footOn: (face: KernelShape, side: 0 | 1) => Foot;
  /** Where the round ends. */
  levels: Level[];
}

/** Where the round touches the wall on one side. */
interface Touch {
  p: Vec3;
  feet: Map<KernelShape, Foot[]>;
}

/** A cut through the round. */
interface Arc {
  row: Vec3[];
  centre: Vec3;
  onSide: Touch[];
}

/** Notes the corners and edges of the round, too. */
export function roundedNet(
  model: Model,
  strips: Map<KernelShape, Strip>,
  strip: Strip,
  depth: number,
  rounds: Rounds,
): Vec3[][] {
  const round = new TightRound(model, strips, strip, depth);
  const ends: [Arc, Arc] = [round.endArc(0, rounds), round.endArc(1, rounds)];
  const stations = round.fitted(round.arcsBetween(ends), ends);
  const end = model.along.length - 1;
  for (const [side, line] of strip.long.entries()) {
    const own = model.along.map((_, i) => stations[indexOn(model, line, i)]);
    rounds.edges.set(line.edge, {
      points: own.map(({ row }) => row[side ? end : 0]),
      feet: own.map(({ onSide }) => onSide[side].feet),
    });
  }
  return stations.map(({ row }) => row);
}

class TightRound {
  /** The last place along the strip, and the last point of an arc. */
  private readonly end: number;
  private readonly sides: KernelShape[];

  constructor(
    private readonly model: Model,
    private readonly strips: Map<KernelShape, Strip>,
    private readonly strip: Strip,
    private readonly depth: number,
  ) {
    this.end = model.along.length - 1;
    this.sides = strip.long.map(({ edge }) => this.beside(edge));
    if (this.sides.some(face => strips.has(face)))
      throw new KernelFailure('two tight rounds lie side by side');
  }

  private beside(edge: KernelShape): KernelShape {
    return facesByEdge(this.model.solid)
      .get(edge)!
      .find(face => face !== this.strip.face)!;
  }

  private middle(i: number): Vec3 {
    const { a, b } = across(this.model, this.strip, i);
    return scale(add(a.p, b.p), 1 / 2);
  }

  /** The direction of the strip. */
  private way(i: number): Vec3 {
    const { model, strip } = this;
    const ways = strip.long.map(line => {
      const way = wayAt(model.points.get(line.edge)!, indexOn(model, line, i));
      return scale(way, line.isBack ? -1 : 1);
    });
    return norm(ways.reduce(add));
  }

  /** How far the middle of the round lies behind the skin. */
  private reach(bend: number): number {
    const size = Math.abs(this.depth);
    const bent = bend * this.depth > 0 ? 1 / Math.abs(bend) : Infinity;
    return Math.sign(this.depth) * softMax(Math.min(bent, 100 * size), (1 + LEAST) * size, size / 2);
  }

  private touching(i: number, { sides, footOn, levels }: Place): Omit<Arc, 'row'> {
    const { model, depth } = this;
    const { a, b, bend } = across(model, this.strip, i);
    const reach = this.reach(bend);
    const start = scale(add(sub(a.p, scale(a.n, reach)), sub(b.p, scale(b.n, reach))), 1 / 2);
    const round = sides.flatMap((faces, k) =>
      faces
        .filter(face => !isFlatFace(face))
        .map(face => ({ face, foot: { ...footOn(face, k as 0 | 1), depth: reach } })),
    );
    const flat = sides.flat().filter(isFlatFace);
    const centre = meetingPoint(
      start,
      round.map(({ foot }) => foot),
      [...flat.map(face => levelOf(model, face, reach)), ...levels],
    );
    const onSide = sides.map((faces): Touch => {
      const own = round.flatMap(({ face }, k) =>
        faces.includes(face) ? [{ face, foot: { ...centre.feet[k], depth } }] : [],
      );
      const flat = faces.filter(isFlatFace);
      const normals = [...own.map(({ foot }) => behind(foot).n), ...flat.map(face => planeOfFace(face).n)];
      const found = meetingPoint(
        add(centre.p, scale(norm(normals.reduce(add)), reach - depth)),
        own.map(({ foot }) => foot),
        [...flat.map(face => levelOf(model, face, depth)), ...levels],
      );
      return { p: found.p, feet: new Map(own.map(({ face }, k) => [face, [found.feet[k]]])) };
    });
    return { centre: centre.p, onSide };
  }

  private arc(i: number, place: Place): Arc {
    const { centre, onSide } = this.touching(i, place);
    const [a, b] = onSide.map(({ p }) => sub(p, centre));
    const way = this.way(i);
    const onto = (q: Vec3, { n, at }: Level) => add(q, scale(way, (at - dot(n, q)) / (dot(n, way) || 1)));
    const row = this.model.along.map(t => place.levels.reduce(onto, add(centre, turnedBetween(a, b, t))));
    [row[0], row[this.end]] = onSide.map(({ p }) => p);
    return { row, centre, onSide };
  }

  /** The arc at one end of the strip, which fits what lies beyond it. */
  endArc(k: 0 | 1, { corners, edges }: Rounds): Arc {
    const { model, strip, strips, depth } = this;
    const { points, solid } = model;
    const i = k ? this.end : 0;
    const edge = strip.ends[k];
    const tips = strip.long.map(line => {
      const p = points.get(line.edge)![indexOn(model, line, i)];
      return partsOf(line.edge, 'vertex').find(corner => dist(placeOfVertex(corner), p) < 1e-5)!;
    });
    const stop = this.beside(edge);
    const around = tips.map(tip =>
      [...facesByCorner(solid).get(tip)!].filter(face => face !== stop && !strips.has(face)),
    );
    const footOn = (face: KernelShape, side: 0 | 1): Foot => {
      const one = edgesOf(face).find(edge => partsOf(edge, 'vertex').includes(tips[side]))!;
      return feetOf(model, face, one, endAt(points.get(one)!, placeOfVertex(tips[side])), depth)[0];
    };
    const levels = strips.has(stop) ? [] : [levelOf(model, stop, depth)];
    const made = this.arc(i, { sides: around as Place['sides'], footOn, levels });
    const toTip = (at: number) => dist(points.get(edge)![at], placeOfVertex(tips[0]));
    const isBack = toTip(0) > toTip(this.end);
    // Two strips end in one arc.
    const known = edges.get(edge)?.points;
    if (known) made.row = isBack ? known.toReversed() : known;
    else
      edges.set(edge, {
        points: isBack ? made.row.toReversed() : made.row,
        feet: made.row.map(() => new Map()),
      });
    for (const [side, tip] of tips.entries()) corners.set(tip, made.row[side ? this.end : 0]);
    return made;
  }

  /** Cut across, and more and more like the flats at both ends. */
  arcsBetween([first, last]: [Arc, Arc]): Arc[] {
    const { model, strip, strips, depth, end, sides } = this;
    const { along } = model;
    const tilts = strip.ends.map((edge, k): Vec3 => {
      const stop = this.beside(edge);
      if (strips.has(stop)) return [0, 0, 0];
      const [{ n }, way] = [planeOfFace(stop), this.way(k ? end : 0)];
      return sub(scale(n, Math.sign(dot(n, way))), way);
    });
    const cut = (i: number) =>
      norm([this.way(i), scale(tilts[0], 1 - along[i]), scale(tilts[1], along[i])].reduce(add));
    const slide = ({ centre }: Arc, i: number) => dot(sub(centre, this.middle(i)), cut(i));
    const [from, to] = [slide(first, 0), slide(last, end)];
    return along.map((t, i) => {
      const level = { n: cut(i), at: dot(cut(i), this.middle(i)) + from + t * (to - from) };
      const footOn = (face: KernelShape, side: 0 | 1) => {
        const line = strip.long[side];
        return feetOf(model, face, line.edge, indexOn(model, line, i), depth)[0];
      };
      return this.arc(i, { sides: sides.map(face => [face]) as Place['sides'], footOn, levels: [level] });
    });
  }

  /** The last arcs also fit what lies beyond them. Those between them go with them, less and less. */
  fitted(plain: Arc[], ends: [Arc, Arc]): Pick<Arc, 'row' | 'onSide'>[] {
    const { along } = this.model;
    const { end } = this;
    const away = ends.map(({ row }, k) => row.map((p, j) => sub(p, plain[k ? end : 0].row[j])));
    return plain.map(({ row, onSide }, i) => {
      const shifts = row.map((_, j) => add(scale(away[0][j], 1 - along[i]), scale(away[1][j], along[i])));
      const shifted = onSide.map((touch, k) => this.broughtBack(touch, k, shifts[k ? end : 0]));
      if (!i || i === end) return { row: ends[i ? 1 : 0].row, onSide: shifted };
      // On its sides the arc is drawn back to them, and between them less and less.
      const back = shifted.map(({ p }, k) => sub(p, add(row[k ? end : 0], shifts[k ? end : 0])));
      const moved = row.map((p, j) =>
        [shifts[j], scale(back[0], 1 - along[j]), scale(back[1], along[j])].reduce(add, p),
      );
      return { row: moved, onSide: shifted };
    });
  }

  /** A touch that was shifted comes back to its wall. */
  private broughtBack({ p, feet }: Touch, side: number, shift: Vec3): Touch {
    const face = this.sides[side];
    const levels = isFlatFace(face) ? [levelOf(this.model, face, this.depth)] : [];
    const start = add(p, shift);
    const own = [...feet.values()].flat();
    // Straight to the sheet: else the point would slide half of the way back.
    const across = own.flatMap(foot => {
      const { du, dv } = behind(foot);
      return [du, dv].map(way => ({ n: norm(way), at: dot(norm(way), start) }));
    });
    const found = meetingPoint(start, own, [...levels, ...across]);
    return { p: found.p, feet: new Map([...feet.keys()].map(face => [face, found.feet])) };
  }
}

/** The larger of two numbers, without a kink where they are alike. */
const softMax = (a: number, b: number, width: number): number => (a + b + Math.hypot(a - b, width / 2)) / 2;

function turnedBetween(a: Vec3, b: Vec3, t: number): Vec3 {
  const [la, lb] = [len(a), len(b)];
  const angle = Math.acos(Math.max(-1, Math.min(1, dot(a, b) / (la * lb || 1))));
  if (angle < 1e-6) return add(scale(a, 1 - t), scale(b, t));
  const [x, y] = [Math.sin((1 - t) * angle), Math.sin(t * angle)].map(s => s / Math.sin(angle));
  return scale(add(scale(a, x / la), scale(b, y / lb)), la + (lb - la) * t);
}
