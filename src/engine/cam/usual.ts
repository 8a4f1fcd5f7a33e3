// The sizes that an operation is made with where it gives 0 or none.
import { ADAPTIVE, OP_TYPES, type OpKind, PRINT_DEFAULTS, SURFACES, WATERLINES } from './kinds';
import { positive } from './path';
import { toolRadius } from './tools';
import type { CamOperation, CamTool, OpNumber } from './types';

type Sizes = Partial<Record<OpNumber, number | ((tool: CamTool, op: CamOperation) => number)>>;

const tenth = ({ dia }: CamTool) => Math.max(0.2, dia / 10);
const half = (tool: CamTool) => Math.max(1, toolRadius(tool));
const { filament, speed, firstSpeed, supportSpacing, layerHeight } = PRINT_DEFAULTS;

/** Of two rows for one kind, the later one counts. */
// biome-ignore format: a table
const TABLE: [OpKind[], Sizes][] = [
  [[...OP_TYPES.keys()], { rpm: tool => tool.rpm, feed: tool => tool.feed, plunge: tool => tool.plunge, rampAngle: 2 }],
  [['face'], { stepover: 0.95, stepdown: 1 }],
  [['contour2d', 'trace'], { stepdown: 1 }],
  [['pocket2d', 'slot', 'horizontal', ...ADAPTIVE], { stepover: 0.4, stepdown: half }],
  [[...SURFACES, ...WATERLINES, 'rotary'], { stepover: 1 }],
  [WATERLINES, { stepdown: tenth }],
  [['steep'], { slope: 45 }],
  [['pencil'], { stepover: tool => Math.max(0.1, tool.dia / 10) }],
  [['chamfer2d'], { chamferWidth: 1, tipOffset: 1 }],
  [['deburr'], { chamferWidth: 0.3, tipOffset: 0.5 }],
  [['engrave'], { depth: 0.5 }],
  [['dovetail'], { radialStep: 1 }],
  [['drill'], { peckDepth: tool => tool.dia, pitch: tool => positive(tool.pitch, 1) }],
  [['bore', 'circular'], { pitch: tenth, breakThrough: 0.5 }],
  [['thread'], { pitch: tool => positive(tool.pitch, 1.5), passes: 1, passStep: 0.1 }],
  [['profile2d'], { tabWidth: 1 }],
  [['additive'], { layerHeight, firstLayer: (_, op) => positive(op.layerHeight, layerHeight), filament, speed, firstSpeed, supportSpacing }],
  [['turnface'], { stepdown: 1 }],
  [['turnrough'], { stepdown: 1.5 }],
  [['turnsingle'], { depth: 1 }],
  [['turnthread'], { pitch: tool => positive(tool.pitch, 1.5), passes: 6 }],
  [['turnchamfer'], { chamferWidth: 0.5 }],
];

const usual = (kind: OpKind, key: OpNumber) =>
  TABLE.findLast(([kinds, sizes]) => kinds.includes(kind) && key in sizes)?.[1][key];

/** Elsewhere 0 is a size like any other. */
export const hasUsual = (kind: OpKind, key: OpNumber): boolean => usual(kind, key) !== undefined;

export function usualSize(op: CamOperation, tool: CamTool, key: OpNumber): number {
  const size = usual(op.type, key) ?? 0;
  return typeof size === 'function' ? size(tool, op) : size;
}

export const sizeOf = (op: CamOperation, tool: CamTool, key: OpNumber): number =>
  positive(op[key], usualSize(op, tool, key));
