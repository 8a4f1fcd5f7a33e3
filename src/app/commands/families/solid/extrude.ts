// Extrude: areas or an open curve of a sketch, drawn out along its normal.
import { Wanted } from '../../kit/needed';
import { add, dot, scale, sub, type Vec3 } from '../../../../base/vec';
import { bodyInfo } from '../../../../engine/kernel';
import type { FeatureOf } from '../../../../engine/kernel/types';
import { toast } from '../../../../ui/messages';
import { A } from '../../../state';
import { taperShown } from '../../hooks';
import { bodyOf, curveOf, pts, storedFace } from '../../kit/picks';
import { curveCentre, profileCentroid, profSel } from '../../kit/profiles';
import { firstOp, lastSketchId, opOf, OPS, waitForPick } from '../../kit/shared-fields';
import {
  firstSketch,
  hideSketch,
  openOutline,
  profileWanted,
  showSketch,
  sketchField,
  type SketchPicks,
  storedSketch,
} from '../../kit/sketch-based';
import { addCommands, command, made } from '../../table';
import type { Command, FieldOf, ManipHandle } from '../../types';
import type { Picked, SelectionItem } from '../../../selection/types';

// ---------- values

type Extrude = FeatureOf<'extrude'>;

interface Values extends SketchPicks {
  type: 'solid' | 'thin' | 'surface';
  tchain: boolean;
  start: 'profile' | 'offset' | 'object';
  startOffset: number;
  startObj: SelectionItem[];
  dir: 'one' | 'two' | 'sym';
  half: 'half' | 'whole';
  extent: NonNullable<Extrude['extent']>;
  distance: number;
  toObj: SelectionItem[];
  extend: Extrude['extend'];
  toOffset: number;
  flip: boolean;
  taper: number;
  distance2: number;
  taper2: number;
  wallT: number;
  wallLoc: NonNullable<Extrude['thin']>['loc'];
  op: string;
  targets: SelectionItem[];
}

const FIRST: Omit<Values, keyof SketchPicks | 'op'> = {
  type: 'solid', tchain: true,
  start: 'profile', startOffset: 0, startObj: [],
  dir: 'one', half: 'half',
  extent: 'distance', distance: 10, toObj: [], extend: 'adjacent', toOffset: 0, flip: false,
  taper: 0, distance2: 10, taper2: 0,
  wallT: 1, wallLoc: 'side1',
  targets: [],
}; // biome-ignore format: values that belong together stand together

function defaults(record: Extrude | null): Values {
  if (!record) return { ...structuredClone(FIRST), ...firstSketch(), op: firstOp() };
  const { thin, startFace, toFace, startOffset = 0, distance2 = 0, exprs = {} } = record;
  return {
    ...storedSketch(record, record.profileChain ?? thin?.chain),
    type: record.surface ? 'surface' : thin ? 'thin' : 'solid',
    tchain: true,
    start: startFace ? 'object' : startOffset || exprs.startOffset ? 'offset' : 'profile',
    startOffset,
    startObj: startFace ? [storedFace(startFace.o)] : [],
    dir: record.symmetric ? 'sym' : distance2 || exprs.distance2 ? 'two' : 'one',
    // Scripts leave it out, and give the whole length.
    half: record.symmetric && !record.half ? 'whole' : 'half',
    extent: record.extent ?? 'distance',
    distance: record.distance,
    toObj: toFace ? [storedFace(toFace.o)] : [],
    extend: record.extend ?? 'adjacent',
    toOffset: record.toOffset ?? 0,
    flip: !!record.flip,
    taper: record.taper ?? 0,
    distance2,
    taper2: record.taper2 ?? 0,
    wallT: thin?.t ?? 1,
    wallLoc: thin?.loc ?? 'side1',
    op: record.op ?? 'new',
    targets: (record.targets ?? []).map(body => ({ kind: 'body', body })),
  };
}

// ---------- fields

const solid = (v: Values) => v.type !== 'surface';
const two = (v: Values) => v.dir === 'two';
const extent = (kind: string) => (v: Values) => v.extent === kind;

