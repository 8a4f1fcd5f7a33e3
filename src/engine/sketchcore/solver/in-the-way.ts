// Which constraints refuse another one, or a new size: those without which it could be.
import { toRadians } from '../../../base/numbers';
import { plainCopy } from '../../../base/plain-copy';
import { eachParam } from '../points';
import { tiedTo } from '../tied';
import type { SketchConstraint, SketchEntity } from '../types';
import { adapt } from './adapt';
import { redundant } from './freedom';
import { meetings } from './meetings';
import { residuals } from './residuals';
import { resize } from './resize';
import { solve } from './solve';
import { tangled } from './tangled';
import { turnedOver } from './turned-over';

/** How many curves all trials may move together: those that take a new size with care, and those that only solve. */
const MOST_RESIZED = 60;
const MOST_SOLVED = 1500;
/** Nobody looks through a longer list. */
const MANY = 5;
/** Solving leaves smaller differences in what holds. */
const SAME = 1e-4;

interface Asked {
  part: SketchEntity[];
  /** All that hold there, without the wanted one. */
  cons: SketchConstraint[];
  /** The curves with the wanted one, but without some of the others; null where that cannot be. */
  shapeWithout: (some: SketchConstraint[]) => SketchEntity[] | null;
}

/**
 * The fewest constraints without which `wanted` could be (its size is `to`, if it is a dimension). Empty where none is
 * found, or where it could not be without any of them either.
 */
export function inTheWay(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  wanted: SketchConstraint,
  to?: number,
): SketchConstraint[] {
  const own = cons.filter(c => !c.off);
  const curves = wanted.refs.map(ref => ref.e);
  const tied = tiedTo(curves, ents, to === undefined ? own : [...own, ...meetings(ents, own)]);
  const part = [...tied.ents, ...tied.anchors];
  const asked: Asked = {
    part,
    cons: tied.cons.filter(c => c !== wanted),
    shapeWithout(some) {
      const left = tied.cons.filter(c => !some.includes(c));
      return to === undefined ? withOneMore(part, left, wanted) : withSize(part, left, wanted, to);
    },
  };
  const isSize = (c: SketchConstraint) => c.v !== undefined;
  const [ties, sizes] = [asked.cons.filter(c => !isSize(c)), asked.cons.filter(isSize)];
  const held = whatHolds(part, ties, wanted);
  const free = asked.shapeWithout([...held, ...sizes]);
  const found = free
    ? [...held, ...sizesInTheWay(asked, held, free, sizes, { ...wanted, v: to ?? wanted.v })]
    : alone(asked, wanted);
  return found.filter(c => own.includes(c));
}

function withOneMore(
  part: SketchEntity[],
  cons: SketchConstraint[],
  wanted: SketchConstraint,
): SketchEntity[] | null {
  const shape = shaken(part);
  return adapt(shape, [...cons, wanted]).ok ? shape : null;
}

function withSize(
  part: SketchEntity[],
  cons: SketchConstraint[],
  wanted: SketchConstraint,
  to: number,
): SketchEntity[] | null {
  const [shape, dim] = [plainCopy(part), { ...wanted }];
  const all = cons.map(c => (c === wanted ? dim : c));
  return resize(shape, all, new Map([[dim, to]])).ok ? shape : null;
}

/** Those without which the wanted one no longer follows from the rest. */
function whatHolds(
  part: SketchEntity[],
  ties: SketchConstraint[],
  wanted: SketchConstraint,
): SketchConstraint[] {
  const follows = (from: SketchConstraint[]) => redundant(part, from, wanted);
  const found: SketchConstraint[] = [];
  if (follows([])) return found; // it says nothing about small movements
  for (let left = ties; found.length < MANY && follows(left); ) {
    const last = firstThat(left.length, n => follows(left.slice(0, n + 1)));
    found.push(left[last]);
    left = left.filter((_, i) => i !== last);
  }
  return found;
}

/** One without which it could be, as far as a few trials tell. */
function alone({ part, cons, shapeWithout }: Asked, wanted: SketchConstraint): SketchConstraint[] {
  const isAbout = ({ refs }: SketchConstraint) => refs.every(({ e }) => wanted.refs.some(ref => ref.e === e));
  // An offset may have no room for its copies left.
  const isLikely = (c: SketchConstraint) =>
    c.t === 'offset' || (wanted.v === undefined ? isAbout(c) : c.v !== undefined);
  const one = cons
    .toSorted((a, b) => Number(isLikely(b)) - Number(isLikely(a)))
    .slice(0, MOST_RESIZED / part.length)
    .find(c => shapeWithout([c]));
  return one ? [one] : [];
}

/** `free`: the shape that the curves would take without any of the sizes. Those that hold there are not to blame. */
function sizesInTheWay(
  { part, cons, shapeWithout }: Asked,
  held: SketchConstraint[],
  free: SketchEntity[],
  sizes: SketchConstraint[],
  wanted: SketchConstraint,
): SketchConstraint[] {
  const off = new Map(sizes.map(c => [c, Math.max(0, ...residuals(free, [c]).map(Math.abs))]));
  const change = (c: SketchConstraint) => off.get(c)! / (c.t === 'angle' ? toRadians(c.v!) : c.v!);
  // Who deletes one wants the rest to stay: the length of a leg goes before its width.
  const gave = sizes.filter(c => off.get(c)! > SAME).toSorted((a, b) => change(a) - change(b));
  if (gave.length < 2) return gave;
  const isEnough = (some: SketchConstraint[]) => !!shapeWithout([...held, ...some]);
  /** Much quicker, but it knows only the nearest shape. */
  const seemsEnough = (some: SketchConstraint[]) => {
    const shape = plainCopy(free);
    const left = [...cons.filter(c => !held.includes(c) && !some.includes(c)), wanted];
    return solve(shape, left, null, 15).ok && !turnedOver(part, shape, left) && !tangled(part, shape);
  };
  const others = sizes.filter(c => !gave.includes(c));
  const likely = [...gave, ...others].slice(0, MOST_SOLVED / part.length).filter(c => seemsEnough([c]));
  const one = [...likely, ...gave.slice(0, MOST_RESIZED / part.length)].find(c => isEnough([c]));
  if (one) return [one];
  const few = fewest(gave, seemsEnough);
  return few && isEnough(few) ? few : gave;
}

/** Of what is enough together, as few as are needed, and rather the first. Null where those are many. */
function fewest<T>(all: T[], isEnough: (some: T[]) => boolean): T[] | null {
  const needed: T[] = [];
  for (let rest = all; rest.length && !isEnough(needed); ) {
    if (needed.length === MANY) return null;
    const last = firstThat(rest.length, n => isEnough([...needed, ...rest.slice(0, n + 1)]));
    needed.push(rest[last]);
    rest = rest.slice(0, last);
  }
  return needed;
}

/** The first number below `count` that a test is true for, as it is for all after it. */
function firstThat(count: number, test: (n: number) => boolean): number {
  let [from, to] = [0, count - 1];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (test(middle)) to = middle;
    else from = middle + 1;
  }
  return from;
}

/** Lines that stand square say nothing about how they could become parallel; a little aside they do. */
function shaken(ents: SketchEntity[]): SketchEntity[] {
  const moved = plainCopy(ents);
  let i = 0;
  for (const e of moved)
    if (!e.proj)
      eachParam(e, (o, k) => {
        o[k] = (o[k] ?? 0) + 0.01 * Math.sin(++i * 7);
      });
  return moved;
}
