// The bore of a turned part, and the hole that a smaller drill makes for it.
import { roundTo } from '../../../base/numbers';
import { inBore } from '../../turning';
import { BORE } from '../../turning/profile';
import { DRILL_MATCH, isDrilling } from '../cycles';
import { before, onLathe } from '../order';
import { toolOf } from '../tools';
import type { CamTool, MachiningContext, RecognizedHole } from '../types';

interface Pilot extends RecognizedHole {
  /** The narrowest width of the bore that it is drilled into. */
  bore: number;
}

/** The hole on the axis of a round part, as deep as a drill of this size gets without touching its wall. */
export function pilotHole(ctx: MachiningContext, dia: number): Pilot | null {
  if (!onLathe(ctx.setup)) return null;
  const { P, cx, cy, round } = ctx.latheProfile();
  const top = P.at(-1);
  const narrow = P.findLastIndex(station => 2 * station[BORE] < dia - 1e-3);
  if (!round || !top || narrow === P.length - 1) return null;
  const bore = 2 * Math.min(...P.slice(narrow + 1).map(station => station[BORE]));
  return { x: cx, y: cy, dia, top: top[0], bottom: P[narrow + 1][0], through: narrow < 0, bore };
}

/** A hole that has been made wider since is no bore to be turned, where there is a drill for it. */
export function unboredWarning({ dia, bore }: Pilot, { setup, tools }: MachiningContext): string | undefined {
  const suits = (tool: CamTool) => tool.type === 'drill' && Math.abs(tool.dia - bore) < DRILL_MATCH;
  const isBored = setup.ops.some(op => inBore(op) && !op.suppressed);
  if (bore - dia < DRILL_MATCH || isBored || !tools.some(suits)) return undefined;
  return `The hole is Ø${roundTo(bore, 2)} mm, and this drills Ø${roundTo(dia, 2)} mm: choose the drill of its size`;
}

/** The widest hole that was drilled on the axis before an operation; 0 for none. */
export function drilledBefore(id: string, ctx: MachiningContext): number {
  const drills = before(id, ctx.setup).filter(isDrilling);
  const sizes = drills.map(drill => toolOf(drill, ctx.tools)?.dia ?? 0);
  return Math.max(0, ...sizes.filter(dia => pilotHole(ctx, dia)));
}
