// The kinds of operation: name, icon, and what a new one starts with.

// biome-ignore format: a table
export const PRINT_DEFAULTS = {
  layerHeight: 0.2, firstLayer: 0.25, lineWidth: 0.45, perimeters: 2, infill: 20, solidLayers: 3,
  support: 'none', supportAngle: 50, supportGap: 0.8, supportSpacing: 2.5,
  filament: 1.75, nozzleTemp: 210, bedTemp: 60, speed: 50, firstSpeed: 20, travel: 150, retract: 0.8, brim: 0,
};

// biome-ignore format: a table
export const PRINT_PRESETS = {
  draft: { name: 'Draft (0.28 mm, fast)', layerHeight: 0.28, perimeters: 2, infill: 15, speed: 70 },
  standard: { name: 'Standard (0.20 mm)', layerHeight: 0.2, perimeters: 2, infill: 20, speed: 50 },
  fine: { name: 'Fine (0.12 mm)', layerHeight: 0.12, perimeters: 3, infill: 20, speed: 40 },
  strong: { name: 'Strong (0.20 mm, 4 walls, 40 %)', layerHeight: 0.2, perimeters: 4, infill: 40, solidLayers: 5, speed: 45 },
};

export function presetValues(preset: unknown): Partial<typeof PRINT_DEFAULTS> {
  const { name, ...values } = Object.entries(PRINT_PRESETS).find(([id]) => id === preset)?.[1] ?? {
    name: '',
  };
  return values;
}

const CLEARING = { multiDepth: true, stepover: 0.4, stockToLeave: 0.5, stepdown: 3, rampAngle: 2 };
const SURFACE = { stepover: 1 };
const BORE = { pitch: 1, breakThrough: 0.5, minDia: 0, maxDia: 0 };
const TURN = { side: 'outer', stepdown: 1.5, turnClear: 2, feedRev: null, css: null };
const PROBE = { coolant: 'disabled', overtravel: 5, approach: 10, probeDepth: 5, tol: 0.05, feature: 'bore' };
const TILT = { maxTilt: 30, lead: 0 };

