// The rows of the operation dialogs. A kind shows the settings that its strategy reads.
import { angle, check, choice, info, length, pickMany, plain } from '../../app/commands/kit/rows';
import type { Command, DialogField, Option } from '../../app/commands/types';
import { A } from '../../app/state';
import { CYCLES, cycleOf, pecks, taps } from '../../engine/cam/cycles';
import type { OpKind } from '../../engine/cam/kinds';
import { speedsOf, TOOL_TYPES, toolOf } from '../../engine/cam/tools';
import type { CamOperation, CamTool } from '../../engine/cam/types';
import { camTools } from './library';
import { group } from './setup-dialog';

type Field = DialogField<CamOperation>;
/** The kinds that have the rows, or all. */
type Rows = [kinds: OpKind[] | 'all', ...rows: Field[]][];

const POCKETS: OpKind[] = ['pocket2d', 'slot'];
const ADAPTIVE: OpKind[] = ['adaptive2d', 'adaptive', 'pocket3d'];
const CLEARING: OpKind[] = [...POCKETS, 'horizontal', ...ADAPTIVE];
const BORES: OpKind[] = ['bore', 'circular'];
// biome-ignore format: a list
export const SURFACES: OpKind[] = ['parallel', 'radial', 'spiral', 'scallop', 'steep', 'pencil', 'morph', 'morphedspiral', 'flow', 'blend'];
export const WATERLINES: OpKind[] = ['contour3d', 'ramp', 'steep'];

const measured = (key: string, label: string, unit: string): Field => ({ key, type: 'number', label, unit });
const faces = (label: string, hint: string): Field => ({
  ...pickMany('faceSel', label, 'faces', hint),
  planar: true,
});
const about = (label: string | undefined, text: (tool: CamTool, op: CamOperation) => string): Field => ({
  key: 'about',
  type: 'info',
  label,
  text({ values }) {
    const tool = toolOf(values, camTools());
    return tool ? text(tool, values) : 'The tool library is empty';
  },
});

function takeTool(op: CamOperation, tool: CamTool): void {
  Object.assign(op, { tool: tool.id, ...speedsOf(tool) });
  // A tap that is fed at another tap's pitch breaks.
  if (op.type === 'drill' && tool.pitch) op.pitch = tool.pitch;
}

export function suitTool(op: CamOperation, tools: CamTool[]): void {
  const wanted = cycleOf(op).tool;
  const suits = wanted === 'drill' ? ['drill', 'spot', 'center', 'csink', 'cbore'] : [wanted];
  const first = tools.find(({ type }) => type === wanted);
  if (first && !tools.some(({ id, type }) => id === op.tool && suits.includes(type))) takeTool(op, first);
}

// biome-ignore format: one row a line
const TOOL: Rows = [
  ['all',
    { key: 'tool', type: 'select', label: 'Tool',
      options: () => camTools().map(({ id, n, desc }): Option => [id, `#${n} - ${desc}`]),
      onChange: (_, { values }) => takeTool(values, toolOf(values, camTools())!) },
    about(undefined, tool => `${TOOL_TYPES[tool.type]} · Ø${tool.dia} mm · ${tool.flutes} flutes · ${tool.fluteLength} mm flute`),
    choice('coolant', 'Coolant', ['flood', 'Flood'], ['mist', 'Mist'], ['disabled', 'Disabled']),
    group('Feed & Speed'),
    measured('rpm', 'Spindle Speed', 'rpm'),
    measured('feed', 'Cutting Feedrate', 'mm/min'),
    measured('plunge', 'Plunge Feedrate', 'mm/min')],
];

const FLOORS = 'pocket floor faces (none = every pocket floor)';

// biome-ignore format: one row a line
const GEOMETRY: Rows = [
  [['contour2d'], faces('Contour Selection', 'flat faces whose outlines are the contours (none = the body silhouette)')],
  [['pocket2d'], faces('Pocket Selections', FLOORS)],
  [['slot'], faces('Slot Selections', FLOORS)],
  [['drill'], about('Hole Faces', ({ desc, dia }, op) => taps(cycleOf(op).mode)
    ? `All holes drilled for this ${desc || 'tap'} (smaller than Ø${dia} mm, down to its tapping size)`
    : `All holes matching Ø${dia} mm (±0.25)`)],
  [['deburr'], about('Edges', () => 'Every sharp edge round the top of a flat face, where the part falls away. Edges with a wall standing next to them, or a floor too close underneath, are left alone.')],
  [[...BORES, 'thread'], about('Hole Faces', ({ dia }) => `All holes larger than the Ø${dia} mm tool`),
    length('minDia', 'Minimum Diameter (0 = any)'), length('maxDia', 'Maximum Diameter (0 = any)')],
  [['trace', 'engrave'], faces('Curve Selection', 'flat faces whose outlines are traced (none = the body silhouette)')],
  [['face'], about('Stock Contours', () => 'The whole stock top'), group('Stock to Leave')],
  [[...CLEARING, ...BORES, ...WATERLINES, 'contour2d'], group('Stock to Leave'), length('stockToLeave', 'Radial Stock to Leave')],
  [[...CLEARING, 'face'], length('axialStock', 'Axial Stock to Leave')],
];

