// Which holes an operation makes. Others leave those alone.
import { cycleOf, DRILL_MATCH, taps } from '../cycles';
import { positive } from '../path';
import { toolOf } from '../tools';
import type { CamOperation, CamTool, MachiningContext, RecognizedHole } from '../types';
import { openHoles } from './holes';
import { leftOutOf } from './left-out';

export function chosenHoles(op: CamOperation, ctx: MachiningContext): RecognizedHole[] {
  const { out } = leftOutOf(op, ctx);
  return openHoles(ctx).filter(hole => !out.has(hole));
}

export const threadPitch = (op: CamOperation, tool: CamTool): number =>
  taps(cycleOf(op).mode) ? positive(op.pitch, positive(tool.pitch, 1)) : 0;

export function drilledHoles(op: CamOperation, tool: CamTool, ctx: MachiningContext): RecognizedHole[] {
  const pitch = threadPitch(op, tool);
  const fits = ({ dia }: RecognizedHole) =>
    pitch
      ? dia <= tool.dia - 0.4 * pitch + 1e-9 && dia > 0.7 * tool.dia
      : Math.abs(dia - tool.dia) < DRILL_MATCH;
  return op.holes ?? chosenHoles(op, ctx).filter(fits);
}

/** Less room than this leaves nothing to circle in. */
export const ROOM = 0.05;

export const milledHoles = (op: CamOperation, tool: CamTool, ctx: MachiningContext): RecognizedHole[] =>
  (op.holes ?? openHoles(ctx)).filter(
    ({ dia }) => (dia - tool.dia) / 2 >= ROOM && dia >= (op.minDia || 0) && dia <= (op.maxDia || Infinity),
  );

/** True for an operation that makes holes in solid metal. */
export const makesHoles = ({ type, cycle, spotAll, suppressed }: CamOperation): boolean =>
  !suppressed &&
  (type === 'bore' ||
    type === 'circular' ||
    (type === 'drill' && !spotAll && cycleOf({ cycle }).tool === 'drill'));

export const madeHoles = (ctx: MachiningContext): RecognizedHole[] =>
  ctx.setup.ops.filter(makesHoles).flatMap(op => {
    const tool = toolOf(op, ctx.tools);
    if (!tool) return [];
    return (op.type === 'drill' ? drilledHoles : milledHoles)(op, tool, ctx);
  });
