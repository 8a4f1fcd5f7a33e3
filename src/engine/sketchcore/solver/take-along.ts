// Curves of the model that are projected again lie elsewhere at once. What is tied to them goes with them in steps, so
// that it stays on its side: an offset inside a rim would else be found outside a smaller one.
import { normAng } from '../../../base/vec2';
import { paramSlots } from '../points';
import { type TiedPart, tiedTo } from '../tied';
import type { SketchConstraint, SketchEntity } from '../types';
import { adapt } from './adapt';
import { changesSides } from './sides';

/** Of the way. The first step is all of it, and each that fails is halved. */
const SHORTEST = 1 / 4096;

/** `were` are curves as they lay before, of the same names. False where the rest cannot go with them: it stays. */
export function takeAlong(ents: SketchEntity[], cons: SketchConstraint[], were: SketchEntity[]): boolean {
  const moves = were.flatMap(was => {
    const e = ents.find(({ id }) => id === was.id);
    return e ? [{ e, was, is: structuredClone(e) }] : [];
  });
  const goTo = (share: number) => {
    for (const { e, was, is } of moves)
      Object.assign(e, share < 1 ? between(was, is, share) : structuredClone(is));
  };
  const part = tiedToAny(new Set(moves.map(({ e }) => e.id)), ents, cons);
  if (!part.ents.length) return true;
  const first = structuredClone(part.ents);
  const carry = withOffsets(moves.map(({ e }) => e), part); // biome-ignore format: a call
  goTo(0);
  let reached = 0;
  for (let step = 1; reached < 1 && step >= SHORTEST; ) {
    const next = Math.min(reached + step, 1);
    const follows = settles(part, () => carry(() => goTo(next)));
    if (follows) reached = next;
    else goTo(reached);
    step *= follows ? 2 : 1 / 2;
  }
  if (reached < 1) putBack(part.ents, first);
  goTo(1);
  return reached === 1;
}

function tiedToAny(ids: Set<string>, ents: SketchEntity[], cons: SketchConstraint[]): TiedPart {
  const ties = cons.filter(({ off, refs }) => !off && refs.some(({ e }) => ids.has(e)));
  return tiedTo(ties.flatMap(({ refs }) => refs.map(({ e }) => e)), ents, cons); // biome-ignore format: a call
}

/** Offsets go as their sources go from the start: they lie so near that they could only follow in many small steps. */
function withOffsets(moved: SketchEntity[], { ents, cons }: TiedPart): (move: () => void) => void {
  const pairs = cons.flatMap(({ t, off, refs }) =>
    refs.flatMap((ref, i) => {
      const from = t === 'offset' && !off && i % 2 ? moved.find(({ id }) => id === ref.e) : undefined;
      const copy = from && ents.find(({ id }) => id === refs[i - 1].e);
      return copy && copy.t === from.t ? [{ copy, from }] : [];
    }),
  );
  const numbersOf = (e: SketchEntity) => paramSlots(e).map(({ o, k }) => o[k]);
  return move => {
    const beside = pairs.map(({ copy, from }) => {
      const source = numbersOf(from);
      return numbersOf(copy).map((v, i) => v - source[i]);
    });
    move();
    // Lines that meet may share their points: each gets its place, and is not pushed there.
    const places = pairs.map(({ from }, n) => numbersOf(from).map((v, i) => v + beside[n][i]));
    for (const [n, { copy }] of pairs.entries())
      for (const [i, { o, k }] of paramSlots(copy).entries()) o[k] = places[n][i];
  };
}

/** False where it would lie otherwise than before: then it is left as it was. */
function settles({ ents, anchors, cons }: TiedPart, move: () => void): boolean {
  const all = [...ents, ...anchors];
  const before = structuredClone(all);
  move();
  if (adapt(all, cons).ok && !changesSides(before, all, cons)) return true;
  putBack(ents, before);
  return false;
}

function putBack(ents: SketchEntity[], before: SketchEntity[]): void {
  for (const [i, e] of ents.entries()) Object.assign(e, before[i]);
}

/** An arc that is turned goes the short way round. */
function between(was: SketchEntity, is: SketchEntity, share: number): SketchEntity {
  const e = structuredClone(is);
  const [from, to] = [paramSlots(was), paramSlots(e)];
  if (from.length !== to.length) return e;
  to.forEach(({ o, k }, i) => {
    const start = from[i].o[from[i].k];
    const way = o[k] - start;
    const isAngle = k === 'a0' || k === 'a1';
    o[k] = start + share * (isAngle ? normAng(way + Math.PI) - Math.PI : way);
  });
  return e;
}
