// Holes that came after Hole Recognition, or have another size since, and that no operation makes.
import { roundTo } from '../../../base/numbers';
import { isTurning, type OpKind } from '../kinds';
import { toolOf } from '../tools';
import type { CamOperation, MachiningContext, RecognizedHole } from '../types';
import { sameAxis } from './holes';
import { chosenHoles, madeHoles } from './made-holes';

/** These also cut the holes into which their tool goes. */
const MILLING = new Set<OpKind>([
  ...(['pocket2d', 'adaptive2d', 'contour2d', 'slot', 'profile2d'] as const),
  ...(['adaptive', 'pocket3d', 'contour3d', 'mclearing', 'mcontour'] as const),
]);

/** One operation tells it for its setup. */
export const tellsUnmade = (op: CamOperation, { setup }: Pick<MachiningContext, 'setup'>): boolean =>
  setup.ops.find(({ skipHoles, suppressed }) => skipHoles && !suppressed)?.id === op.id &&
  !setup.ops.some(({ type }) => isTurning(type));

export function unmadeWarning(op: CamOperation, ctx: MachiningContext): string | undefined {
  if (!tellsUnmade(op, ctx)) return undefined;
  const made = madeHoles(ctx);
  const mills = ctx.setup.ops
    .filter(({ type, suppressed }) => MILLING.has(type) && !suppressed)
    .map(one => toolOf(one, ctx.tools)?.dia ?? 0);
  const isMade = (hole: RecognizedHole) =>
    mills.some(dia => dia < hole.dia) ||
    made.some(one => one === hole || (sameAxis(one, hole) && one.dia === hole.dia));
  const sizes = new Set(
    chosenHoles(op, ctx)
      .filter(hole => !isMade(hole))
      .map(({ dia }) => `Ø${roundTo(dia, 2)}`),
  );
  if (!sizes.size) return undefined;
  return `No operation makes the holes of ${[...sizes].join(', ')} mm: run Hole Recognition again, and tick only those`;
}
