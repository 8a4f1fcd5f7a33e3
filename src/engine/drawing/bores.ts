// Which hole is which after the model has changed. The kernel lists holes in no lasting order, so they are
// paired by what can be seen of them; a hole that nothing speaks for clearly gets no partner.
import { addTo } from '../../base/maps';
import { roundTo } from '../../base/numbers';
import { dist, dot, scale, sub, type Vec3 } from '../../base/vec';
import type { Arc, ModelEdge } from '../hlr';
import type { Bore } from './types';

/** Millimetres. */
export const SAME = 2e-3;
/** How many times nearer than any other a hole has to be to count as the same one moved. */
const CLEARLY = 1.6;

type Pair = [old: Bore, now: Bore];
type Rule = (old: Bore[], now: Bore[]) => Pair[];
type Circle = Pick<Arc, 'o' | 'n'>;

const wayOf = ({ n }: Circle) => n.findIndex(part => Math.abs(part) > 0.57);
const footOf = ({ o, n }: Circle) => sub(o, scale(n, dot(o, n)));

export const isOnBore = (circle: Circle, { way, foot }: Bore): boolean =>
  way === wayOf(circle) && dist(footOf(circle), foot) < SAME;

/** One for each line that round edges go about. */
export function boresOf(edges: ModelEdge[]): Bore[] {
  const bores = new Map<string, Bore>();
  for (const { arc } of edges) {
    if (!arc) continue;
    const [way, foot] = [wayOf(arc), footOf(arc).map(x => roundTo(x, 4)) as Vec3];
    const key = `${way} ${foot.map(x => Math.round(x * 1e3 + 0.271))}`;
    const known = bores.get(key);
    const r = Math.min(roundTo(arc.r, 3), known?.r ?? Infinity);
    bores.set(key, { way, foot, r, closed: arc.closed || !!known?.closed });
  }
  return [...bores.values()];
}

/** Those that fit each other and nothing else. */
const unique =
  (fits: (old: Bore, now: Bore) => boolean): Rule =>
  (old, now) =>
    old.flatMap((a): Pair[] => {
      const [b, other] = now.filter(one => fits(a, one));
      return b && !other && old.every(one => one === a || !fits(one, b)) ? [[a, b]] : [];
    });

const stayed = unique((a, b) => dist(a.foot, b.foot) < SAME);

/** For each, in which column, row and layer of the pattern it lies. */
function cellsOf(bores: Bore[]): string[] {
  const lines = [0, 1, 2].map(k =>
    bores
      .map(({ foot }) => foot[k])
      .sort((a, b) => a - b)
      .filter((x, i, all) => !i || x - all[i - 1] > SAME),
  );
  return bores.map(({ foot }) => `${foot.map((x, k) => lines[k].findLastIndex(line => line <= x))}`);
}

/** A pattern that was shifted or stretched: every hole has the same others to its left, below and behind it. */
const inFormation: Rule = (old, now) => {
  const byCell = new Map(cellsOf(now).map((cell, i) => [cell, now[i]]));
  const partners = cellsOf(old).map(cell => byCell.get(cell));
  return old.length === now.length && partners.every(Boolean) ? old.map((a, i) => [a, partners[i]!]) : [];
};

const nearest: Rule = (old, now) =>
  old.flatMap((a): Pair[] => {
    const b = now.reduce((best, one) => (dist(a.foot, one.foot) < dist(a.foot, best.foot) ? one : best));
    const alone = (from: Bore, partner: Bore, all: Bore[]) =>
      all.every(one => one === partner || dist(from.foot, one.foot) > CLEARLY * dist(a.foot, b.foot));
    return alone(a, b, now) && alone(b, a, old) ? [[a, b]] : [];
  });

const sizesOf = (bores: Bore[]) => `${bores.map(({ r }) => r).sort()}`;

/** While the sizes are the ones that they were, only holes of one size are compared. */
const sizeBySize =
  (rule: Rule): Rule =>
  (old, now) =>
    sizesOf(old) === sizesOf(now)
      ? [...new Set(old.map(({ r }) => r))].flatMap(r =>
          rule(...([old, now].map(all => all.filter(bore => bore.r === r)) as [Bore[], Bore[]])),
        )
      : rule(old, now);

function paired(old: Bore[], now: Bore[], rules: Rule[]): Map<Bore, Bore> {
  const partners = new Map<Bore, Bore>();
  for (let i = 0; i < rules.length && old.length && old.length === now.length; ) {
    const found = new Map(rules[i](old, now));
    for (const pair of found) partners.set(...pair);
    const taken = new Set(found.values());
    [old, now] = [old.filter(a => !found.has(a)), now.filter(b => !taken.has(b))];
    // The fewer are left, the more the earlier rules can tell.
    i = found.size ? 0 : i + 1;
  }
  // Where holes have come or gone, only those that stand still are known.
  return new Map([...partners, ...stayed(old, now)]);
}

/** `withBody` tells whether a place has only gone along with a side or the middle of the body. */
export function pairBores(
  old: Bore[],
  now: Bore[],
  withBody: (was: Vec3, is: Vec3, way: number) => boolean,
): Map<Bore, Bore> {
  const kinds = [old, now].map(all => {
    const groups = new Map<string, Bore[]>();
    for (const bore of all) addTo(groups, `${bore.way} ${bore.closed}`, bore);
    return groups;
  });
  const carried = unique((a, b) => withBody(a.foot, b.foot, a.way));
  const rules = [inFormation, carried, nearest];
  return new Map(
    [...kinds[0]].flatMap(([kind, before]) => {
      const after = kinds[1].get(kind) ?? [];
      const partners = paired(before, after, [stayed, ...rules.map(sizeBySize)]);
      // Sizes may have been exchanged, and in a row that is stretched one hole can come to lie where another was.
      const asRow = before.length > 2 ? inFormation(before, after) : [];
      const otherwise = [...paired(before, after, [stayed, ...rules]), ...(isEven(asRow) ? asRow : [])];
      for (const [a, b] of otherwise) if (partners.get(a) !== b) partners.delete(a);
      return [...partners];
    }),
  );
}

/** All were shifted and stretched by the same amounts. */
const isEven = (pairs: Pair[]): boolean =>
  pairs.length > 0 &&
  [0, 1, 2].every(k => {
    const steps = pairs.map(([a, b]) => [a.foot[k], b.foot[k]]).sort((p, q) => p[0] - q[0]);
    const [[from, to], last] = [steps[0], steps.at(-1)!];
    const stretch = (last[1] - to) / (last[0] - from) || 0;
    return steps.every(([was, is]) => Math.abs(to + (was - from) * stretch - is) < SAME);
  });
