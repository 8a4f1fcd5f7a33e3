// Fillet and Chamfer: edges rounded or cut off.
import { Wanted } from '../../kit/needed';
import type { FeatureOf } from '../../../../engine/kernel/types';
import { fmtVal, unitCaption } from '../../dialog/numbers';
import { mids, storedEdge } from '../../kit/picks';
import { check, choice, idle } from '../../kit/rows';
import { addCommands, command, made } from '../../table';
import type { Command, DialogField, ManipHandle } from '../../types';
import { isCornerItem } from '../../../selection/corners';
import type { SelectionItem } from '../../../selection/types';

/** Picked edges, or the rule that stands for them. */
interface Edges {
  sel: string;
  edges: SelectionItem[];
}

function storedEdges(record: FeatureOf<'fillet' | 'chamfer'> | null): Edges {
  const edges = record?.edges ?? [];
  return Array.isArray(edges)
    ? { sel: 'pick', edges: edges.map(storedEdge) }
    : { sel: edges.select, edges: [] };
}

const byPick = (v: Edges) => v.sel === 'pick';

function edgesOf(v: Edges) {
  if (byPick(v) && !v.edges.length) throw new Wanted('Select edges');
  return byPick(v) ? mids(v.edges) : { select: v.sel };
}

const edgesField: DialogField<Edges> & { key: 'edges' } = {
  key: 'edges',
  type: 'sel',
  filter: 'edges',
  corners: true,
  label: 'Edges/Faces/Features',
  hint: 'edges (double-click = loop)',
  when: byPick,
};

/** Also the way to edges without a mouse. */
const edgeRule: DialogField<Edges> & { key: 'sel' } = {
  key: 'sel',
  type: 'select',
  label: 'Edge Rule',
  options: [
    ['pick', 'Picked edges'],
    ['all', 'All edges'],
    ['vertical', 'All vertical edges'],
    ['top', 'Top edges'],
    ['bottom', 'Bottom edges'],
    ['horizontal', 'All horizontal edges'],
    ['circular', 'All round edges'],
  ],
};

/** A fillet or a chamfer always goes on along smooth edges. */
const TANGENT_CHAIN = idle(check('chain', 'Tangent Chain'));

/** One line that says what is rounded or cut: "4 Edges — 2 mm". */
const summary = <K extends 'radius' | 'distance'>(
  size: K,
): DialogField<Edges & Record<K, number>> & { type: 'list' } => ({
  key: 'list',
  type: 'list',
  rows({ values: v }) {
    const count = v.edges.length;
    const which = !byPick(v)
      ? v.sel === 'all'
        ? 'All edges'
        : `All ${v.sel} edges`
      : count
        ? `${count} ${count === 1 ? 'Edge' : 'Edges'}`
        : '';
    return which ? [`${which} — ${fmtVal(v[size])} ${unitCaption('mm')}`] : [];
  },
});

const ball =
  (key: string, tip: string) =>
  ({ values: v }: Command<Edges>): ManipHandle[] => {
    const [o] = byPick(v) ? mids(v.edges) : [];
    return o ? [{ o, n: [0, 0, 1], key, tip, unit: 'mm', ball: true }] : [];
  };

const fillet = command<
  Edges & { ftype: string; rtype: string; radius: number; chain: boolean; corner: string },
  'fillet'
>({
  name: 'Fillet',
  tip: 'Rounds edges.',
  icon: 'fillet',
  feature: 'fillet',
  presel: { key: 'edges', accept: isCornerItem },
  defaults: record => ({
    ftype: 'fillet',
    ...storedEdges(record),
    rtype: 'constant',
    radius: record?.radius ?? 2,
    chain: true,
    corner: 'rolling',
  }),
  fields: () => [
    {
      key: 'ftype',
      type: 'select',
      label: 'Type',
      options: [
        ['fillet', 'Fillet', 'fillet'],
        ['rule', 'Rule Fillet', 'fillet'],
      ],
    },
    summary('radius'),
    idle(
      choice(
        'rtype',
        'Radius Type',
        ['constant', 'Constant', 'fillet'],
        ['chord', 'Chord Length', 'dimension'],
        ['variable', 'Variable', 'spline'],
      ),
    ),
    edgesField,
    { ...edgeRule, when: v => v.ftype === 'rule' || !byPick(v) },
    { key: 'radius', type: 'number', label: 'Radius', step: 0.5 },
    TANGENT_CHAIN,
    idle(
      choice(
        'corner',
        'Corner Type',
        ['rolling', 'Rolling Ball', 'sphere'],
        ['setback', 'Setback', 'chamfer'],
      ),
    ),
  ],
  build: v => made('fillet', { name: 'Fillet', edges: edgesOf(v), radius: v.radius }),
  manip: ball('radius', 'Specify radius'),
});

// ---------- chamfer

interface Chamfer extends Edges {
  ctype: string;
  distance: number;
  distance2: number;
  angle: number;
  flip: boolean;
  chain: boolean;
  corner: string;
}

const ofType = (type: string) => (v: Chamfer) => v.ctype === type;

function buildChamfer(v: Chamfer) {
  const edges = edgesOf(v);
  if (ofType('angle')(v) && !(v.angle > 0 && v.angle < 90)) {
    throw new Error('The angle must be between 0 and 90 degrees');
  }
  return made('chamfer', {
    name: 'Chamfer',
    edges,
    distance: v.distance,
    distance2: ofType('two')(v) ? Number(v.distance2) || v.distance : undefined,
    angle: ofType('angle')(v) ? Number(v.angle) : undefined,
    flip: v.flip || undefined,
  });
}

const chamfer = command<Chamfer, 'chamfer'>({
  name: 'Chamfer',
  tip: 'Cuts edges off.',
  icon: 'chamfer',
  feature: 'chamfer',
  presel: { key: 'edges', accept: isCornerItem },
  defaults: record => ({
    ...storedEdges(record),
    ctype: record?.distance2 ? 'two' : record?.angle ? 'angle' : 'equal',
    distance: record?.distance ?? 1,
    distance2: record?.distance2 ?? record?.distance ?? 1,
    angle: record?.angle ?? 45,
    flip: !!record?.flip,
    chain: true,
    corner: 'chamfer',
  }),
  fields: () => [
    summary('distance'),
    {
      key: 'ctype',
      type: 'select',
      label: 'Type',
      options: [
        ['equal', 'Equal Distance', 'chamfer'],
        ['two', 'Two Distances', 'chamfer'],
        ['angle', 'Distance and Angle', 'chamfer'],
      ],
    },
    edgesField,
    edgeRule,
    {
      key: 'distance',
      type: 'number',
      label: v => (ofType('equal')(v) ? 'Distance' : 'Distance 1'),
      step: 0.5,
    },
    { key: 'distance2', type: 'number', label: 'Distance 2', step: 0.5, when: ofType('two') },
    { key: 'angle', type: 'number', label: 'Angle', unit: 'deg', when: ofType('angle') },
    { key: 'flip', type: 'check', label: 'Flip', when: v => !ofType('equal')(v) },
    TANGENT_CHAIN,
    idle(
      choice(
        'corner',
        'Corner Type',
        ['chamfer', 'Chamfer', 'chamfer'],
        ['miter', 'Miter', 'chamfer'],
        ['blend', 'Blend', 'fillet'],
      ),
    ),
  ],
  build: buildChamfer,
  manip: ball('distance', 'Specify distance'),
});

addCommands({ fillet, chamfer });
