// Rounded edges of a skin whose wall is thicker than they are round. A surface behind them would turn over, so the sides
// to the left and right are gone on with until they nearly meet, and a small round lies between them.
import { add, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { edgesOf, facesByEdge, isFlatFace, partsOf, placeOfVertex, planeOfFace } from '../../shape';
import { KernelFailure } from '../../runtime';
import { behind, type Foot, type Level, meetingPoint } from './parallel';
import { endAt, facesByCorner, feetOf, levelOf, type Model, type MovedEdge, wayAt } from './skin-model';

/** A face with a long edge on its left and on its right. */
interface Strip {
  face: KernelShape;
  long: [Line, Line];
  ends: [KernelShape, KernelShape];
}
interface Line {
  edge: KernelShape;
  /** It runs from the strip's second end to its first. */
  isBack: boolean;
}

export interface Rounds {
  corners: Map<KernelShape, Vec3>;
  edges: Map<KernelShape, MovedEdge>;
  /** The points of each new face. */
  nets: Map<KernelShape, Vec3[][]>;
}

/** The least radius left, for a wall of 1. */
const LEAST = 0.1;

export function tightRounds(model: Model, depth: number): Rounds {
  const rounds: Rounds = { corners: new Map(), edges: new Map(), nets: new Map() };
  const strips = new Map<KernelShape, Strip>();
  for (const face of model.sheets.keys())
    for (const strip of stripsOf(model, face))
      if (isTight(model, strip, depth)) addColumn(model, strips, strip);
  for (const strip of strips.values())
    rounds.nets.set(strip.face, roundedNet(model, strips, strip, depth, rounds));
  return rounds;
}

/** Seen either way. */
function stripsOf({ borders }: Model, face: KernelShape): Strip[] {
  const sides: Record<string, Line> = {};
  for (const [edge, own] of borders.get(face)!)
    for (const { across, atEnd, along } of own)
      sides[across + Number(atEnd)] = { edge, isBack: along[0] > along.at(-1)! };
  const { u0, u1, v0, v1 } = sides;
  if (!u0 || !u1 || !v0 || !v1 || u0.edge === u1.edge || v0.edge === v1.edge) return [];
  return [
    { face, long: [u0, u1], ends: [v0.edge, v1.edge] },
    { face, long: [v0, v1], ends: [u0.edge, u1.edge] },
  ];
}

const indexOn = ({ along }: Model, { isBack }: Line, i: number): number =>
  isBack ? along.length - 1 - i : i;

/** Both ends of a line across the strip, with the normals there, and how strongly it bends. */
function across(model: Model, { face, long }: Strip, i: number) {
  const [a, b] = long.map(line => {
    const at = indexOn(model, line, i);
    const [{ sheet, u, v }] = feetOf(model, face, line.edge, at, 0);
    return { p: model.points.get(line.edge)![at], n: sheet.on(u, v).n };
  });
  const way = sub(a.p, b.p);
  return { a, b, bend: dot(sub(a.n, b.n), way) / (dot(way, way) || 1) };
}

function isTight(model: Model, strip: Strip, depth: number): boolean {
  const { solid, along } = model;
  const runsOn = strip.long.every(({ edge }) => {
    const other = facesByEdge(solid)
      .get(edge)!
      .find(face => face !== strip.face);
    return !!other && !model.open.includes(other);
  });
  return (
    runsOn &&
    along.some((_, i) => {
      const { a, b, bend } = across(model, strip, i);
      const shrinks = Math.max(bend * depth, lostAtEnd(model, strip, i, depth));
      return shrinks > 1 - LEAST && dot(a.n, b.n) < 0.97;
    })
  );
}

/** The share of a strip's width that is lost where it ends at a flat face: more than elsewhere if it leans there. */
function lostAtEnd(model: Model, strip: Strip, i: number, depth: number): number {
  const end = strip.ends[i ? 1 : 0];
  const stop = facesByEdge(model.solid)
    .get(end)!
    .find(face => face !== strip.face);
  if ((i && i < model.along.length - 1) || !stop || !isFlatFace(stop)) return 0;
  const { n } = planeOfFace(stop);
  const down = model.open.includes(stop) ? 0 : depth;
  const { a, b } = across(model, strip, i);
  const [at, to] = [a, b].map(side => {
    const slope = dot(side.n, n);
    const aside = sub(side.n, scale(n, slope));
    return scale(aside, (depth - down * slope) / Math.max(dot(aside, aside), 0.01));
  });
  const way = sub(a.p, b.p);
  return dot(sub(at, to), way) / (dot(way, way) || 1);
}

/** With a strip goes what carries it on beyond its ends. */
function addColumn(model: Model, strips: Map<KernelShape, Strip>, strip: Strip): void {
  if (strips.has(strip.face)) return;
  strips.set(strip.face, strip);
  for (const end of strip.ends) {
    const next = facesByEdge(model.solid)
      .get(end)!
      .find(face => face !== strip.face);
    if (!next || isFlatFace(next)) continue;
    const on = stripsOf(model, next).find(({ ends }) => ends.includes(end));
    if (!on) throw new KernelFailure('a round ends in the middle of a face');
    addColumn(model, strips, on);
  }
}

/** What the round lies between at one place of the strip. */
interface Place {
  sides: [left: KernelShape[], right: KernelShape[]];
  footOn: (face: KernelShape, side: 0 | 1) => Foot;
  /** Where the round ends. */
  levels: Level[];
}

function roundedNet(
  model: Model,
  strips: Map<KernelShape, Strip>,
  strip: Strip,
  depth: number,
  { corners, edges }: Rounds,
): Vec3[][] {
  const { along, points, solid } = model;
  const end = along.length - 1;
  const beside = (edge: KernelShape) =>
    facesByEdge(solid)
      .get(edge)!
      .find(face => face !== strip.face)!;
  const sides = strip.long.map(({ edge }) => beside(edge));
  if (sides.some(face => strips.has(face))) throw new KernelFailure('two tight rounds lie side by side');
  const at = (i: number) => across(model, strip, i);
  const middle = (i: number) => scale(add(at(i).a.p, at(i).b.p), 1 / 2);
  const way = (i: number) =>
    norm(strip.long.map(line => scale(wayAt(points.get(line.edge)!, indexOn(model, line, i)), line.isBack ? -1 : 1)).reduce(add)); // biome-ignore format: one line

  const round = (i: number, place: Place) => {
    const { a, b, bend } = at(i);
    const size = Math.abs(depth);
    const radius = softMax(Math.min(bend * depth > 0 ? 1 / Math.abs(bend) : Infinity, 100 * size), (1 + LEAST) * size, size / 2); // biome-ignore format: one line
    const reach = Math.sign(depth) * radius;
    const start = scale(add(sub(a.p, scale(a.n, reach)), sub(b.p, scale(b.n, reach))), 1 / 2);
    const feet = place.sides.flatMap((faces, k) => faces.filter(face => !isFlatFace(face)).map(face => ({ face, foot: { ...place.footOn(face, k as 0 | 1), depth: reach } }))); // biome-ignore format: one line
    const flat = place.sides.flat().filter(isFlatFace);
    const centre = meetingPoint(start, feet.map(({ foot }) => foot), [...flat.map(face => levelOf(model, face, reach)), ...place.levels]); // biome-ignore format: one call
    const onSide = place.sides.map(faces => {
      const own = feet.flatMap(({ face }, k) => (faces.includes(face) ? { face, foot: { ...centre.feet[k], depth } } : [])); // biome-ignore format: one line
      const levels = faces.filter(isFlatFace).map(face => levelOf(model, face, depth));
      const normals = [...own.map(({ foot }) => behind(foot).n), ...faces.filter(isFlatFace).map(face => planeOfFace(face).n)]; // biome-ignore format: one list
      const from = add(centre.p, scale(norm(normals.reduce(add)), reach - depth));
      const found = meetingPoint(from, own.map(({ foot }) => foot), [...levels, ...place.levels]); // biome-ignore format: one call
      return { p: found.p, feet: new Map(own.map(({ face }, k) => [face, [found.feet[k]]])) };
    });
    return { centre: centre.p, onSide };
  };

  const arc = (i: number, place: Place) => {
    const { centre, onSide } = round(i, place);
    const [a, b] = onSide.map(({ p }) => sub(p, centre));
    const row = along.map(t => {
      const p = add(centre, turnedBetween(a, b, t));
      return place.levels.reduce((q, { n, at }) => add(q, scale(way(i), (at - dot(n, q)) / (dot(n, way(i)) || 1))), p); // biome-ignore format: one line
    });
    [row[0], row[end]] = onSide.map(({ p }) => p);
    return { row, centre, onSide };
  };

  const lastOf = (k: 0 | 1) => {
    const i = k ? end : 0;
    const edge = strip.ends[k];
    const tips = strip.long.map(line => {
      const p = points.get(line.edge)![indexOn(model, line, i)];
      return partsOf(line.edge, 'vertex').find(corner => dist(placeOfVertex(corner), p) < 1e-5)!;
    });
    const stop = beside(edge);
    const around = tips.map(tip =>
      [...facesByCorner(solid).get(tip)!].filter(face => face !== stop && !strips.has(face)),
    );
    const footOn = (face: KernelShape, side: 0 | 1): Foot => {
      const one = edgesOf(face).find(edge => partsOf(edge, 'vertex').includes(tips[side]))!;
      return feetOf(model, face, one, endAt(points.get(one)!, placeOfVertex(tips[side])), depth)[0];
    };
    const levels = strips.has(stop) ? [] : [levelOf(model, stop, depth)];
    const made = arc(i, { sides: around as Place['sides'], footOn, levels });
    const isBack = dist(points.get(edge)![0], placeOfVertex(tips[0])) > dist(points.get(edge)![end], placeOfVertex(tips[0])); // biome-ignore format: one line
    // Two strips end in one arc.
    const known = edges.get(edge)?.points;
    if (known) made.row = isBack ? known.toReversed() : known;
    else
      edges.set(edge, {
        points: isBack ? made.row.toReversed() : made.row,
        feet: made.row.map(() => new Map()),
      });
    for (const [side, tip] of tips.entries()) corners.set(tip, made.row[side ? end : 0]);
    return made;
  };

  const [first, last] = [lastOf(0), lastOf(1)];
  // Cut across, and more and more like the flats at both ends.
  const tilts = strip.ends.map((edge, k): Vec3 => {
    const stop = beside(edge);
    if (strips.has(stop)) return [0, 0, 0];
    const [{ n }, along] = [planeOfFace(stop), way(k ? end : 0)];
    return sub(scale(n, Math.sign(dot(n, along))), along);
  });
  const cut = (i: number) => norm([way(i), scale(tilts[0], 1 - along[i]), scale(tilts[1], along[i])].reduce(add)); // biome-ignore format: one line
  const slides = [dot(sub(first.centre, middle(0)), cut(0)), dot(sub(last.centre, middle(end)), cut(end))];
  const plain = along.map((t, i) => {
    const level = { n: cut(i), at: dot(cut(i), middle(i)) + slides[0] + t * (slides[1] - slides[0]) };
    const footOn = (face: KernelShape, side: 0 | 1) => feetOf(model, face, strip.long[side].edge, indexOn(model, strip.long[side], i), depth)[0]; // biome-ignore format: one line
    return arc(i, { sides: sides.map(face => [face]) as Place['sides'], footOn, levels: [level] });
  });
  // The last arcs also fit what lies beyond them. Those between them go with them, less and less.
  const away = [first, last].map(({ row }, k) => row.map((p, j) => sub(p, plain[k ? end : 0].row[j])));
  const stations = plain.map(({ row, onSide }, i) => {
    const shifts = row.map((_, j) => add(scale(away[0][j], 1 - along[i]), scale(away[1][j], along[i])));
    const shifted = onSide.map(({ p, feet }, k) => {
      const face = sides[k];
      const levels = isFlatFace(face) ? [levelOf(model, face, depth)] : [];
      const start = add(p, shifts[k ? end : 0]);
      const own = [...feet.values()].flat();
      // Straight to the sheet: else the point would slide half of the way back.
      const across = own.flatMap(foot => {
        const { du, dv } = behind(foot);
        return [du, dv].map(way => ({ n: norm(way), at: dot(norm(way), start) }));
      });
      const found = meetingPoint(start, own, [...levels, ...across]);
      return { p: found.p, feet: new Map([...feet.keys()].map(face => [face, found.feet])) };
    });
    const ends = [first, last][[0, end].indexOf(i)]?.row;
    // On its sides the arc is drawn back to them, and between them less and less.
    const back = shifted.map(({ p }, k) => sub(p, add(row[k ? end : 0], shifts[k ? end : 0])));
    const moved = row.map((p, j) =>
      [shifts[j], scale(back[0], 1 - along[j]), scale(back[1], along[j])].reduce(add, p),
    );
    return { row: ends ?? moved, onSide: shifted };
  });
  for (const [side, line] of strip.long.entries()) {
    const own = along.map((_, i) => stations[indexOn(model, line, i)]);
    edges.set(line.edge, {
      points: own.map(({ row }) => row[side ? end : 0]),
      feet: own.map(({ onSide }) => onSide[side].feet),
    });
  }
  return stations.map(({ row }) => row);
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
