// What has become of outlines since the last build, where nothing was picked: the user is told, as all follows the sketch.
import { groupBy } from '../../../base/maps';
import type { Vec2 } from '../../../base/vec';
import type { Nest } from '../../sketchcore/types';
import { paramOn } from '../areas/crossings';
import { regionHas } from '../areas/faces';
import { hostsOf, namesOf, nestAnew, type Nested, nested } from './nests';
import { pointAt } from '../areas/sources';
import type { Arrangement } from '../areas/types';

/**
 * An outline has become a hole, or solid, as it has come to lie in another, or that was drawn around it. Or one is open:
 * a hole is filled, or what was solid is gone.
 */
export type Turn = 'hole' | 'solid' | 'filled' | 'gone';

export function turnedInto(before: Arrangement, now: Arrangement, nests: Nest[]): Turn | undefined {
  const all = nested(now, nests);
  const others = turned(all);
  const open = [...nests.keys()].filter(nest => all.levels[nest] === undefined);
  if (!others.length && !open.length) return undefined;
  const old = nestAnew(before, nests);
  const known = turned(old);
  const fresh = others.filter(nest => !known.includes(nest));
  if (fresh.length) return fresh.some(nest => all.levels[nest] % 2) ? 'hole' : 'solid';
  return opened(
    old,
    all,
    open.filter(nest => old.levels[nest] !== undefined),
  );
}

/** Nests that were solid and lie in others as holes, or the other way round. */
const turned = ({ nests, levels }: Nested): number[] =>
  levels.flatMap((level, i) => ((level + hostsOf(nests, i).length) % 2 ? i : []));

/** What came of outlines that enclose nothing any more. One that was deleted whole is not missed. */
function opened(old: Nested, now: Nested, open: number[]): Turn | undefined {
  if (!open.length) return undefined;
  const curves = groupBy(old.arr.src, (_, s) => namesOf(old.arr)[s]);
  const there = new Set(namesOf(now.arr));
  const added = now.arr.src.filter(({ closed }, s) => !closed && !curves.has(namesOf(now.arr)[s]));
  /** A curve that was trimmed is another now, which is open, and lies where it lay. */
  const isLeft = (name: string) =>
    there.has(name) ||
    added.some(s => curves.get(name)?.some(curve => paramOn(curve, pointAt(s, s.T / 2)) >= 0));
  const isSolidAt = (p: Vec2) =>
    now.arr.regions.some((region, i) => now.depths[i] % 2 === 0 && regionHas(region, p));
  for (const nest of open) {
    const [, ...names] = now.nests[nest];
    if (!names.some(isLeft)) continue;
    for (const [i, { pt }] of old.arr.regions.entries()) {
      const wasSolid = old.depths[i] % 2 === 0;
      if (pt && old.owners[i] === nest && isSolidAt(pt) !== wasSolid) return wasSolid ? 'gone' : 'filled';
    }
  }
  return undefined;
}
