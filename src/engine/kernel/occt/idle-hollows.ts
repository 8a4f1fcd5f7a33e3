// Where a hollow touches the outer skin from within, the kernel drops it while it rounds or cuts off edges elsewhere. So
// hollows without such an edge are kept aside.
import type { KernelShape } from '../types';
import { distanceTo } from './distance';
import { cornerPlaces } from './edges';
import { roughSize } from './measure';
import { solidOf } from './sewing';
import { compound, edgesOf, isKind, partsOf, solidsOf } from './topology';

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

function idleIn(solid: KernelShape, chosen: ReadonlySet<KernelShape>): KernelShape[] {
  const shells = partsOf(solid, 'shell');
  if (shells.length < 2) return [];
  const outer = shells.reduce((a, b) => (roughSize(b) > roughSize(a) ? b : a));
  return shells.filter(shell => shell !== outer && !edgesOf(shell).some(edge => chosen.has(edge)));
}
