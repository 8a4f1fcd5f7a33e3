// Tells an outline that has come to cross itself. Its dimensions hold all the same: a notch may be wider than
// its plate, as far as the equations know.
import { arrange } from '../../arrange';
import { buildChains } from '../chains';
import type { SketchEntity } from '../types';

/** Whether an outline that enclosed one area no longer does. */
export function tangled(before: SketchEntity[], after: SketchEntity[]): boolean {
  const [was, is] = [before, after].map(ents => new Map(ents.map(e => [e.id, e])));
  const areas = (ents: Map<string, SketchEntity>, ids: (string | undefined)[]) =>
    arrange(ids.map(id => ents.get(id!)!)).regions.length;
  return buildChains(before).some(
    ({ closed, ids }) => closed && ids.length > 1 && areas(was, ids) === 1 && areas(is, ids) !== 1,
  );
}
