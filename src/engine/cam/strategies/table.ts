// Each file of this folder enters its strategies here.
import type { OpKind } from '../kinds';
import type { CamOperation, CamTool, MachiningContext, Toolpath } from '../types';

/** Throws a sentence for the user when it cannot go on. */
export type Strategy = (op: CamOperation, tool: CamTool, ctx: MachiningContext) => Toolpath;

export const STRATEGIES = new Map<OpKind, Strategy>();

export function addStrategies(strategies: Partial<Record<OpKind, Strategy>>): void {
  for (const [kind, run] of Object.entries(strategies)) STRATEGIES.set(kind as OpKind, run);
}
