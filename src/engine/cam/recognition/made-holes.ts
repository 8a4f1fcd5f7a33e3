// Which holes an operation makes. Others leave those alone.
import { roundTo } from '../../../base/numbers';
import { cycleOf, DRILL_MATCH, isDrilling, taps } from '../cycles';
import { toolOf } from '../tools';
import type { CamOperation, CamTool, MachiningContext, RecognizedHole } from '../types';
import { openHoles } from './holes';
import { leftOutOf } from './left-out';
import { otherUse } from './threads';
import { sizeOf } from '../usual';

export function chosenHoles(op: CamOperation, ctx: MachiningContext): RecognizedHole[] {
  const { out } = leftOutOf(op, ctx);
  return openHoles(ctx).filter(hole => !out.has(hole));
}

export const threadPitch = (op: CamOperation, tool: CamTool): number =>
  taps(cycleOf(op).mode) ? sizeOf(op, tool, 'pitch') : 0;

const TIE = 1e-6;

/** Whoever copies an operation wants its holes made twice. */
const isTwin = (a: CamOperation, b: CamOperation): boolean =>
  a.tool === b.tool && JSON.stringify(a.skipHoles) === JSON.stringify(b.skipHoles);

/**
 * The other operations of Hole Recognition whose drills are nearly as wide. A hole that came later may suit
 * several: the drill that is nearest to its size makes it, or the first of two.
 */
export function rivalsOf(op: CamOperation, { setup, tools }: Pick<MachiningContext, 'setup' | 'tools'>) {
  const own = toolOf(op, tools)?.dia;
  if (!own || !op.skipHoles || !isDrilling(op)) return [];
  const at = setup.ops.findIndex(({ id }) => id === op.id);
  return setup.ops.flatMap((other, i) => {
    const dia = toolOf(other, tools)?.dia;
    if (!dia || i === at || other.suppressed || !other.skipHoles || !isDrilling(other)) return [];
    if (Math.abs(dia - own) >= 2 * DRILL_MATCH || isTwin(op, other)) return [];
    const suits = (hole: RecognizedHole) => {
      const less = Math.abs(hole.dia - own) - Math.abs(hole.dia - dia);
      return Math.abs(less) < TIE ? i < at : less > 0;
    };
    return [{ op: other, dia, suits }];
  });
}

function fittingHoles(op: CamOperation, tool: CamTool, ctx: MachiningContext): RecognizedHole[] {
  const pitch = threadPitch(op, tool);
  const fits = ({ dia }: RecognizedHole) =>
    pitch
      ? dia <= tool.dia - 0.4 * pitch + 1e-9 && dia > 0.7 * tool.dia
      : Math.abs(dia - tool.dia) < DRILL_MATCH;
  const rivals = rivalsOf(op, ctx).map(rival => ({ ...rival, out: leftOutOf(rival.op, ctx).out }));
  return chosenHoles(op, ctx).filter(
    hole => fits(hole) && !rivals.some(({ suits, out }) => suits(hole) && !out.has(hole)),
  );
}

export function drilledHoles(op: CamOperation, tool: CamTool, ctx: MachiningContext): RecognizedHole[] {
  if (op.holes) return op.holes;
  const [holes, pitch] = [fittingHoles(op, tool, ctx), threadPitch(op, tool)];
  return pitch ? holes.filter(hole => !otherUse(hole, { dia: tool.dia, pitch }, ctx)) : holes;
}

/** The holes of about its size that a tap leaves alone, by size and use. */
export function untapped(op: CamOperation, tool: CamTool, ctx: MachiningContext): string {
  const holes = op.holes ? [] : fittingHoles(op, tool, ctx);
  const tap = { dia: tool.dia, pitch: threadPitch(op, tool) };
  const told = holes.flatMap(hole => {
    const use = otherUse(hole, tap, ctx);
    return use ? `Ø${roundTo(hole.dia, 2)} mm (${use})` : [];
  });
  return told.length ? `Not tapped: ${[...new Set(told)].join(', ')}` : '';
}

/** Less room than this leaves nothing to circle in. */
export const ROOM = 0.05;

export const milledHoles = (op: CamOperation, tool: CamTool, ctx: MachiningContext): RecognizedHole[] =>
  (op.holes ?? openHoles(ctx)).filter(
    ({ dia }) => (dia - tool.dia) / 2 >= ROOM && dia >= (op.minDia || 0) && dia <= (op.maxDia || Infinity),
  );

/** True for an operation that makes holes in solid metal. */
export const makesHoles = (op: CamOperation): boolean =>
  !op.suppressed && (op.type === 'bore' || op.type === 'circular' || isDrilling(op));

export const madeHoles = (ctx: MachiningContext): RecognizedHole[] =>
  ctx.setup.ops.filter(makesHoles).flatMap(op => {
    const tool = toolOf(op, ctx.tools);
    if (!tool) return [];
    return (op.type === 'drill' ? drilledHoles : milledHoles)(op, tool, ctx);
  });
