// Which constraints refuse another one, or a new size.
import { eachParam } from '../points';
import { tiedTo } from '../tied';
import type { SketchConstraint, SketchEntity } from '../types';
import { adapt } from './adapt';
import { redundant } from './freedom';
import { meetings } from './meetings';
import { resize } from './resize';

const MOST = 4;
/** How many constraints are tried one by one, and how many curves that may take. */
const MOST_TRIED = 12;
const MOST_SOLVED = 600;

/**
 * The fewest constraints without which `wanted` could be (its size is `to`, if it is a dimension). Where dimensions
 * and others stand in the way together, it names the dimensions. Empty where no constraint is to blame.
 */
export function inTheWay(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  wanted: SketchConstraint,
  to?: number,
): SketchConstraint[] {
  const own = cons.filter(c => c !== wanted && !c.off);
  const rest = to === undefined ? own : [...meetings(ents, own), ...own];
  const curves = wanted.refs.map(ref => ref.e);
  const tied = tiedTo(curves, ents, rest);
  const part = [...tied.ents, ...tied.anchors];
  const sized = (c: SketchConstraint) => c.v !== undefined;
  const [others, sizes] = [tied.cons.filter(c => !sized(c)), tied.cons.filter(sized)];
  const follows = (from: SketchConstraint[]) => redundant(part, from, wanted);
  if (!follows([]) && follows(tied.cons)) {
    const found: SketchConstraint[] = [];
    let left = [...others, ...sizes];
    while (found.length < MOST && follows(left)) {
      const last = firstThat(left.length, n => follows(left.slice(0, n + 1)));
      found.push(left[last]);
      left = left.filter((_, i) => i !== last);
    }
    return found.filter(c => own.includes(c));
  }
  // It could have another size, or says nothing about small movements.
  const isAlone = (c: SketchConstraint) => {
    const left = tied.cons.filter(other => other !== c);
    if (to === undefined) return adapt(shaken(part), [...left, wanted]).ok;
    const dim = { ...wanted };
    return resize(structuredClone(part), [...left, dim], new Map([[dim, to]])).ok;
  };
  // An offset may have no room for its copies left.
  const offsetsFirst = others.toSorted((a, b) => Number(b.t === 'offset') - Number(a.t === 'offset'));
  const one = [...sizes, ...offsetsFirst]
    .slice(0, Math.min(MOST_TRIED, MOST_SOLVED / part.length))
    .find(isAlone);
  return one ? [one] : [];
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
  const moved = structuredClone(ents);
  let i = 0;
  for (const e of moved)
    if (!e.proj)
      eachParam(e, (o, k) => {
        o[k] = (o[k] ?? 0) + 0.01 * Math.sin(++i * 7);
      });
  return moved;
}
