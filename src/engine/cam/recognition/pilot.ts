// The bore of a turned part, and the hole that a smaller drill makes for it.
import { BORE } from '../../turning/profile';
import { isDrilling } from '../cycles';
import { before, onLathe } from '../order';
import { toolOf } from '../tools';
import type { MachiningContext, RecognizedHole } from '../types';

/** The hole on the axis of a round part, as deep as a drill of this size gets without touching its wall. */
export function pilotHole(ctx: MachiningContext, dia: number): RecognizedHole | null {
  if (!onLathe(ctx.setup)) return null;
  const { P, cx, cy, round } = ctx.latheProfile();
  const top = P.at(-1);
  const narrow = P.findLastIndex(station => 2 * station[BORE] < dia - 1e-3);
  if (!round || !top || narrow === P.length - 1) return null;
  return { x: cx, y: cy, dia, top: top[0], bottom: P[narrow + 1][0], through: narrow < 0 };
}

/** The widest hole that was drilled on the axis before an operation; 0 for none. */
export function drilledBefore(id: string, ctx: MachiningContext): number {
  const drills = before(id, ctx.setup).filter(isDrilling);
  const sizes = drills.map(drill => toolOf(drill, ctx.tools)?.dia ?? 0);
  return Math.max(0, ...sizes.filter(dia => pilotHole(ctx, dia)));
}
