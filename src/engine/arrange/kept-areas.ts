// Whether the areas that a feature was made from are still there. One is known by a point inside it and by the
// curves around it, since either may change: a plate is moved, or gets a new side.
import type { BuiltSketch } from '../kernel/types';
import type { KnownAreas, ProfilePick, SketchRegion } from '../sketchcore/types';
import { regionHas } from './faces';
import { around, arrOf, pickText, profileIndices } from './picks';

export function areasUsed(sketch: BuiltSketch, pick: ProfilePick): KnownAreas {
  const { regions } = arrOf(sketch);
  const used = profileIndices(sketch, pick).map(i => ({ pt: regions[i].pt, around: around(regions[i]) }));
  return { pick: pickText(pick), used, curves: [...new Set(regions.flatMap(around))] };
}

/** Whether one of the areas is open or gone. Where all its curves are gone and others drawn, those are meant. */
export function hasLost({ used, curves }: KnownAreas, sketch: BuiltSketch, pick: ProfilePick): boolean {
  const { regions } = arrOf(sketch);
  const known = new Set(curves);
  const there = new Set(sketch.feature.entities.filter(e => !e.cons).map(e => e.id));
  const isSame = (region: SketchRegion, own: string[]) => {
    const ids = around(region);
    return ids.some(id => own.includes(id)) && ids.every(id => own.includes(id) || !known.has(id));
  };
  // Thousands of holes are mostly as they were.
  const unchanged = new Set(regions.map(region => around(region).join()));
  const lost = used.filter(
    ({ pt, around: own }) =>
      !unchanged.has(own.join()) &&
      !regions.some(region => (pt && regionHas(region, pt)) || isSame(region, own)),
  );
  if (!lost.length) return false;
  const isAnew = profileIndices(sketch, pick).some(i => around(regions[i]).every(id => !known.has(id)));
  return !isAnew || lost.some(area => area.around.some(id => there.has(id)));
}
