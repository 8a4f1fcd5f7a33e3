// Features remember the areas of the sketch that they were made from, and say so when one is open or gone.
import { areasUsed, hasLost, lostText, pickIn, pickText } from '../../engine/arrange';
import { traitsOf } from '../../engine/kernel/features/registry';
import type { FeatureRecord } from '../../engine/kernel/types';
import type { KnownAreas, ProfilePick } from '../../engine/sketchcore/types';
import { toast } from '../../ui/messages';
import { A } from '../state';

/** What the feature picks in each of its sketches. */
function picks(f: FeatureRecord): [sketch: string, pick: ProfilePick][] {
  if (!traitsOf(f.type).fromAreas || f.profileChain) return [];
  if (!f.sketches) return f.sketch ? [[f.sketch, f as ProfilePick]] : [];
  return f.sketches.map((sketch: string, i: number) => [sketch, pickIn(f, i)]);
}

/** For each feature the sketches and picks that were looked at last, and what came of it. */
const seen = new WeakMap<FeatureRecord, { what: unknown[]; text: string }>();

/** Empty while all areas are there. They are then remembered as they are now, unless a command shows a preview. */
export function lostAreas(f: FeatureRecord): string {
  if (f.suppressed) return '';
  const what = picks(f).flatMap(([id, pick]) => [A.result.sketches[id]?.arr, pickText(pick)]);
  const last = seen.get(f);
  if (last && last.what.length === what.length && last.what.every((v, i) => v === what[i])) return last.text;
  const text = compare(f);
  if (!A.cmd?.preview) seen.set(f, { what, text });
  return text;
}

function compare(f: FeatureRecord): string {
  const sketches = picks(f).map(([id, pick]) => ({ sketch: A.result.sketches[id], pick }));
  if (!sketches.length || sketches.some(({ sketch }) => !sketch)) return '';
  const before: KnownAreas[] = f.areas ?? [];
  const lost = sketches.find(({ sketch, pick }, i) => before[i] && hasLost(before[i], sketch, pick));
  if (lost) return lostText(lost.sketch);
  if (A.cmd?.preview) return '';
  const now = sketches.map(({ sketch, pick }, i) =>
    areasUsed(sketch, { ...pick, areas: before.slice(i, i + 1) }),
  );
  f.areas = now;
  if (now.some((areas, i) => before[i] && hasMerged(before[i], areas)))
    toast(`${f.name ?? f.type}: a line beside its area is gone, so it takes the whole area now`);
  return '';
}

/** Whether a curve between an area and its neighbour went just now. Once told, it is what the user wanted. */
const hasMerged = (before: KnownAreas, { names = [], used }: KnownAreas): boolean =>
  names.some(({ last }, i) => {
    const isNew = last && before.names?.[i] && !before.names[i].last;
    return isNew && (used[i]?.area ?? 0) > 1.001 * (last.area ?? Infinity);
  });
