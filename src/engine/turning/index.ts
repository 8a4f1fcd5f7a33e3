// Turning: the paths of a lathe from the outline of a round part, in millimetres of radius and Z.
import type { OpKind } from '../cam/kinds';
import type { CamOperation, CamTool } from '../cam/types';
import { grooving, parting, singleGroove } from './blade';
import { Path2, type Turn } from './path';
import { extent, type Stations } from './profile';
import { chamfering, facing, finishing, roughing } from './profiling';
import { threading } from './threading';

export type TurnKind = Extract<OpKind, `turn${string}`>;

export interface TurnStock {
  rStock: number;
  frontStock: number;
  /** Kept round the stock. */
  clear: number;
  /** The radius of the hole that was drilled on the axis; 0 for none. */
  drilled?: number;
}

const TOOL_NAMES = {
  turngeneral: 'general turning tool',
  turngroove: 'grooving / parting blade',
  turnthread: 'threading tool',
  turnboring: 'boring bar',
};
type Need = [what: string, tool: keyof typeof TOOL_NAMES];

const transfer: Turn = ({ path, safeX, safeZ }) => {
  path.rapid(safeX, safeZ);
  path.rapid(safeX + 20, safeZ + 50);
  return { passes: 0, transfer: true };
};

/** `feed` is the feed per turn where neither the operation nor the tool has one. */
export const TURN_TYPES: Record<TurnKind, { turn: Turn; needs?: Need; feed?: number }> = {
  turnface: { turn: facing, needs: ['Facing', 'turngeneral'], feed: 0.15 },
  turnrough: { turn: roughing, needs: ['Profile turning', 'turngeneral'], feed: 0.25 },
  turnfinish: { turn: finishing, needs: ['Profile turning', 'turngeneral'], feed: 0.1 },
  turngroove: { turn: grooving, needs: ['Grooving', 'turngroove'], feed: 0.08 },
  turnsingle: { turn: singleGroove, needs: ['Grooving', 'turngroove'], feed: 0.08 },
  turnpart: { turn: parting, needs: ['Parting off', 'turngroove'], feed: 0.06 },
  turnthread: { turn: threading, needs: ['Threading', 'turnthread'] },
  turnchamfer: { turn: chamfering, needs: ['Chamfering', 'turngeneral'], feed: 0.1 },
  turntransfer: { turn: transfer },
};

export const inBore = ({ type, side }: CamOperation): boolean =>
  side === 'inner' && (type === 'turnrough' || type === 'turnfinish');

export function turnOp(type: TurnKind, op: CamOperation, tool: CamTool, P: Stations, stock: TurnStock) {
  const needs: Need | undefined = inBore(op) ? ['Boring', 'turnboring'] : TURN_TYPES[type].needs;
  if (needs && tool.type !== needs[1] && tool.type !== 'turncustom')
    throw new Error(
      `${needs[0]} needs a ${TOOL_NAMES[needs[1]]} (or a custom turning tool). Pick one from the Tool Library.`,
    );
  const { rStock, frontStock, clear, drilled = 0 } = stock;
  const [size, path] = [extent(P), new Path2()];
  const safe = { safeX: rStock + clear, safeZ: size.zMax + frontStock + clear };
  return {
    path,
    facts: TURN_TYPES[type].turn({ op, tool, P, path, rStock, frontStock, drilled, ...size, ...safe }),
  };
}
