// The rows of the operation dialogs. What a strategy does not read is `idle`.
import { html } from 'lit-html';
import {
  angle,
  check,
  choice,
  group,
  idle,
  info,
  length,
  pickMany,
  plain,
} from '../../app/commands/kit/rows';
import type { Command, Option } from '../../app/commands/types';
import { A } from '../../app/state';
import { roundTo } from '../../base/numbers';
import { CYCLES, cycleOf, pecks, taps } from '../../engine/cam/cycles';
import { stepDown, takeTool } from '../../engine/cam/fresh';
import {
  ADAPTIVE,
  isTurning,
  LEVELLED,
  OP_TYPES,
  type OpKind,
  PRINT_PRESETS,
  PROBES,
  presetValues,
  SURFACES,
  WATERLINES,
} from '../../engine/cam/kinds';
import { toolOf } from '../../engine/cam/tools';
import { TOOL_TYPES } from '../../engine/cam/tool-kinds';
import type { CamOperation, CamTool } from '../../engine/cam/types';
import { camCtx } from './generation';
import { camTools } from './library';
import { about, blank, COOLANT, type Field, measured, type Rows, rowsFor, toolChoice } from './rows';
import { camSetup } from './state';
import { TURNING_TABS } from './turning-fields';

const POCKETS: OpKind[] = ['pocket2d', 'slot'];
const CLEARING: OpKind[] = [...POCKETS, 'horizontal', ...ADAPTIVE];
const ROUGHING: OpKind[] = ['adaptive2d', 'adaptive', 'pocket3d'];
const BORES: OpKind[] = ['bore', 'circular'];
const allBut = (...kinds: OpKind[]) => [...OP_TYPES.keys()].filter(kind => !kinds.includes(kind));
const MILLS = allBut(...PROBES, 'additive', 'profile2d');

/** All the others show these, too, and do not look at them. */
const idleBut = (kinds: OpKind[], ...rows: Field[]): Rows => [
  [kinds, ...rows],
  [allBut(...kinds), ...rows.map(idle)],
];

const faces = (label: string, hint: string): Field => ({
  ...pickMany('faceSel', label, 'faces', hint),
  planar: true,
});

function dovetailList() {
  const setup = camSetup();
  const lines = (setup ? camCtx(setup).dovetails() : []).map((slot, i) => {
    const [top, bottom, depth] = [slot.top, slot.bottom, slot.depth].map(size => roundTo(size, 2));
    const ends = ['closed both ends', 'open one end', 'open both ends'][+slot.open0 + +slot.open1];
    return html`<div>${i + 1}: ${top} mm opening, ${bottom} mm at the bottom, ${depth} deep, ${roundTo(slot.angle, 1)}°, ${ends}</div>`;
  });
  return lines.length
    ? html`<div>${lines}</div>`
    : 'No dovetail slot that opens upward was found on this part.';
}

/** How a dialog drills, while its tool is a tap or another with a cycle of its own. */
const drillCycles = new WeakMap<CamOperation, string>();

/** A stored operation keeps its levels. */
function chooseTool(op: CamOperation): void {
  const [setup, tool] = [camSetup(), toolOf(op, camTools())];
  if (!tool) return;
  if (op.cycle && cycleOf(op).tool === 'drill') drillCycles.set(op, op.cycle);
  takeTool(op, tool);
  if (op.cycle === 'drill') op.cycle = drillCycles.get(op) ?? op.cycle;
  if (setup && !setup.ops.some(({ id }) => id === op.id)) stepDown(op, tool, camCtx(setup));
}

function suitTool(op: CamOperation, tools: CamTool[]): void {
  const wanted = cycleOf(op).tool;
  const suits = wanted === 'drill' ? ['drill', 'spot', 'center', 'csink', 'cbore'] : [wanted];
  const first = tools.find(({ type }) => type === wanted);
  if (first && !tools.some(({ id, type }) => id === op.tool && suits.includes(type))) takeTool(op, first);
}

