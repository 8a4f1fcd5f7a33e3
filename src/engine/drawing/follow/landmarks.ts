// Which hole or corner is which after the model has changed. The kernel lists them in no lasting order, so they
// are paired by what can be seen of them; one that nothing speaks for clearly gets no partner.
import { addTo } from '../../../base/maps';
import { roundTo } from '../../../base/numbers';
import { dist, dot, norm, scale, sub, type Vec3 } from '../../../base/vec';
import type { Arc, ModelEdge } from '../../hlr';
import type { EdgeRef, Landmark } from '../types';

/** Millimetres. */
export const SAME = 2e-3;
/** How many times nearer than any other it has to be to count as the same one moved. */
const CLEARLY = 1.6;

type Pair = [old: Landmark, now: Landmark];
type Rule = (old: Landmark[], now: Landmark[]) => Pair[];
type Circle = Pick<Arc, 'o' | 'n'>;

const wayOf = ({ n }: Circle) => n.findIndex(part => Math.abs(part) > 0.57);
const footOf = ({ o, n }: Circle) => sub(o, scale(n, dot(o, n)));
const rounded = (p: Vec3) => p.map(x => roundTo(x, 4)) as Vec3;
const keyOf = (p: Vec3) => `${p.map(x => Math.round(x * 1e3 + 0.271))}`;

export const isOn = ({ round, p }: EdgeRef, mark: Landmark): boolean =>
  mark.way === (round && wayOf(round)) && dist(round ? footOf(round) : p, mark.p) < SAME;

/** One for each line that round edges go about. */
function boresOf(edges: ModelEdge[]): Landmark[] {
  const lines = new Map<string, Arc[]>();
  for (const { arc, rim } of edges) {
    const round = arc ?? rim;
    if (round) addTo(lines, `${wayOf(round)} ${keyOf(footOf(round))}`, round);
  }
  return [...lines.values()].map(arcs => ({
    kind: `${arcs.some(arc => arc.closed) ? 'hole' : 'arc'} ${wayOf(arcs[0])}`,
    way: wayOf(arcs[0]),
    p: rounded(footOf(arcs[0])),
    r: roundTo(Math.min(...arcs.map(arc => arc.r)), 3),
  }));
}

/** Corners are of one kind when their edges leave them the same ways. */
function cornersOf(edges: ModelEdge[]): Landmark[] {
  const ends = new Map<string, { p: Vec3; way: string }[]>();
  const end = (p: Vec3, next: Vec3) => {
    const signs = norm(sub(next, p)).map(part => (part > 1e-3 ? '+' : part < -1e-3 ? '-' : '0'));
    addTo(ends, keyOf(p), { p, way: signs.join('') });
  };
  for (const { pts } of edges.filter(edge => !edge.arc)) {
    end(pts[0], pts[1]);
    end(pts.at(-1)!, pts.at(-2)!);
  }
  return [...ends.values()].map(all => ({
    kind: `${all.map(({ way }) => way).sort()}`,
    p: rounded(all[0].p),
  }));
}

const known = new WeakMap<ModelEdge[], Landmark[]>();

export function landmarksOf(edges: ModelEdge[] = []): Landmark[] {
  if (!known.has(edges)) known.set(edges, [...boresOf(edges), ...cornersOf(edges)]);
  return known.get(edges)!;
}

/** Those that fit each other and nothing else. */
const unique =
  (fits: (old: Landmark, now: Landmark) => boolean): Rule =>
  (old, now) =>
    old.flatMap((a): Pair[] => {
      const [b, other] = now.filter(one => fits(a, one));
      return b && !other && old.every(one => one === a || !fits(one, b)) ? [[a, b]] : [];
    });

const stayed = unique((a, b) => dist(a.p, b.p) < SAME);

/** For each, in which column, row and layer of the pattern it lies. */
function cellsOf(marks: Landmark[]): string[] {
  const lines = [0, 1, 2].map(k =>
    marks
      .map(({ p }) => p[k])
      .sort((a, b) => a - b)
      .filter((x, i, all) => !i || x - all[i - 1] > SAME),
  );
  return marks.map(({ p }) => `${p.map((x, k) => lines[k].findLastIndex(line => line <= x))}`);
}

/** A pattern that was shifted or stretched: each has the same others to its left, below and behind it. */
const inFormation: Rule = (old, now) => {
  const byCell = new Map(cellsOf(now).map((cell, i) => [cell, now[i]]));
  const partners = cellsOf(old).map(cell => byCell.get(cell));
  return old.length === now.length && partners.every(Boolean) ? old.map((a, i) => [a, partners[i]!]) : [];
};

const nearest: Rule = (old, now) =>
  old.flatMap((a): Pair[] => {
    const b = now.reduce((best, one) => (dist(a.p, one.p) < dist(a.p, best.p) ? one : best));
    const alone = (from: Landmark, partner: Landmark, all: Landmark[]) =>
      all.every(one => one === partner || dist(from.p, one.p) > CLEARLY * dist(a.p, b.p));
    return alone(a, b, now) && alone(b, a, old) ? [[a, b]] : [];
  });

const sizesOf = (marks: Landmark[]) => `${marks.map(({ r }) => r).sort()}`;

/** While the sizes are the ones that they were, only holes of one size are compared. */
const sizeBySize =
  (rule: Rule): Rule =>
  (old, now) =>
    sizesOf(old) === sizesOf(now)
      ? [...new Set(old.map(({ r }) => r))].flatMap(r =>
          rule(...([old, now].map(all => all.filter(mark => mark.r === r)) as [Landmark[], Landmark[]])),
        )
      : rule(old, now);

function paired(old: Landmark[], now: Landmark[], rules: Rule[]): Map<Landmark, Landmark> {
  const partners = new Map<Landmark, Landmark>();
  for (let i = 0; i < rules.length && old.length && old.length === now.length; ) {
    const found = new Map(rules[i](old, now));
    for (const pair of found) partners.set(...pair);
    const taken = new Set(found.values());
    [old, now] = [old.filter(a => !found.has(a)), now.filter(b => !taken.has(b))];
    // The fewer are left, the more the earlier rules can tell.
    i = found.size ? 0 : i + 1;
  }
  // Where some have come or gone, only those that stand still are known.
  return new Map([...partners, ...stayed(old, now)]);
}

/** Of landmarks of one kind. `withBody` tells one that has only gone along with a side of the body. */
export function pairLandmarks(
  old: Landmark[],
  now: Landmark[],
  withBody: (was: Landmark, is: Landmark) => boolean,
): Map<Landmark, Landmark> {
  const rules = [inFormation, unique(withBody), nearest];
  const partners = paired(old, now, [stayed, ...rules.map(sizeBySize)]);
  // Sizes may have been exchanged, and in a row that is stretched one hole can come to lie where another was.
  const asRow = old.length > 2 ? inFormation(old, now) : [];
  const otherwise = [...paired(old, now, [stayed, ...rules]), ...(isEven(asRow) ? asRow : [])];
  for (const [a, b] of otherwise) if (partners.get(a) !== b) partners.delete(a);
  return partners;
}

/** All were shifted and stretched by the same amounts. */
const isEven = (pairs: Pair[]): boolean =>
  pairs.length > 0 &&
  [0, 1, 2].every(k => {
    const steps = pairs.map(([a, b]) => [a.p[k], b.p[k]]).sort((a, b) => a[0] - b[0]);
    const [[from, to], last] = [steps[0], steps.at(-1)!];
    const stretch = (last[1] - to) / (last[0] - from) || 0;
    return steps.every(([was, is]) => Math.abs(to + (was - from) * stretch - is) < SAME);
  });