// biome-ignore format: a table
const KINDS = {
  face: ['Face', 'mfg_face', { stepover: 0.95, multiDepth: true }],
  contour2d: ['2D Contour', 'mfg_contour2d', { leadIn: true }],
  pocket2d: ['2D Pocket', 'mfg_pocket2d', { ...CLEARING, stockToLeave: 0, stepdown: 2 }],
  adaptive2d: ['2D Adaptive Clearing', 'mfg_adaptive2d', CLEARING],
  drill: ['Drill', 'mfg_drill', { cycle: 'drill', peckDepth: 3, breakThrough: 0 }],
  adaptive: ['Adaptive Clearing', 'mfg_adaptive', CLEARING],
  pocket3d: ['Pocket Clearing', 'mfg_pocket3d', CLEARING],
  parallel: ['Parallel', 'mfg_parallel', { stepover: 1, angle: 0 }],
  chamfer2d: ['2D Chamfer', 'mfg_chamfer2d', { chamferWidth: 1, tipOffset: 1 }],
  bore: ['Bore', 'mfg_bore', BORE],
  thread: ['Thread', 'mfg_thread', { pitch: 1.5, passes: 1, passStep: 0.1, handed: 'right', threadDia: 0, minDia: 0, maxDia: 0 }],
  trace: ['Trace', 'mfg_trace', {}],
  engrave: ['Engrave', 'mfg_engrave', { depth: 0.5 }],
  contour3d: ['Contour', 'mfg_adaptive', { stepdown: 0.5 }],
  radial: ['Radial', 'mfg_parallel', SURFACE],
  spiral: ['Spiral', 'mfg_parallel', SURFACE],
  circular: ['Circular', 'mfg_bore', BORE],
  horizontal: ['Horizontal', 'mfg_pocket3d', { stepover: 0.5 }],
  ramp: ['Ramp', 'mfg_adaptive', { stepdown: 0.5 }],
  scallop: ['Scallop', 'mfg_parallel', SURFACE],
  steep: ['Steep and Shallow', 'mfg_parallel', { stepover: 1, slope: 45, stepdown: 0.5 }],
  pencil: ['Pencil', 'mfg_parallel', { stepover: 0.5 }],
  project: ['Project', 'mfg_trace', { depth: 0.2, sketch: '' }],
  morph: ['Morph', 'mfg_parallel', SURFACE],
  morphedspiral: ['Morphed Spiral', 'mfg_pocket3d', SURFACE],
  flow: ['Flow', 'mfg_parallel', SURFACE],
  slot: ['Slot', 'mfg_pocket2d', { multiDepth: true, stepover: 0.4, stepdown: 2 }],
  dovetail: ['Dovetail', 'dovetail', { radialStep: 1, overrun: 2 }],
  deburr: ['Deburr', 'mfg_chamfer2d', { chamferWidth: 0.3, tipOffset: 0.5 }],
  blend: ['Blend', 'mfg_flow', SURFACE],
  profile2d: ['2D Profile', 'mfg_contour2d', { leadIn: 3, leadOut: 1, tabs: 0, tabWidth: 1, standoff: 1, compensation: 'kerf', coolant: 'disabled' }],
  additive: ['FFF Print', 'print3d', { ...PRINT_DEFAULTS, preset: 'standard', coolant: 'disabled', lineWidth: null }],
  probewcs: ['Probe WCS', 'mfg_wcs', { ...PROBE, feature: 'top' }],
  probegeom: ['Probe Geometry', 'measure', { ...PROBE, nominal: 0 }],
  inspectsurf: ['Inspect Surface', 'measure', { ...PROBE, spacing: 20, edgeMargin: 3 }],
  turnface: ['Turning Face', 'mfg_face', { ...TURN, stepdown: 1 }],
  turnrough: ['Turning Profile Roughing', 'mfg_adaptive2d', { ...TURN, stockToLeave: 0.3, axialStock: 0.1 }],
  turnfinish: ['Turning Profile Finishing', 'mfg_contour2d', TURN],
  turngroove: ['Turning Groove', 'mfg_pocket2d', { ...TURN, peckDepth: 0 }],
  turnsingle: ['Turning Single Groove', 'mfg_pocket2d', { ...TURN, position: 10, depth: 1, diameter: null, peckDepth: 0 }],
  turnpart: ['Turning Part (cut off)', 'splitbody', { ...TURN, peckDepth: 0 }],
  turnthread: ['Turning Thread', 'thread', { ...TURN, pitch: 1.5, passes: 6, threadStart: 0, threadLength: 0, spring: true }],
  turnchamfer: ['Turning Chamfer', 'mfg_chamfer2d', { ...TURN, chamferWidth: 0.5, shoulders: true }],
  turntransfer: ['Turning Stock Transfer', 'move', TURN],
  flow5: ['Multi-Axis Flow', 'mfg_parallel', { ...TILT, stepover: 1 }],
  mclearing: ['Multi-Axis Clearing', 'mfg_adaptive', { ...CLEARING, ...TILT, maxTilt: 20 }],
  mcontour: ['Multi-Axis Contour', 'mfg_adaptive', { ...TILT, stepdown: 0.5 }],
  swarf: ['Swarf', 'mfg_parallel', {}],
  rotary: ['Rotary', 'mfg_parallel', SURFACE],
} satisfies Record<string, [name: string, icon: string, defaults: object]>;

export type OpKind = keyof typeof KINDS;

export const OP_TYPES = new Map(
  Object.entries(KINDS).map(([kind, [name, icon, defaults]]) => [
    kind as OpKind,
    { name, icon, defaults: defaults as object },
  ]),
);

export const isOpKind = (kind: unknown): kind is OpKind => OP_TYPES.has(kind as OpKind);
export const kindName = (kind: OpKind): string => OP_TYPES.get(kind)!.name;
export const isTurning = (kind: string): boolean => kind.startsWith('turn');

// biome-ignore format: a list
export const SURFACES: OpKind[] = ['parallel', 'radial', 'spiral', 'scallop', 'steep', 'pencil', 'morph', 'morphedspiral', 'flow', 'blend', 'flow5'];
export const WATERLINES: OpKind[] = ['contour3d', 'ramp', 'steep', 'mcontour'];
/** They clear whatever stands round the part. */
export const ADAPTIVE: OpKind[] = ['adaptive2d', 'adaptive', 'pocket3d', 'mclearing'];
/** They go down in one pass or in several. */
export const LEVELLED: OpKind[] = ['pocket2d', 'slot', 'face', 'contour2d', 'trace'];
export const PROBES: OpKind[] = ['probewcs', 'probegeom', 'inspectsurf'];
export const BLADES: OpKind[] = ['turngroove', 'turnsingle', 'turnpart'];
