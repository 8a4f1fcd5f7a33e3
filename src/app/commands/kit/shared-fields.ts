// Fields, option lists and first values that several commands have in common.
import { tellingName } from '../../document/names';
import '../../document/state';
import { A } from '../../state';
import type { Command, DialogField, Option } from '../types';

export const OPS: Option[] = [
  ['join', 'Join', 'combine'],
  ['cut', 'Cut', 'remove'],
  ['intersect', 'Intersect', 'intersect'],
  ['new', 'New Body', 'body'],
  ['newcomp', 'New Component', 'component'],
];

type Op = 'new' | 'join' | 'cut' | 'intersect';
export const opOf = (op: string): Op => (op === 'newcomp' ? 'new' : (op as Op));

export const sketchOptions = (): Option[] =>
  A.features.filter(f => f.type === 'sketch').map(f => [f.id, f.name || 'Sketch', 'sketch']);

/** The construction planes that a feature can lie on: not itself, and none that comes after it. */
export function planesBefore(id: string | null): Option[] {
  const own = A.features.findIndex(f => f.id === id);
  const later = new Set(own < 0 ? [A.cmd?.newId] : A.features.slice(own).map(f => f.id));
  return Object.entries(A.result.planes).flatMap(([plane, { name }]): Option[] =>
    later.has(plane) ? [] : [[plane, name || 'Plane', 'offplane']],
  );
}

export const PLANE_OPTS = (editId: string | null = null): Option[] => [
  ['XY', 'XY plane', 'plane'],
  ['XZ', 'XZ plane', 'plane'],
  ['YZ', 'YZ plane', 'plane'],
  ...planesBefore(editId),
  ['face', 'Picked face…', 'presspull'],
];

export const XYZ: (DialogField & { key: 'x' | 'y' | 'z' })[] = [
  { key: 'x', type: 'number' },
  { key: 'y', type: 'number' },
  { key: 'z', type: 'number' },
];

/** For a choice that asks for a pick: the next click answers it. */
export const waitForPick =
  (choice: string, key: string) =>
  (value: unknown, cmd: Command): void => {
    if (value === choice) cmd.activeField = cmd.fields.find(field => field.key === key) ?? null;
  };

/** The last sketch that the new feature comes after. */
export const lastSketchId = (): string | null =>
  A.features.slice(0, A.marker ?? A.features.length).findLast(f => f.type === 'sketch')?.id ?? null;

export const PATTERN_TYPE = {
  key: 'ptype', type: 'select', label: 'Pattern Type',
  options: [
    ['faces', 'Faces', 'presspull', 'Bodies'],
    ['bodies', 'Bodies', 'body'],
    ['features', 'Features', 'extrude'],
    ['components', 'Components', 'component', 'Bodies'],
  ] as Option[],
} as const; // biome-ignore format: a record

export const COMPUTE = {
  key: 'compute', type: 'select', label: 'Compute Option', idle: true,
  options: [['optimized', 'Optimized', 'computeall'], ['identical', 'Identical', 'pattern'], ['adjust', 'Adjust', 'params']] as Option[],
} as const; // biome-ignore format: a record

/** For what is made of a whole Hole feature. */
export const holeOptions = (): Option[] => [
  ['', '(pick a Hole feature)', 'hole'],
  ...A.features.filter(f => f.type === 'hole').map((f): Option => [f.id, tellingName(f), 'hole']),
];

const hasBodies = (): boolean => A.result.bodies.length > 0;
export const firstOp = (): Op => (hasBodies() ? 'join' : 'new');

/** The sheet thickness of the active rule, or 2 mm. */
export function smThickness(): number {
  const rules = A.smRules ?? {};
  const active = A.smActive ?? '';
  const thickness = Number(Object.hasOwn(rules, active) ? rules[active]?.thickness : 0);
  return thickness > 0 && Number.isFinite(thickness) ? thickness : 2;
}

/** A field for one body. */
export const bodyField = (label: string, hint: string): DialogField & { key: 'body' } => ({
  key: 'body', type: 'sel', filter: 'bodies', single: true, label, hint,
}); // biome-ignore format: a record
