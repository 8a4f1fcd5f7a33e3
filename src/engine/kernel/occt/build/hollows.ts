// Where a hollow touches the outer skin from within, the kernel may lose it or miss it. So it is kept aside, or made anew.
import type { KernelShape } from '../../types';
import { detached } from './detached';
import { distanceTo, roughSize } from '../measure';
import { compound, cornerPlaces, edgesOf, facesOf, isKind, partsOf, solidsOf } from '../shape';
import { giveOrigins, isNamed, nameNew, originsOf } from '../names';
import { solidOf } from './sewing';

const TOUCH = 1e-6; // millimetres

/** Changes a shape at some of its edges, and puts back the hollows that have none of them. */
export function besideHollows<T extends { edge: KernelShape }>(
  shape: KernelShape,
  places: readonly T[],
  change: (solid: KernelShape, places: readonly T[]) => KernelShape,
): KernelShape {
  const solids = isKind(shape, 'solid') ? [shape] : solidsOf(shape);
  const chosen = new Set(places.map(({ edge }) => edge));
  if (!solids.some(solid => idleIn(solid, chosen).length)) return change(shape, places);
  const changed = solids.map(solid => {
    const own = new Set(edgesOf(solid));
    const here = places.filter(({ edge }) => own.has(edge));
    if (!here.length) return solid;
    const idle = idleIn(solid, chosen);
    if (!idle.length) return change(solid, here);
    const rest = partsOf(solid, 'shell').filter(shell => !idle.includes(shell));
    const made = change(solidOf(rest), here);
    // One that lay wholly in what was cut off is gone.
    const left = idle.filter(hollow => distanceTo(made, cornerPlaces(hollow)[0]) < TOUCH);
    return solidOf([...partsOf(made, 'shell'), ...left]);
  });
  return changed.length > 1 ? compound(changed) : changed[0];
}

const idleIn = (solid: KernelShape, chosen: ReadonlySet<KernelShape>): KernelShape[] =>
  hollowsIn(solid).filter(hollow => !edgesOf(hollow).some(edge => chosen.has(edge)));

/** The skins around what a solid encloses. */
export function hollowsIn(solid: KernelShape): readonly KernelShape[] {
  const shells = partsOf(solid, 'shell');
  if (shells.length < 2) return [];
  const outer = shells.reduce((a, b) => (roughSize(b) > roughSize(a) ? b : a));
  return shells.filter(shell => shell !== outer);
}

/** A solid without its hollows, and what would fill each of them. */
export function filledUp(solid: KernelShape): { full: KernelShape; cores: KernelShape[] } {
  const hollows = hollowsIn(solid);
  nameNew(solid);
  const cores = hollows.map(hollow => {
    const core = solidOf([hollow]);
    const before = facesOf(hollow);
    for (const [i, face] of facesOf(core).entries())
      if (!isNamed(face) && isNamed(before[i])) giveOrigins(face, originsOf(before[i]));
    // The outer skin may still have the line at which they touch: they must not share it.
    return detached(core);
  });
  return { full: solidOf(partsOf(solid, 'shell').filter(shell => !hollows.includes(shell))), cores };
}
