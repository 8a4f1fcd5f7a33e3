// The six dialogs that hold a face of one component to a face of another.
import { Wanted } from '../../../app/commands/kit/needed';
import { picksFor } from '../../../app/commands/kit/picks';
import { addCommands, command, made } from '../../../app/commands/table';
import type { FieldOf, Option } from '../../../app/commands/types';
import type { SelectionItem } from '../../../app/selection/types';
import type { Vec3 } from '../../../base/vec';
import type { FeatureOf, FeatureRecord } from '../../../engine/kernel/types';
import type { ConstraintKind } from '../../../engine/motion/kinds';
import { movingComp, seatOf, storedSeat, UP } from './picks';

type Side = 'c1' | 'c1b' | 'c2' | 'c2b';
interface ConstraintValues extends Record<Side, SelectionItem[]> {
  kind: ConstraintKind;
  flip: boolean;
  offset: number;
  angle: number;
}

const KINDS: Record<ConstraintKind, [label: string, does: string]> = {
  align: ['Align', 'The two faces become coplanar (facing each other unless flipped).'],
  angle: ['Angle', 'The second face is rotated to the angle from the first.'],
  center: ['Center', 'The face centres coincide.'],
  tangent: ['Tangent', 'The second face touches the first at the picked point.'],
  width: [
    'Width',
    'The moving part is centred between two walls of the fixed part (like a tab in a slot): the middle of its two faces lands on the middle of the two walls.',
  ],
};

const is =
  (...kinds: ConstraintKind[]) =>
  (v: ConstraintValues) =>
    kinds.includes(v.kind);
const face = { type: 'sel', filter: 'faces', single: true } as const;

const CHOOSER: FieldOf<ConstraintValues> = {
  key: 'kind',
  type: 'icons',
  label: 'Type',
  options: Object.entries(KINDS).map(([kind, [label]]): Option => [kind, `${kind}c`, label]),
};

// biome-ignore format: a field a line
const FIELDS: FieldOf<ConstraintValues>[] = [
  { key: 'c1', ...face, label: 'Component 1', hint: 'a face of the fixed component' },
  { key: 'c1b', ...face, label: 'Component 1, other side', when: is('width'), hint: 'the facing wall on the fixed component' },
  { key: 'c2', ...face, label: 'Component 2', hint: 'a face of the component that moves' },
  { key: 'c2b', ...face, label: 'Component 2, other side', when: is('width'), hint: 'the opposite face of the moving component' },
  { key: 'offset', type: 'number', label: 'Offset', when: is('align', 'tangent', 'width') },
  { key: 'angle', type: 'number', label: 'Angle', unit: 'deg', when: is('angle') },
  { key: 'flip', type: 'check', label: 'Flip', when: is('align') },
  { key: 'hint', type: 'info', text: ({ values }) => KINDS[values.kind][1] },
];

function defaults(f: FeatureOf<'constraint'> | null, kind: ConstraintKind): ConstraintValues {
  const stored = (side: 1 | 2, point?: Vec3, normal = UP) =>
    f && point ? storedSeat('face', { point, normal, body: f[`body${side}`], comp: f[`comp${side}`] }) : [];
  return {
    kind: f && Object.hasOwn(KINDS, f.kind) ? f.kind : kind,
    c1: stored(1, f?.p1, f?.n1),
    c1b: stored(1, f?.p1b, f?.n1b),
    c2: stored(2, f?.p2, f?.n2),
    c2b: stored(2, f?.p2b, f?.n2b),
    flip: !!f?.flip,
    offset: f?.offset ?? 0,
    angle: f?.angle ?? 0,
  };
}

function build(v: ConstraintValues, { record }: { record: FeatureRecord | null }) {
  const [one, wall, two, other] = [v.c1, v.c1b, v.c2, v.c2b].map(([item]) => seatOf(item));
  if (!one || !two) throw new Wanted('Pick a face on each component');
  const comp2 = movingComp(two);
  if (one.comp === comp2) throw new Error('Pick faces on two different components');
  const width = v.kind === 'width';
  if (width && !(wall && wall.comp !== comp2 && other?.comp === comp2))
    throw new Error('Width needs two walls on component 1 and two faces on component 2');
  return made('constraint', {
    name: `${KINDS[v.kind][0]} Constraint`,
    kind: v.kind,
    ...{ comp1: one.comp, body1: one.body, p1: one.point, n1: one.normal },
    ...{ comp2, body2: two.body, p2: two.point, n2: two.normal },
    ...(width && { p1b: wall?.point, n1b: wall?.normal, p2b: other?.point, n2b: other?.normal }),
    flip: v.flip,
    offset: Number(v.offset) || 0,
    angle: Number(v.angle) || 0,
    carries: record ? record.carries : 'groups',
  });
}

const constraintCmd = (name: string, kind: ConstraintKind, chooses = false) =>
  command<ConstraintValues, 'constraint'>({
    feature: 'constraint',
    editTitle: name,
    presel: picksFor('c1', 'face'),
    defaults: record => defaults(record, kind),
    fields: () => (chooses ? [CHOOSER, ...FIELDS] : FIELDS),
    build,
  });

addCommands({ constrain: constraintCmd('Constrain Components', 'align', true) });
for (const [kind, [label]] of Object.entries(KINDS))
  addCommands({ [`${kind}c`]: constraintCmd(`${label} Constraint`, kind as ConstraintKind) });
