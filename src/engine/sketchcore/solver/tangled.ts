// Tells an outline that has come to cross itself, to lie flat or to run the other way round. Its dimensions hold all the
// same: a notch may be wider than its plate, and one side of a triangle as long as the others together, as far as the
// equations know.
import { polyArea, polyLength } from '../../../base/polygon';
import { arrange } from '../../arrange';
import { buildChains } from '../chains';
import type { SketchEntity } from '../types';

/** What is thinner, in millimetres, encloses nothing. */
const FLAT = 1e-3;

/** Whether an outline that enclosed one area no longer does, or is inside out. */
export function tangled(before: SketchEntity[], now: SketchEntity[]): boolean {
  const [was, is] = [before, now].map(ents => new Map(ents.map(e => [e.id, e])));
  const enclosesOne = (ents: Map<string, SketchEntity>, ids: (string | undefined)[]) => {
    const { regions } = arrange(ids.map(id => ents.get(id!)!));
    return regions.length === 1 && regions[0].area > (FLAT * polyLength(regions[0].outer.pts)) / 2;
  };
  const after = buildChains(now);
  return buildChains(before).some(
    ({ closed, ids, pts }, i) =>
      closed &&
      ids.length > 1 &&
      ((!!after[i] && polyArea(pts) * polyArea(after[i].pts) < 0) ||
        (!enclosesOne(is, ids) && enclosesOne(was, ids))),
  );
}
