// Hole recognition: the holes of a part in groups, and the operations that drill them.
import { roundTo } from '../../../base/numbers';
import { counted } from '../../../base/words';
import { DRILL_MATCH } from '../cycles';
import { depthOf, groupKey, openHoles } from './holes';
import { placeOf } from './left-out';
import { newOp } from '../records';
import { highestNumber, newDrill } from '../sample-tools';
import { speedsOf } from '../tools';
import type { CamOperation, CamTool, LeftOutHole, MachiningContext } from '../types';

export interface HoleGroup {
  dia: number;
  through: boolean;
  depth: number;
  n: number;
  places: LeftOutHole[];
  tool?: CamTool;
  deep: boolean;
}

function drillFor(dia: number, tools: CamTool[]): CamTool | undefined {
  const off = (tool: CamTool) => Math.abs(tool.dia - dia);
  return tools
    .filter(tool => tool.type === 'drill' && off(tool) < DRILL_MATCH)
    .sort((a, b) => off(a) - off(b))[0];
}

export function holeGroups(ctx: MachiningContext): HoleGroup[] {
  const groups = new Map<string, HoleGroup>();
  const holes = openHoles(ctx);
  for (const hole of holes) {
    const [dia, depth, through] = [roundTo(hole.dia, 3), roundTo(depthOf(hole), 2), hole.through];
    const key = groupKey(hole);
    if (!groups.has(key))
      groups.set(key, {
        dia,
        through,
        depth,
        n: 0,
        places: [],
        tool: drillFor(dia, ctx.tools),
        deep: depth > 4 * dia,
      });
    const group = groups.get(key)!;
    group.n++;
    group.places.push(placeOf(hole, holes));
  }
  return [...groups.values()].sort((a, b) => a.dia - b.dia || a.depth - b.depth);
}

/** A drill of nearly the size does too: then both are told. */
export const sizesOf = (dia: number, tool?: CamTool): string =>
  tool && tool.dia !== dia ? `Ø${dia} with Ø${tool.dia}` : `Ø${dia}`;

const holesIn = (n: number) => `(${counted(n, 'hole')})`;

/** The name of an operation that was named here, with the holes that it makes now. */
export const recounted = ({ name, toolpath }: CamOperation): string =>
  toolpath?.cycle
    ? name.replace(/^(Drill Ø[\d.]+ (?:with Ø[\d.]+ )?)\(\d+ holes?\)/, `$1${holesIn(toolpath.cycle.length)}`)
    : name;

/** One operation for each size, and the drills that the library lacks for them. `skip` are places in `all`. */
export function drillingOps(all: HoleGroup[], tools: CamTool[], spot: boolean, skip: number[] = []) {
  const groups = all.filter((_, i) => !skip.includes(i));
  const made: CamOperation[] = [];
  const added: CamTool[] = [];
  const make = (tool: CamTool, own: HoleGroup[], more: Partial<CamOperation>) => {
    // A drill takes every hole of about its size, and what is unticked may have that size one day.
    const skipHoles = all.flatMap(group => {
      if (own.includes(group)) return [];
      if (!groups.includes(group)) return group.places;
      if (Math.abs(group.dia - tool.dia) > DRILL_MATCH + 0.01) return [];
      return group.places.map(place => ({ ...place, drill: group.tool?.dia ?? group.dia }));
    });
    made.push({ ...newOp('drill', 1, tool.id), ...speedsOf(tool), skipHoles, ...more });
  };
  const spotter = tools.find(({ type }) => type === 'spot') ?? tools.find(({ type }) => type === 'center');
  if (spot && spotter && groups.length) make(spotter, groups, { name: 'Spot all holes', spotAll: true });

  for (const size of new Set(groups.map(({ dia }) => dia.toFixed(2)))) {
    const same = groups.filter(({ dia }) => dia.toFixed(2) === size);
    const { dia, tool = newDrill(dia, highestNumber([...tools, ...added]) + 1) } = same[0];
    if (!same[0].tool) added.push(tool);
    make(tool, same, {
      name: `Drill ${sizesOf(dia, tool)} ${holesIn(same.reduce((sum, { n }) => sum + n, 0))}`,
      cycle: same.some(({ deep }) => deep) ? 'peck' : 'drill',
      peckDepth: roundTo(1.5 * dia, 2),
    });
  }
  return { made, added };
}