const bottomRef = (model: string) =>
  choice('bottomRef', 'From', ['model', model], ['stock', 'Stock bottom'], ['value', 'Absolute']);

// biome-ignore format: one row a line
const heightRows = (kind: OpKind): Rows => [
  ['all',
    group('Clearance Height'), length('clearance', 'Offset (from stock top)'),
    group('Retract Height'), length('retractH', 'Offset (from stock top)'),
    group('Feed Height'), length('feedH', 'Offset (from top)'),
    group('Top Height'), choice('topRef', 'From', ['stock', 'Stock top'], ['model', 'Model top'], ['value', 'Absolute']),
    { ...length('top', 'Z'), when: op => op.topRef === 'value' }],
  [[...POCKETS, ...ADAPTIVE, ...SURFACES.filter(one => one !== 'pencil'), ...WATERLINES, 'face', 'contour2d', 'trace'],
    group('Bottom Height'), bottomRef(POCKETS.includes(kind) ? 'Pocket floor' : kind === 'face' ? 'Model top' : 'Model bottom'),
    { ...length('bottom', 'Z'), when: op => op.bottomRef === 'value' }],
];

// biome-ignore format: one row a line
const PASSES: Rows = [
  [[...CLEARING, ...BORES, 'contour2d', 'trace', 'contour3d'], choice('direction', 'Direction', ['climb', 'Climb'], ['conventional', 'Conventional'])],
  [SURFACES, length('stepover', 'Stepover', 0.1)],
  [[...CLEARING, 'face'], { ...measured('stepover', 'Stepover (× tool Ø)', '×'), step: 0.05 }],
  [['parallel'], angle('angle', 'Pass Direction')],
  [['steep'], angle('slope', 'Threshold Angle')],
  [[...ADAPTIVE, ...WATERLINES], length('stepdown', 'Maximum Stepdown')],
  [['project'],
    { key: 'sketch', type: 'select', label: 'Curves (sketch)',
      options: () => Object.values(A.result.sketches).map(({ feature }): Option => [feature.id, feature.name || 'Sketch']) },
    length('depth', 'Depth into Surface')],
  [['drill'],
    { ...choice('cycle', 'Cycle Type', ...[...CYCLES].map(([id, { label }]): Option => [id, label])), onChange: (_, { values }) => suitTool(values, camTools()) },
    { ...length('pitch', 'Thread Pitch'), when: op => taps(cycleOf(op).mode) },
    { ...length('peckDepth', 'Pecking Depth'), when: op => pecks(cycleOf(op).mode) },
    length('breakThrough', 'Break-Through Depth')],
  [['chamfer2d'], length('chamferWidth', 'Chamfer Width'), length('tipOffset', 'Chamfer Tip Offset')],
  [['deburr'], length('chamferWidth', 'Edge Break Width'), length('tipOffset', 'Tip Past the Edge')],
  [BORES, length('pitch', 'Pitch'), length('breakThrough', 'Break-Through Depth')],
  [['thread'],
    length('pitch', 'Thread Pitch'),
    choice('handed', 'Thread Hand', ['right', 'Right hand'], ['left', 'Left hand']),
    length('threadDia', 'Thread Diameter (0 = hole)'),
    plain('passes', 'Number of Passes'),
    { ...length('passStep', 'Stepover between passes'), when: op => (op.passes ?? 1) > 1 }],
  [['engrave'], length('depth', 'Engrave Depth')],
  [[...POCKETS, 'face', 'contour2d', 'trace'],
    group('Multiple Depths'), check('multiDepth', 'Multiple Depths'),
    { ...length('stepdown', 'Maximum Stepdown'), when: op => !!op.multiDepth }],
];

const LINKING: Rows = [
  [['contour2d'], check('leadIn', 'Lead-In (Entry)')],
  [[...POCKETS, 'horizontal'], angle('rampAngle', 'Ramp Angle')],
  [
    'all',
    info('The tool stays down between passes where nothing is in its way, and retracts where something is.'),
  ],
];

export function opFields(kind: OpKind, { tab }: Pick<Command, 'tab'>): Field[] {
  const rows = [TOOL, GEOMETRY, heightRows(kind), PASSES, LINKING][tab];
  const fields = rows.flatMap(([kinds, ...own]) => (kinds === 'all' || kinds.includes(kind) ? own : []));
  return fields.length ? fields : [info('The whole model is machined.')];
}
