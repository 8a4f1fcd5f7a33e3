// Solids hollowed out. Each wall comes from a list of ways: `ways/ways.ts` for a wall on one side of the skin, `ways/both-sides.ts`
// for one on both.
import type { KernelShape } from '../../types';
import { fuse } from '../boolean';
import { attempt } from '../runtime';
import { facesOf, goThrough, solidsOf } from '../shape';
import { hollowQuilt, isQuilt } from './carved/patch-wall';
import type { Reach } from './proof/proof';
import { provenWall } from './rebuilt/rebuilt';
import { wholeAtSteps } from './set-back';
import type { Asked } from './ways/asked';
import { wallOnBothSides } from './ways/both-sides';
import { isFineMesh, wallOfMesh } from './ways/fine-mesh';
import { wallInAnyWay, wallInPlainWays } from './ways/ways';

/**
 * Leaves a wall and opens the given faces of a solid; without any it stays closed. A positive wall grows inwards. It is looked for
 * in the plain ways alone, as is enough for simple solids and for parts of others.
 */
export const shell = (solid: KernelShape, open: readonly KernelShape[], wall: number): KernelShape => {
  const reach = { inwards: Math.max(wall, 0), outwards: Math.max(-wall, 0) };
  return isQuilt(solid) ? hollowQuilt(solid, open, reach) : wallInPlainWays(askedFor({ solid, open, reach }));
};

export interface WallTask {
  solid: KernelShape;
  open: readonly KernelShape[];
  reach: Reach;
  sharpened?: Asked['sharpened'];
  /** Whether a fine mesh goes a way of its own first. */
  isQuick?: boolean;
}

/** The same in any way there is, also for several solids, and for walls that grow both ways. */
export function walled(task: WallTask): KernelShape {
  const { solid, open, reach } = task;
  goThrough(solid);
  const solids = solidsOf(solid);
  if (solids.length > 1)
    return fuse(
      solids.map(one => {
        const own = open.filter(face => facesOf(one).includes(face));
        return own.length || !open.length ? walled({ ...task, solid: one, open: own }) : one;
      }),
    );
  if (isQuilt(solid)) return hollowQuilt(solid, open, reach);
  const quick = task.isQuick && isFineMesh(solid) && wallOfMesh(solid, open, reach);
  if (quick) return quick;
  if (reach.inwards && reach.outwards)
    return wallOnBothSides({
      solid,
      open,
      reach,
      rebuilt: once(() => provenWall(solid, open, reach)),
      halves: once(() => attempt(() => [{ ...reach, outwards: 0 }, { ...reach, inwards: 0 }].map(side => walled({ ...task, reach: side })))), // biome-ignore format: one line
    });
  const made = wallInAnyWay(askedFor(task));
  const withFewer = (fewer: KernelShape[]) => wallInAnyWay(askedFor({ ...task, open: fewer }));
  return reach.inwards ? wholeAtSteps(solid, open, reach.inwards, made, withFewer) : made;
}

function askedFor(task: WallTask): Asked {
  const { solid, open, reach } = task;
  const wall = reach.inwards - reach.outwards;
  return {
    ...task,
    wall,
    rebuilt: once(() => provenWall(solid, open, reach)),
    withFewer: fewer => walled({ ...task, open: fewer }),
    behind: (other, ends) => shell(other, ends, wall),
  };
}

/** What `make` gives, asked only where it is needed, and no second time. */
function once<T>(make: () => T): () => T {
  let made: { value: T } | undefined;
  return () => (made ??= { value: make() }).value;
}