// biome-ignore format: one row a line
const TOOL: Rows = [
  ['all',
    { ...toolChoice(camTools), onChange: (_, { values }) => chooseTool(values) },
    about(undefined, tool => `${TOOL_TYPES[tool.type]} · Ø${tool.dia} mm${tool.flutes ? ` · ${tool.flutes} flutes · ${tool.fluteLength} mm flute` : ''}`)],
  ...idleBut(allBut('additive'), COOLANT),
  [allBut('additive'), group('Feed & Speed')],
  ...idleBut(MILLS, measured('rpm', 'Spindle Speed', 'rpm')),
  ...idleBut(allBut('additive'), measured('feed', 'Cutting Feedrate', 'mm/min')),
  ...idleBut([...MILLS, ...PROBES], measured('plunge', 'Plunge Feedrate', 'mm/min')),
];

const FLOORS = 'pocket floor faces (none = every pocket floor)';
const RADIAL: OpKind[] = [
  ...CLEARING,
  ...BORES,
  ...WATERLINES,
  'contour2d',
  'dovetail',
  'profile2d',
  'swarf',
];

// biome-ignore format: one row a line
const GEOMETRY: Rows = [
  [['contour2d'], faces('Contour Selection', 'flat faces whose outlines are the contours (none = the body silhouette)')],
  [['pocket2d'], faces('Pocket Selections', FLOORS)],
  [['slot'], faces('Slot Selections', FLOORS)],
  [['drill'], about('Hole Faces', ({ desc, dia }, op) => taps(cycleOf(op).mode)
    ? `All holes drilled for this ${desc || 'tap'} (smaller than Ø${dia} mm, down to its tapping size)`
    : `All holes matching Ø${dia} mm (±0.25)`),
    { ...info('Hole Recognition left some holes out of this operation.'), when: op => !!op.skipHoles?.length }],
  [['deburr'], about('Edges', () => 'Every sharp edge round the top of a flat face, where the part falls away. Edges with a wall standing next to them, or a floor too close underneath, are left alone.')],
  [[...BORES, 'thread'], about('Hole Faces', ({ dia }, { type, threadDia }) => `All holes larger than the Ø${dia} mm tool${type === 'thread' && threadDia ? `, of a size for a Ø${threadDia} mm thread` : ''}`),
    length('minDia', 'Minimum Diameter (0 = any)'), length('maxDia', 'Maximum Diameter (0 = any)')],
  [['trace', 'engrave'], faces('Curve Selection', 'flat faces whose outlines are traced (none = the body silhouette)')],
  [['face'], about('Stock Contours', () => 'The whole stock top')],
  [['dovetail'], { key: 'slots', type: 'info', label: 'Dovetails', text: dovetailList },
    info('Cut the straight slot first with a flat end mill (2D Pocket or Slot) to the width of the opening. This operation then cuts the angled sides with a dovetail cutter, coming in from an open end.')],
  [['chamfer2d'], info('Chamfers that are in the model are cut to their own size. Where it has none round the top, that outline gets one.')],
  [['rotary'], info("The part turns about the X axis through its middle. In the program, Z is the height of the ball's centre above that axis, and at A0 the part's +Y side is up.")],
  [['profile2d'], faces('Outline', "a flat face whose outline is cut (none = the part's own outline)"),
    choice('compensation', 'Kerf Compensation', ['kerf', 'Shift by half the kerf (part comes out to size)'], ['none', 'None (cut on the line)']),
    about(undefined, ({ type, dia }) => `${TOOL_TYPES[type]}: ${dia} mm kerf. Holes are cut first, then the outline.`)],
  [['additive'],
    info('Prints the bodies in this setup as they stand, with the lowest face on the bed. Turn the part in Design first if it should print another way up.'),
    group('Supports'),
    choice('support', 'Supports', ['none', 'None'], ['volume', 'Volume (lines under every overhang)'], ['bar', 'Bar (a grid of posts)']),
    ...[angle('supportAngle', 'Overhangs Past This Angle Get Support'), length('supportSpacing', 'Support Spacing'), length('supportGap', 'Gap Beside the Part', 0.1)]
      .map((row): Field => ({ ...row, when: op => op.support !== 'none' })),
    plain('brim', 'Brim (rings round the first layer, 0 = none)')],
  [['probewcs'],
    choice('feature', 'Set the Origin From', ['top', 'The top of the part (Z)'], ['x', 'The left side (X)'], ['y', 'The front side (Y)'], ['corner', 'The front-left corner (Z, then X, then Y)']),
    info("The probe touches the part and the work origin (G54) is set from where it touched. On Grbl and LinuxCNC that is written into the program; on other controls the program stops at each touch for your machine's own probing cycle."),
    { ...info('Probe before anything is cut: what is touched counts as that side of the stock.'), key: 'uncut' }],
  [['probegeom'],
    choice('feature', 'Measure', ['bore', 'A bore (diameter, two ways)'], ['boss', 'The outside of the part (X and Y)'], ['width', 'The width of the part (X)']),
    { ...length('nominal', 'Bore Size to Look For (0 = the biggest)'), when: op => op.feature === 'bore' }],
  [['inspectsurf'], { ...length('spacing', 'Distance Between Points'), above: 0, zero: 2, otherwise: 20 }, length('edgeMargin', 'Keep Back from Edges')],
  [['probegeom', 'inspectsurf'], length('tol', 'Allowed Error (±)', 0.01)],
  [['inspectsurf'], info('Touches a grid of points on every flat face that looks up, and compares each height with the model.')],
  [[...ADAPTIVE, ...SURFACES, ...WATERLINES.filter(one => !SURFACES.includes(one)), 'horizontal', 'chamfer2d', 'project', 'swarf', 'rotary'],
    idle(choice('bound', 'Machining Boundary', ['stock', 'Bounding box of stock'], ['silhouette', 'Silhouette']))],
  [[...RADIAL, 'face'], group('Stock to Leave')],
  ...idleBut(RADIAL, length('stockToLeave', 'Radial Stock to Leave')),
  ...idleBut([...CLEARING, 'face', 'dovetail'], length('axialStock', 'Axial Stock to Leave')),
];

