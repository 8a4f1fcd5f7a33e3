// Gives the dimensions of a sketch new values. They are always worked out from the shape in which it was last drawn by
// hand, so that the same values give the same sketch, whatever came between.
import { groupBy } from '../../../base/maps';
import { crs, dot, unit } from '../../../base/vec2';
import { arcSweep, distPtLine, lineDir } from '../curves';
import { eachParam } from '../points';
import type { DrawnShape, LineEntity, SketchConstraint, SketchEntity } from '../types';
import { adapt } from './adapt';
import { resize } from './resize';

export interface SizedSketch {
  entities: SketchEntity[];
  constraints: SketchConstraint[];
  drawn?: DrawnShape;
}

/** Solving leaves smaller differences in what nobody has moved. */
const SAME = 1e-5;

/** By the place of the constraint in its list. */
type Values = readonly (number | undefined)[];

/** False where the values do not fit together; then everything stays as it was. */
export function sizeDrawn(sketch: SizedSketch, sizes: Map<SketchConstraint, number>): boolean {
  const { entities, constraints } = sketch;
  const wanted = constraints.map(c => sizes.get(c) ?? c.v);
  const drawn = asDrawn(sketch);
  for (const start of [drawn, sketch]) {
    const made = start && withValues(start, wanted);
    if (!made) continue;
    // What the drawn shape cannot take now may fit it again later.
    sketch.drawn = difference(drawn ?? sketch, made);
    for (const [i, e] of entities.entries()) setNumbers(e, numbersOf(made.entities[i]));
    for (const [i, c] of constraints.entries()) if (c.v !== wanted[i]) c.v = wanted[i];
    if (sketch.drawn) madeFrom.set(sketch.drawn, textOf(sketch));
    else delete sketch.drawn;
    return true;
  }
  return false;
}

const copyOf = ({ entities, constraints }: SizedSketch): SizedSketch =>
  structuredClone({ entities, constraints });

/**
 * One by one, or all at once where that bends the shape less. What one size cannot have by itself stays bent when the
 * others follow: a line may run back for a moment and come out mirrored, as the walls of a groove do whose floor was
 * outside of the rim, and one rim of a tray goes up alone while its depth is more than its height.
 */
function withValues(start: SizedSketch, wanted: Values): SizedSketch | null {
  const made = oneByOne(start, wanted);
  if (sizesOf(start, wanted).length < 2) return made;
  const turned = made ? mostTurned(start, made) : Infinity;
  const { parted, moved } = made ? strayed(start, made) : { parted: Infinity, moved: Infinity };
  if (turned < ASKEW && !parted) return made;
  const atOnce = copyOf(start);
  const { entities, constraints } = atOnce;
  if (!resize(entities, constraints, new Map(sizesOf(atOnce, wanted))).ok) return made;
  const turnsNow = mostTurned(start, atOnce);
  if (turned >= ASKEW && turnsNow < turned / 2) return atOnce;
  const now = strayed(start, atOnce);
  const isEvener = now.parted < parted && now.moved <= moved && turnsNow < Math.max(2 * turned, ASKEW);
  return isEvener ? atOnce : made;
}

/** In radians. Less is no mirrored curve: the walls of a mould lean by half a degree at least. */
const ASKEW = 0.01;

/** Construction lines turn as they must: diagonals do with each side. */
function mostTurned(start: SizedSketch, now: SizedSketch): number {
  const turns = start.entities.map((e, i) => {
    const is = now.entities[i];
    if (e.cons) return 0;
    if (e.t === 'arc' && is.t === 'arc') return Math.abs(arcSweep(is) - arcSweep(e));
    if (e.t !== 'line' || is.t !== 'line') return 0;
    const [u, v] = [lineDir(e), lineDir(is)];
    return Math.abs(Math.atan2(crs(u, v), dot(u, v)));
  });
  return Math.max(0, ...turns);
}

/** How many pairs of sides lay in one line and no longer do, and how many sides have left the line that they lay in. */
function strayed(start: SizedSketch, now: SizedSketch): { parted: number; moved: number } {
  const sides = start.entities.flatMap((e, i) => {
    const is = now.entities[i];
    return e.t === 'line' && is.t === 'line' && !e.cons && !e.proj ? [{ e, is }] : [];
  });
  const isOff = (one: LineEntity, other: LineEntity) =>
    [one.a, one.b].some(p => Math.abs(distPtLine(p, other)) > IN_LINE);
  const rows = [...groupBy(sides, ({ e }) => rowOf(e)).values()];
  const parted = rows.flatMap(row =>
    row.flatMap(({ is }, i) => row.slice(0, i).filter(one => isOff(is, one.is))),
  );
  return { parted: parted.length, moved: sides.filter(({ e, is }) => isOff(is, e)).length };
}

const IN_LINE = 1e-3;

/** The same for lines that continue each other, whichever way they run. */
function rowOf(e: LineEntity): string {
  const [x, y] = unit(lineDir(e));
  const way = x > IN_LINE || (x > -IN_LINE && y > 0) ? 1 : -1;
  return [x, y, crs([x, y], e.a)].map(v => Math.round((way * v) / IN_LINE)).join();
}

