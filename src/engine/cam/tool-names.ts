// What a tool is called while nobody has described it: by its kind and by the sizes that tell it from others.
import { roundTo } from '../../base/numbers';
import { TOOL_TYPES, type ToolKind } from './tool-kinds';
import type { CamTool } from './types';

type Sizes = Omit<CamTool, 'id' | 'n' | 'desc'>;

/** A size may have been typed in inches. */
const short = (size = 0): number => roundTo(size, 3);
const across = ({ dia }: Sizes) => `Ø${short(dia)} mm`;
const thread = ({ dia, pitch }: Sizes) => `M${short(dia)} × ${short(pitch)}`;
const kerf = ({ type, dia }: Sizes) => `${TOOL_TYPES[type].split(' ')[0]}, ${short(dia)} mm kerf`;
const nose = ({ cornerR }: Sizes) => `R${short(cornerR)}`;

/** Of the kinds that need more than their diameter. */
const NAMES: Partial<Record<ToolKind, (tool: Sizes) => string>> = {
  bull: tool => `${across(tool)} bull nose (${nose(tool)})`,
  chamfer: tool => `${across(tool)} ${2 * tool.taperAngle}° chamfer mill`,
  dovetail: tool => `${across(tool)} ${tool.taperAngle}° dovetail cutter`,
  taper: tool => `${across(tool)} tapered mill, ${tool.taperAngle}° a side`,
  slotmill: ({ dia, fluteLength }) =>
    `Ø${short(dia)} × ${short(fluteLength)} mm slot mill (T-slot / keyseat)`,
  radius: tool => `${nose(tool)} corner rounding mill`,
  threadmill: tool => `${across(tool)} thread mill, ${short(tool.pitch)} mm pitch`,
  engrave: tool => `${across(tool)} ${2 * tool.taperAngle}° engraving tool`,
  csink: tool => `${across(tool)} ${tool.tipAngle}° countersink`,
  tapR: tool => `${thread(tool)} tap`,
  tapL: tool => `${thread(tool)} left-hand tap`,
  laser: kerf,
  waterjet: kerf,
  plasma: kerf,
  extruder: ({ dia }) => `${short(dia)} mm nozzle`,
  turngeneral: tool => `Turning tool, ${tool.tipAngle}° insert, ${nose(tool)}`,
  turngroove: ({ dia }) => `Grooving / parting blade, ${short(dia)} mm wide`,
  turnthread: ({ tipAngle }) => `Threading insert, ${tipAngle}°`,
  turnboring: tool => `Boring bar (fits a Ø${short(tool.dia)} hole or bigger), ${nose(tool)}`,
  turncustom: () => 'Custom turning tool',
};

export const nameOf = (tool: Sizes): string =>
  NAMES[tool.type]?.(tool) ?? `${across(tool)} ${TOOL_TYPES[tool.type].toLowerCase()}`;

/** Its description goes with what it says of the tool, unless a person typed it. */
export function reshape(tool: CamTool, sizes: Partial<Sizes>): void {
  const before = nameOf(tool);
  Object.assign(tool, sizes);
  if (!tool.typed && nameOf(tool) !== before) tool.desc = nameOf(tool);
}

/** Words that are the program's own go on following the tool, and come back where a person leaves none. */
export function describe(tool: CamTool, typed: string): void {
  const name = nameOf(tool);
  const desc = typed.trim() ? typed : name;
  Object.assign(tool, { desc, typed: desc !== name });
}