const bottomRef = (model: string) =>
  choice('bottomRef', 'From', ['model', model], ['stock', 'Stock bottom'], ['value', 'Absolute']);

// biome-ignore format: one row a line
const heightRows = (kind: OpKind): Rows => [
  ...idleBut(allBut('additive', 'profile2d', 'rotary'),
    group('Clearance Height'), length('clearance', 'Offset (from stock top)'),
    group('Retract Height'), length('retractH', 'Offset (from stock top)')),
  ...idleBut(allBut(...PROBES, 'additive', 'profile2d', 'rotary'),
    group('Feed Height'), length('feedH', 'Offset (from top)'),
    group('Top Height'), choice('topRef', 'From', ['stock', 'Stock top'], ['model', 'Model top'], ['value', 'Absolute']),
    { ...length('top', 'Z'), when: op => op.topRef === 'value' }),
  ...idleBut([...POCKETS, ...ADAPTIVE, ...SURFACES.filter(one => one !== 'pencil'), ...WATERLINES, 'face', 'contour2d', 'trace'],
    group('Bottom Height'), bottomRef(POCKETS.includes(kind) ? 'Pocket floor' : kind === 'face' ? 'Model top' : 'Model bottom'),
    { ...length('bottom', 'Z'), when: op => op.bottomRef === 'value' }),
];

const DIRECTED: OpKind[] = [...CLEARING, ...BORES, 'contour2d', 'trace', 'contour3d', 'mcontour'];
const DIRECTION = choice('direction', 'Direction', ['climb', 'Climb'], ['conventional', 'Conventional']);

