// The holes that Hole Recognition left out of an operation. Each is found again by the names of its wall, else by its
// place, so that its depth and diameter may change and the part may grow.
import { DRILL_MATCH, isDrilling } from '../cycles';
import { toolOf } from '../tools';
import type { CamOperation, LeftOutHole, MachiningContext, RecognizedHole } from '../types';
import { groupKey, openHoles, sameAxis, storedKeys } from './holes';

const SAME_SIZE = 0.005;

const onAxisOf = (at: { x: number; y: number }, holes: RecognizedHole[]) =>
  holes.filter(hole => sameAxis(at, hole)).sort((a, b) => a.dia - b.dia || a.top - b.top);

export function placeOf(hole: RecognizedHole, holes: RecognizedHole[]): LeftOutHole {
  const stack = onAxisOf(hole, holes);
  const { x, y, dia, names = [] } = hole;
  return { x, y, dia, names, among: [stack.indexOf(hole), stack.length], group: groupKey(hole) };
}

/** "f2.h1#3.0" is a face of a tool that had three; with a counterbore it has others. */
const makerOf = (name: string): string => name.replace(/#[^@]*/, '');

/** Several may have the same names: then it is the nearest that no other took. */
function find(left: LeftOutHole, holes: RecognizedHole[], taken: Set<RecognizedHole>) {
  const off = ({ x, y, dia }: RecognizedHole) =>
    Math.hypot(x - left.x, y - left.y) + 1e-3 * Math.abs(dia - left.dia);
  const named = holes.filter(hole => !taken.has(hole) && hole.names?.some(name => left.names.includes(name)));
  if (named.length) return named.reduce((a, b) => (off(b) < off(a) ? b : a));
  const makers = left.names.map(makerOf);
  const [first, ...more] = holes.filter(({ names }) => names?.some(name => makers.includes(makerOf(name))));
  const isKnown = first && more.every(hole => sameAxis(first, hole));
  const stack = onAxisOf(isKnown ? first : left, holes);
  const [place, count] = left.among;
  if (stack.length === count) return stack[place];
  // A counterbore came or went.
  const apart = ({ dia }: RecognizedHole) => Math.abs(dia - left.dia);
  const [nearest] = stack.toSorted((a, b) => apart(a) - apart(b));
  return nearest && apart(nearest) < (isKnown ? left.dia / 4 : SAME_SIZE) ? nearest : undefined;
}

/** `lost` are those that are no longer found. */
export function leftOutOf({ skipHoles = [] }: CamOperation, ctx: MachiningContext) {
  const holes = openHoles(ctx);
  const [taken, out] = [new Set<RecognizedHole>(), new Set<RecognizedHole>()];
  const unticked: { hole: RecognizedHole; count: number }[] = [];
  const lost: LeftOutHole[] = [];
  for (const left of skipHoles) {
    if (typeof left === 'string') {
      for (const hole of holes) if (storedKeys(hole).includes(left)) out.add(hole);
      continue;
    }
    const hole = find(left, holes, taken);
    if (!hole) {
      lost.push(left);
      continue;
    }
    taken.add(hole);
    if (!left.drill) unticked.push({ hole, count: left.among[1] });
    if (!left.drill || Math.abs(hole.dia - left.drill) < DRILL_MATCH) out.add(hole);
  }
  // Where nothing on an axis was to be made, a counterbore that came later is not made either.
  for (const { hole, count } of unticked)
    if (unticked.filter(one => sameAxis(one.hole, hole)).length >= count)
      for (const other of holes) if (sameAxis(other, hole)) out.add(other);
  return { out, lost };
}

/** Operations of older designs, which only know the sizes of what they leave out, get the places here. */
export function keepPlaces(ctx: MachiningContext): void {
  const old = ctx.setup.ops.filter(({ skipHoles }) => skipHoles?.some(left => typeof left === 'string'));
  if (!old.length) return;
  const holes = openHoles(ctx);
  const drills = ctx.setup.ops.filter(isDrilling);
  const drillFor = (hole: RecognizedHole, keys: string[]) =>
    drills
      .filter(({ skipHoles }) => !skipHoles?.some(left => keys.includes(left as string)))
      .map(op => toolOf(op, ctx.tools)?.dia)
      .find(dia => dia && Math.abs(dia - hole.dia) < DRILL_MATCH);
  const places = old.map(({ skipHoles }) =>
    skipHoles!.flatMap(left => {
      const found = holes.filter(hole => storedKeys(hole).includes(left as string));
      if (!found.length) return left;
      return found.map(hole => ({ ...placeOf(hole, holes), drill: drillFor(hole, storedKeys(hole)) }));
    }),
  );
  for (const [i, op] of old.entries()) op.skipHoles = places[i];
}