const sizesOf = ({ constraints }: SizedSketch, wanted: Values): Sizes =>
  constraints.flatMap((c, i): Sizes => {
    const to = wanted[i];
    return to === undefined || to === c.v ? [] : [[c, to]];
  });

/**
 * The largest change first: what comes later finds the outline as even as it was drawn. Else in the order in which they
 * were drawn, as most sketches get their sizes, or the other way round.
 */
function oneByOne(start: SizedSketch, wanted: Values): SizedSketch | null {
  for (const order of [largestFirst, (all: Sizes) => all, (all: Sizes) => all.toReversed()]) {
    const made = copyOf(start);
    const give = (some: Sizes) => resize(made.entities, made.constraints, new Map(some), start).ok;
    const all = sizesOf(made, wanted);
    let left = order(all);
    for (let before = Infinity; left.length && left.length < before; ) {
      before = left.length;
      left = alike(left).flatMap(some =>
        give(some) ? [] : some.length > 1 ? some.filter(one => !give([one])) : some,
      );
    }
    if (!left.length || (left.length > 1 && give(left))) return made;
    if (all.length === 1) break;
  }
  return null;
}

type Sizes = [SketchConstraint, number][];

/** Sizes that change alike change together, as the radii of all corners by their parameter. */
function alike(all: Sizes): Sizes[] {
  const groups = new Map<string, Sizes>();
  for (const one of all) {
    const [{ t, v }, to] = one;
    const name = [t, v, to].join();
    groups.set(name, [...(groups.get(name) ?? []), one]);
  }
  return [...groups.values()];
}

const largestFirst = (all: Sizes): Sizes => {
  const by = ([{ v = 0 }, to]: Sizes[0]) => Math.abs(to - v);
  return all.toSorted((one, two) => by(two) - by(one));
};

/** What came of a shape, so that it need not be worked out again to tell that nobody has drawn since. */
const madeFrom = new WeakMap<DrawnShape, string>();
const textOf = ({ entities, constraints }: SizedSketch): string => JSON.stringify([entities, constraints]);

/** The sketch as it was drawn; null where that does not lead to what it is now, because somebody has drawn since. */
function asDrawn({ drawn, ...sketch }: SizedSketch): SizedSketch | null {
  if (!drawn) return null;
  const [now, then] = [{}, drawn.sizes].map(sizes =>
    sketch.constraints.map(({ id, v }) => (Object.hasOwn(sizes, id) ? sizes[id] : v)),
  );
  const before = withPlaces(sketch, drawn, then);
  if (!before || madeFrom.get(drawn) === textOf(sketch)) return before;
  const leadsHere = (one: SizedSketch | null) => {
    const made = one && withValues(one, now);
    return !!made && looksSame(made, sketch);
  };
  if (leadsHere(before)) return before;
  // What is new has to go back with the sizes, too.
  const back = withValues(sketch, then);
  const withNew = back && withPlaces(back, drawn, then);
  return leadsHere(withNew) ? withNew : null;
}

/** Back where the curves were. What was tied or sized since may not hold there yet. */
function withPlaces(sketch: SizedSketch, { places }: DrawnShape, values: Values): SizedSketch | null {
  const before = copyOf(sketch);
  for (const e of before.entities)
    if (Object.hasOwn(places, e.id) && !setNumbers(e, places[e.id])) return null;
  for (const [i, c] of before.constraints.entries()) if (c.v !== values[i]) c.v = values[i];
  const fitted = copyOf(before);
  if (!adapt(fitted.entities, fitted.constraints).ok) return null;
  return looksSame(fitted, before) ? before : fitted;
}

function difference(start: SizedSketch, now: SizedSketch): DrawnShape | undefined {
  const moved = start.entities.filter((e, i) => !isSame(e, now.entities[i], 0));
  const sized = start.constraints.filter(({ v }, i) => v !== now.constraints[i].v);
  if (!moved.length && !sized.length) return undefined;
  return {
    places: Object.fromEntries(moved.map(e => [e.id, numbersOf(e)])),
    sizes: Object.fromEntries(sized.map(({ id, v }) => [id, v!])),
  };
}

function numbersOf(e: SketchEntity): number[] {
  const numbers: number[] = [];
  eachParam(e, (o, k) => numbers.push(o[k] ?? 0));
  return numbers;
}

const isSame = (one: SketchEntity, two: SketchEntity, within = SAME): boolean => {
  const [a, b] = [numbersOf(one), numbersOf(two)];
  return a.length === b.length && a.every((v, i) => Math.abs(v - b[i]) <= within);
};
const looksSame = (one: SizedSketch, two: SizedSketch): boolean =>
  one.entities.every((e, i) => isSame(e, two.entities[i]));

/** False where they are those of another kind of curve. */
function setNumbers(e: SketchEntity, numbers: readonly number[]): boolean {
  if (numbersOf(e).length !== numbers.length) return false;
  let i = 0;
  eachParam(e, (o, k) => {
    const to = numbers[i++];
    if ((o[k] ?? 0) !== to) o[k] = to;
  });
  return true;
}