const rows = (): FieldOf<Values>[] => [
  {
    key: 'type', type: 'icons', label: 'Type', when: solid,
    options: [['solid', 'extrude', 'Extrude'], ['thin', 'shell', 'Thin Extrude']],
  },
  { key: 'profiles', type: 'sel', filter: 'profiles', label: 'Profiles', hint: 'closed sketch profiles' },
  {
    key: 'curve', type: 'sel', filter: 'curves', single: true, label: 'Open Curve', hint: 'an open sketch curve',
    when: v => v.type !== 'solid',
  },
  openOutline(v => v.type === 'solid'),
  { key: 'tchain', type: 'check', label: 'Tangent Chain', idle: true, when: v => v.type === 'thin' },
  sketchField(),
  {
    key: 'start', type: 'select', label: 'Start', onChange: waitForPick('object', 'startObj'),
    options: [['profile', 'Profile Plane', 'plane'], ['offset', 'Offset', 'offplane'], ['object', 'Object', 'body']],
  },
  { key: 'startOffset', type: 'number', label: 'Offset', when: v => v.start !== 'profile' },
  {
    key: 'startObj', type: 'sel', filter: 'faces', single: true, label: 'Object', hint: 'a face or plane to start from',
    when: v => v.start === 'object',
  },
  {
    key: 'dir', type: 'select', label: 'Direction',
    options: [['one', 'One Side', 'extrude'], ['two', 'Two Sides', 'extrude'], ['sym', 'Symmetric', 'mirror']],
  },
  {
    key: 'half', type: 'icons', label: 'Measurement', when: v => v.dir === 'sym',
    options: [['half', 'dimension', 'Half Length'], ['whole', 'extrude', 'Whole Length']],
  },
  { key: 'g1', type: 'group', label: 'Side 1', when: two },
  {
    key: 'extent', type: 'select', label: 'Extent Type', onChange: waitForPick('object', 'toObj'),
    options: [['distance', 'Distance', 'dimension'], ['object', 'To Object', 'body'], ['all', 'All', 'extrude']],
  },
  { key: 'distance', type: 'number', label: 'Distance', when: v => !solid(v) || v.extent === 'distance' },
  {
    key: 'toObj', type: 'sel', filter: 'faces', single: true, label: 'Object',
    hint: 'the face or plane to extrude up to', when: extent('object'),
  },
  {
    key: 'extend', type: 'icons', label: 'Extend', when: extent('object'),
    options: [['selected', 'presspull', 'To Selected Face'], ['adjacent', 'extrude', 'To Adjacent Faces']],
  },
  { key: 'toOffset', type: 'number', label: 'Offset', when: extent('object') },
  { key: 'flip', type: 'check', label: 'Flip', when: extent('all') },
  { key: 'taper', type: 'number', label: 'Taper Angle', unit: 'deg', when: taperShown },
  { key: 'g2', type: 'group', label: 'Side 2', when: two },
  { key: 'distance2', type: 'number', label: 'Distance', when: two },
  { key: 'taper2', type: 'number', label: 'Taper Angle', unit: 'deg', when: v => two(v) && taperShown() },
  { key: 'gE', type: 'groupend', when: two },
  { key: 'wallT', type: 'number', label: 'Wall Thickness', to: 'thin.t', when: v => v.type === 'thin' },
  {
    key: 'wallLoc', type: 'icons', label: 'Wall Location', when: v => v.type === 'thin',
    options: [['side1', 'offsetface', 'Side 1'], ['side2', 'offsetface', 'Side 2'], ['center', 'mirror', 'Center']],
  },
  { key: 'op', type: 'select', label: 'Operation', options: OPS },
  {
    key: 'targets', type: 'sel', filter: 'bodies', label: 'Objects To Cut',
    hint: 'the bodies to cut (all touched bodies when empty)',
    when: v => limited(v.op),
  },
]; // biome-ignore format: a table

/** What acts on a surface, too. */
const OF_SURFACES = ['type', 'profiles', 'curve', 'sketch', 'distance'];

const fields = (): FieldOf<Values>[] =>
  rows().map(row => (row.idle || OF_SURFACES.includes(row.key) ? row : { ...row, idle: v => !solid(v) }));

/** Operations that may be kept to some of the bodies. */
const limited = (op: string) => op === 'cut' || op === 'intersect';

// ---------- record

const pickedCurve = (v: Values) => (v.type === 'solid' ? null : curveOf(v.curve));

function build(v: Values, { record }: Command<Values>) {
  const curve = pickedCurve(v);
  return v.type === 'surface' ? buildSurface(v, curve) : buildSolid(v, curve, record?.thin);
}

