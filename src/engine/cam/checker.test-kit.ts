// Runs toolpaths and programs against the part, the stock and the lengths of the tools.
import { heightField } from './geometry/fields';
import { wcsOrigin } from './records';
import { StockSim } from './stock';
import { toolOf } from './tools';
import type { CamOperation, CamTool, MachiningContext, ToolpathMove } from './types';

type Run = { tool: CamTool; moves: ToolpathMove[] };

/** How deep a tool that is thinner by the tolerance gets into the part, and how many rapids meet stock. */
export function checkRuns(ctx: MachiningContext, runs: Run[], cell = 0.25) {
  const [stock, thin] = [new StockSim(ctx.stock, cell), new StockSim(ctx.stock, cell)];
  for (const { tool, moves } of runs) {
    const thinner = { ...tool, dia: tool.dia - 0.06 };
    moves.slice(1).forEach((b, i) => {
      stock.cutSegment(moves[i], b, tool, b.k === 'r');
      thin.cutSegment({ ...moves[i], z: moves[i].z + 0.03 }, { ...b, z: b.z + 0.03 }, thinner);
    });
  }
  const part = heightField(ctx.bodies, ctx.stock, cell);
  let gouge = 0;
  for (let j = 0; j < thin.ny; j++)
    for (let i = 0; i < thin.nx; i++)
      gouge = Math.max(gouge, part.H[j * part.nx + i] - thin.h[j * thin.nx + i]);
  return { gouge: gouge < 1e-3 ? 0 : gouge, collisions: stock.collisions, stock };
}

export const check = (ctx: MachiningContext, ...ops: CamOperation[]) =>
  checkRuns(
    ctx,
    ops.map(op => ({ tool: toolOf(op, ctx.tools)!, moves: op.toolpath!.moves })),
  );

/** Where the tip goes: a control without the tool's length offset puts it too low by that length. */
export function readProgram(text: string, ctx: MachiningContext): Run[] {
  const origin = wcsOrigin(ctx.setup, ctx.stock);
  const runs: Run[] = [];
  const at = { X: 0, Y: 0, Z: 100 };
  let [motion, unit, offset, changer] = [0, 1, 0, false];
  for (const line of text.split('\n')) {
    const words = [...line.replace(/\([^)]*\)/g, '').matchAll(/([A-Z])(-?[\d.]+)/g)];
    const value = (letter: string) => Number(words.find(word => word[1] === letter)?.[2] ?? NaN);
    const codes = words.filter(word => word[1] === 'G').map(word => Number(word[2]));
    if (codes.includes(20)) unit = 25.4;
    if (value('T') >= 0) runs.push({ tool: ctx.tools.find(({ n }) => n === value('T'))!, moves: [] });
    if (value('M') === 6) changer = true;
    if (codes.includes(49)) offset = 0;
    if (codes.includes(43)) offset = ctx.tools.find(({ n }) => n === value('H'))!.length;
    motion = codes.find(code => [0, 1, 73, 74, 80, 81, 83, 84, 85].includes(code)) ?? motion;
    if (codes.includes(28) || !words.some(word => word[1] in at)) continue;
    const { tool, moves } = runs.at(-1)!;
    // Without a changer the operator touches each tool off.
    const short = changer ? tool.length - offset : 0;
    const go = (k: 'r' | 'c', z: number) =>
      moves.push({ k, x: origin[0] + at.X, y: origin[1] + at.Y, z: origin[2] + z - short });
    for (const axis of motion > 1 ? (['X', 'Y'] as const) : (['X', 'Y', 'Z'] as const))
      if (!Number.isNaN(value(axis))) at[axis] = unit * value(axis);
    go(motion === 1 ? 'c' : 'r', at.Z);
    if (motion <= 1) continue;
    go('r', unit * value('R'));
    go('c', unit * value('Z'));
    go('r', at.Z);
  }
  return runs;
}
