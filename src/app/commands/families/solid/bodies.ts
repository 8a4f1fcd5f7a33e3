// Mirror, Rectangular Pattern and Combine: whole bodies reflected, repeated, and taken together.
import { takeHole } from '../../kit/clicked-hole';
import { Wanted } from '../../kit/needed';
import { gapOf } from '../../../../engine/kernel/derived-sizes';
import type { FeatureOf, FeatureRecord } from '../../../../engine/kernel/types';
import '../../../document/state';
import { bodiesFor, bodyOf, pickedBody, storedBody } from '../../kit/picks';
import { idle } from '../../kit/rows';
import { bodyField, COMPUTE, holeOptions, OPS, PATTERN_TYPE, planesBefore } from '../../kit/shared-fields';
import { addCommands, command, made } from '../../table';
import type { FieldOf, Option } from '../../types';
import type { SelectionItem } from '../../../selection/types';

const mirror = command<
  {
    ptype: string;
    body: SelectionItem[];
    plane: FeatureOf<'mirror'>['plane'];
    join: boolean;
    compute: string;
  },
  'mirror'
>({
  name: 'Mirror',
  tip: 'Makes the mirror image of a body.',
  icon: 'mirror',
  feature: 'mirror',
  presel: bodiesFor('body'),
  defaults: record => ({
    ptype: 'bodies',
    body: storedBody(record?.body),
    plane: record?.plane ?? 'YZ',
    join: record ? !!record.join : true,
    compute: 'optimized',
  }),
  fields: () => [
    idle(PATTERN_TYPE),
    bodyField('Objects', 'a body'),
    {
      key: 'plane',
      type: 'select',
      label: 'Mirror Plane',
      options: ({ editId }) => [
        ...['YZ', 'XZ', 'XY'].map((plane): Option => [plane, `${plane} plane`, 'plane']),
        ...planesBefore(editId),
      ],
    },
    { key: 'join', type: 'check', label: 'Join to original' },
    COMPUTE,
  ],
  build: v => made('mirror', { name: 'Mirror', body: pickedBody(v), plane: v.plane, join: !!v.join }),
});

// ---------- rectangular pattern

interface Values extends Record<'nx' | 'dx' | 'ny' | 'dy', number> {
  ptype: 'faces' | 'bodies' | 'features' | 'components';
  body: SelectionItem[];
  feat: string;
  axes: string;
  dist: 'spacing' | 'extent';
  dtype: 'one' | 'sym';
  compute: string;
}

/** A record holds spacings; a pattern that was given by its whole extent shows those when edited. */
function patternDefaults(record: FeatureOf<'pattern'> | null): Values {
  const {
    feature,
    body,
    axes = 'xy',
    nx = 3,
    dx = 20,
    ny = 1,
    dy = 20,
    sym,
    span,
  }: Partial<FeatureOf<'pattern'>> = record ?? {};
  return {
    ptype: feature ? 'features' : 'bodies',
    body: storedBody(body),
    feat: feature ?? '',
    axes,
    dist: span ? 'extent' : 'spacing',
    nx,
    dx: span?.x ?? dx,
    ny,
    dy: span?.y ?? dy,
    dtype: sym ? 'sym' : 'one',
    compute: 'optimized',
  };
}

const ofFeature = (v: Values) => v.ptype === 'features';
const byExtent = (v: Values) => v.dist === 'extent';
const row = (count: 'nx' | 'ny', gap: 'dx' | 'dy'): FieldOf<Values>[] => [
  { key: count, type: 'number', label: 'Quantity', zero: 1 },
  {
    key: gap,
    type: 'number',
    label: v => (byExtent(v) ? 'Distance' : 'Spacing'),
    to: v => (byExtent(v) ? `span.${gap[1]}` : gap),
  },
];

const pattern = command<Values, 'pattern'>({
  name: 'Rectangular Pattern',
  tip: 'Repeats a body or a hole in rows.',
  icon: 'pattern',
  feature: 'pattern',
  presel: bodiesFor('body'),
  takes: takeHole,
  defaults: patternDefaults,
  fields: () => {
    const features = holeOptions();
    return [
      PATTERN_TYPE,
      { ...bodyField('Objects', 'a body'), when: v => !ofFeature(v) },
      { key: 'feat', type: 'select', label: 'Feature', options: features, when: ofFeature },
      {
        key: 'axes', type: 'select', label: 'Axes',
        options: ['xy', 'xz', 'yz'].map(axes => [axes, `${axes[0].toUpperCase()} and ${axes[1].toUpperCase()} axes`, 'axis']),
      },
      {
        key: 'dist', type: 'select', label: 'Distribution',
        options: [['spacing', 'Spacing', 'pattern'], ['extent', 'Extent', 'dimension']],
      },
      ...row('nx', 'dx'),
      ...row('ny', 'dy'),
      {
        key: 'dtype', type: 'select', label: 'Direction Type',
        options: [['one', 'One Direction', 'extrude'], ['sym', 'Symmetric', 'mirror']],
      },
      COMPUTE,
    ];
  }, // biome-ignore format: a table
  build(v) {
    if (ofFeature(v) && !v.feat)
      throw new Wanted('Pick the Hole feature to pattern (Features works with holes)');
    return made('pattern', {
      name: 'Rectangular Pattern',
      feature: ofFeature(v) ? v.feat : undefined,
      body: ofFeature(v) ? undefined : pickedBody(v),
      nx: v.nx,
      dx: byExtent(v) ? gapOf(v.dx, v.nx) : v.dx,
      ny: v.ny,
      dy: byExtent(v) ? gapOf(v.dy, v.ny) : v.dy,
      span: byExtent(v) ? { x: v.dx, y: v.dy } : undefined,
      axes: v.axes,
      sym: v.dtype === 'sym' || undefined,
    });
  },
});

// ---------- combine

const combine = command<
  {
    target: SelectionItem[];
    tool: SelectionItem[];
    op: FeatureRecord['op'];
    newcomp: boolean;
    keep: boolean;
  },
  'combine'
>({
  name: 'Combine',
  tip: 'Joins two bodies, or cuts one with the other.',
  icon: 'combine',
  feature: 'combine',
  defaults: record => ({
    target: storedBody(record?.target),
    tool: storedBody(record?.tool),
    op: record?.op ?? 'join',
    newcomp: false,
    keep: !!record?.keepTool,
  }),
  fields: () => [
    { key: 'target', type: 'sel', filter: 'bodies', single: true, label: 'Target Body', hint: 'target body' },
    { key: 'tool', type: 'sel', filter: 'bodies', single: true, label: 'Tool Bodies', hint: 'tool body' },
    { key: 'op', type: 'select', label: 'Operation', options: OPS.slice(0, 3) },
    { key: 'newcomp', type: 'check', label: 'New Component', idle: true },
    { key: 'keep', type: 'check', label: 'Keep Tools' },
  ],
  build(v) {
    const [target, tool] = [bodyOf(v.target), bodyOf(v.tool)];
    if (!target || !tool) throw new Wanted('Pick a target and a tool body');
    return made('combine', { name: 'Combine', target, tool, op: v.op, keepTool: !!v.keep });
  },
});

addCommands({ mirror, pattern, combine });