function buildSurface(v: Values, curve: Picked<'curve'> | null) {
  const surface = { name: 'Extrude', surface: true, distance: v.distance };
  if (curve) return made('extrude', { ...surface, sketch: curve.sketch, profileChain: curve.entity });
  if (!v.sketch || !v.profiles.length) throw new Wanted('Pick a profile or an open curve');
  return made('extrude', { ...surface, sketch: v.sketch, profiles: profSel(v.sketch, v.profiles) });
}

function buildSolid(v: Values, curve: Picked<'curve'> | null, before: Extrude['thin']) {
  const thin = v.type === 'thin';
  const sketch = curve?.sketch ?? v.sketch;
  if (!sketch) throw new Wanted('Pick a sketch');
  if (!curve && !v.profiles.length)
    throw thin ? new Wanted('Select at least one profile') : profileWanted(sketch);
  if (thin && !(v.wallT > 0)) throw new Error('Wall Thickness must be greater than zero');
  if (v.start === 'object' && !v.startObj.length) throw new Wanted('Pick the face or plane to start from');
  const toObject = v.extent === 'object';
  if (toObject && !v.toObj.length) throw new Wanted('Pick the face to extrude up to');
  const all = v.extent === 'all';
  const symmetric = v.dir === 'sym';
  return made('extrude', {
    name: 'Extrude',
    targets: limited(v.op) && v.targets.length ? v.targets.map(item => bodyOf([item])!) : undefined,
    sketch,
    profiles: curve ? null : profSel(sketch, v.profiles),
    distance: all ? throughAll(v, sketch) : v.distance,
    distance2: v.dir === 'two' ? v.distance2 : 0,
    symmetric,
    half: symmetric ? v.half !== 'whole' : undefined,
    taper: v.taper || 0,
    taper2: v.dir === 'two' ? v.taper2 || 0 : 0,
    startOffset: v.start === 'profile' ? 0 : v.startOffset,
    startFace: v.start === 'object' ? { o: pts(v.startObj)[0] } : null,
    extent: v.extent,
    toFace: toObject ? { o: pts(v.toObj)[0] } : null,
    extend: toObject ? v.extend : undefined,
    toOffset: toObject ? Number(v.toOffset) || 0 : 0,
    flip: all ? v.flip : undefined,
    thin: thin
      ? {
          t: Number(v.wallT),
          loc: v.wallLoc || 'side1',
          chain: curve?.entity ?? null,
          tangent: v.tchain,
          curved: before ? before.curved : true,
        }
      : undefined,
    op: opOf(v.op),
  });
}

/** A metre, or as many as it takes to leave the model on the far side. */
function throughAll(v: Values, sketch: string): number {
  const plane = A.result.sketches[sketch]?.plane;
  const corners = A.result.bodies.flatMap(body => {
    const { min, max } = bodyInfo(body);
    return [0, 1, 2, 3, 4, 5, 6, 7].map(
      (i): Vec3 => [0, 1, 2].map(k => ((i >> k) & 1 ? max : min)[k]) as Vec3,
    );
  });
  const far = plane ? Math.max(0, ...corners.map(p => Math.abs(dot(sub(p, plane.o), plane.n)))) : 0;
  const length = Math.max(1, Math.ceil(far / 1000)) * 1000;
  return v.flip ? -length : length;
}

// ---------- handles

function handles({ values: v }: Command<Values>): ManipHandle[] {
  const curve = pickedCurve(v);
  const centre = curve ? curveCentre(curve) : profileCentroid(v.sketch, v.profiles);
  if (!centre) return [];
  const o = solid(v) && v.start === 'offset' ? add(centre.o, scale(centre.n, v.startOffset)) : centre.o;
  const arrow = { o, tip: 'Specify distance and taper angle', unit: 'mm' };
  const list: ManipHandle[] = [];
  if (!solid(v) || v.extent === 'distance') list.push({ ...arrow, n: centre.n, key: 'distance' });
  if (solid(v) && two(v)) list.push({ ...arrow, n: scale(centre.n, -1), key: 'distance2' });
  return list;
}

addCommands({
  extrude: command<Values, 'extrude'>({
    name: 'Extrude',
    tip: 'Adds depth to a sketch profile or face.',
    icon: 'extrude',
    feature: 'extrude',
    defaults,
    fields,
    build,
    onOpen(cmd) {
      showSketch(cmd);
      if (!cmd.editId && !lastSketchId()) toast('Create a sketch first (it needs a closed shape)');
    },
    after: hideSketch,
    manip: handles,
  }),
});
