// Which constraints refuse another one, or a new size.
import { eachParam } from '../points';
import { tiedTo } from '../tied';
import type { SketchConstraint, SketchEntity } from '../types';
import { adapt } from './adapt';
import { redundant } from './freedom';
import { resize } from './resize';

/** More than this is not tried one by one. */
const MOST = 200;
const MOST_TRIED = 12;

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
  const rest = cons.filter(c => c !== wanted && !c.off);
  const curves = wanted.refs.map(ref => ref.e);
  const tied = tiedTo(curves, ents, rest);
  const part = [...tied.ents, ...tied.anchors];
  const sized = (c: SketchConstraint) => c.v !== undefined;
  const [others, sizes] = [tied.cons.filter(c => !sized(c)), tied.cons.filter(sized)];
  if (tied.cons.length <= MOST && redundant(part, tied.cons, wanted) && !redundant(part, [], wanted)) {
    const fine: SketchConstraint[] = [];
    return [...others, ...sizes].filter(c => {
      const follows = redundant(part, [...fine, c], wanted);
      if (!follows) fine.push(c);
      return follows;
    });
  }
  // It could have another size, or says nothing about small movements.
  const isAlone = (c: SketchConstraint) => {
    const left = tied.cons.filter(other => other !== c);
    if (to === undefined) return adapt(shaken(part), [...left, wanted]).ok;
    const dim = { ...wanted };
    return resize(structuredClone(part), [...left, dim], new Map([[dim, to]])).ok;
  };
  const one = [...sizes, ...others].slice(0, MOST_TRIED).find(isAlone);
  return one ? [one] : [];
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