// biome-ignore format: one row a line
const PASSES: Rows = [
  ['all', idle(length('tolerance', 'Tolerance', 0.01))],
  [DIRECTED, DIRECTION],
  [allBut(...DIRECTED, 'drill', 'parallel', 'thread', 'engrave'), idle(DIRECTION)],
  [['dovetail'], length('radialStep', 'Sideways Step per Pass'), length('overrun', 'Run Past Open Ends')],
  [[...SURFACES, 'rotary'], length('stepover', 'Stepover', 0.1)],
  [[...CLEARING, 'face'], { ...measured('stepover', 'Stepover (× tool Ø)', '×'), step: 0.05 }],
  [['parallel'], angle('angle', 'Pass Direction')],
  [['steep'], angle('slope', 'Threshold Angle')],
  [[...ADAPTIVE, ...WATERLINES], length('stepdown', 'Maximum Stepdown')],
  [['flow5', 'mcontour', 'mclearing'], group('Tool Axis'), angle('maxTilt', 'Maximum Tilt'), angle('lead', 'Lead Angle')],
  [['swarf'], length('stockToLeave', 'Wall Stock to Leave')],
  [['additive'],
    { ...choice('preset', 'Print Settings', ...Object.entries(PRINT_PRESETS).map(([id, { name }]): Option => [id, name])),
      onChange: (preset, { values }) => Object.assign(values, presetValues(preset)) },
    length('layerHeight', 'Layer Height', 0.02), length('firstLayer', 'First Layer Height', 0.02),
    plain('perimeters', 'Walls'), measured('infill', 'Infill', '%'), plain('solidLayers', 'Solid Layers Top and Bottom'),
    group('Material'),
    measured('nozzleTemp', 'Nozzle Temperature', '°C'), measured('bedTemp', 'Bed Temperature', '°C'), length('filament', 'Filament Diameter', 0.05),
    group('Speed'),
    measured('speed', 'Print Speed', 'mm/s'), measured('firstSpeed', 'First Layer Speed', 'mm/s'), length('retract', 'Retraction', 0.1)],
  [PROBES, { ...length('approach', 'Start This Far Away'), zero: 2, otherwise: 10 }, { ...length('overtravel', 'Search Past the Surface By'), zero: 1, otherwise: 5 }],
  [['probewcs', 'probegeom'], { ...length('probeDepth', 'Touch This Far Below the Top'), zero: 1, otherwise: 5 }],
  [['profile2d'],
    length('leadIn', 'Lead-in Length'), length('leadOut', 'Lead-out Length'),
    ...[blank('pierce', "Pierce Time (blank = the tool's)", 's'), blank('power', "Power (blank = the tool's)", '%')].map((row): Field => ({ ...row, optional: true })),
    group('Tabs'), plain('tabs', 'Tabs on Each Outline'), { ...length('tabWidth', 'Tab Width'), when: op => (op.tabs ?? 0) > 0 }],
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
  [BORES, length('pitch', 'Pitch'), { ...length('breakThrough', 'Break-Through Depth'), above: undefined }],
  [['thread'],
    length('pitch', 'Thread Pitch'),
    choice('handed', 'Thread Hand', ['right', 'Right hand'], ['left', 'Left hand']),
    length('threadDia', 'Thread Diameter (0 = hole)'),
    plain('passes', 'Number of Passes'),
    { ...length('passStep', 'Stepover between passes'), when: op => (op.passes ?? 1) > 1 }],
  [['engrave'], length('depth', 'Engrave Depth')],
  [LEVELLED,
    group('Multiple Depths'), check('multiDepth', 'Multiple Depths'),
    { ...length('stepdown', 'Maximum Stepdown'), when: op => !!op.multiDepth }],
  [ROUGHING, idle(check('multiDepth', 'Multiple Depths'))],
  [['contour2d'], idle(check('finishPass', 'Finishing Passes'))],
];

// biome-ignore format: one row a line
const LINKING: Rows = [
  [['contour2d'], check('leadIn', 'Lead-In (Entry)')],
  [[...POCKETS, ...ROUGHING], idle(choice('rampType', 'Ramp Type', ['helix', 'Helix'], ['plunge', 'Plunge']))],
  [[...POCKETS, ...ROUGHING, 'horizontal'], angle('rampAngle', 'Ramp Angle')],
  ['all', idle(choice('retractPolicy', 'Retract Policy', ['min', 'Minimum retraction'], ['full', 'Full retraction']))],
  [MILLS, info('The tool stays down between passes where nothing is in its way, and retracts where something is.')],
];

export function opFields(kind: OpKind, { tab }: Pick<Command, 'tab'>): Field[] {
  const tabs = isTurning(kind) ? TURNING_TABS : [TOOL, GEOMETRY, heightRows(kind), PASSES, LINKING];
  const fields = rowsFor(kind, tabs[tab]);
  if (fields.some(field => !field.idle)) return fields;
  return [
    info(tab === 1 ? 'The whole model is machined.' : 'Nothing to set here for this operation.'),
    ...fields,
  ];
}
