// Hole: round bores where the user clicks on faces or points of sketches, plain or to a screw size.
import { near3, scale, type Vec3 } from '../../../../base/vec';
import { HOLE_SIZES } from '../../../../engine/fasteners/sizes';
import { holeCentres, pickKey } from '../../../../engine/kernel';
import { getPt } from '../../../../engine/sketchcore';
import type { FeatureOf, FeatureRecord } from '../../../../engine/kernel/types';
import type { Picked, SelectionItem } from '../../../selection/types';
import { A } from '../../../state';
import { pickedNormal, pts } from '../../kit/picks';
import { type HeadRoom, roomForHead, tapDrill, THREADS } from '../../kit/sizes';
import { addCommands, command, made } from '../../table';
import type { Command, FieldOf, ManipHandle } from '../../types';

type Centre = Extract<SelectionItem, { kind: 'point' }>;
type Values = typeof FIRST & { points: Centre[]; lastSize: string; room: Partial<HeadRoom> };

const FIRST = {
  placement: 'single',
  extents: 'all', holetype: 'simple', drillpoint: 'flat',
  taptype: 'clearance', size: 'M4', thread: 'M5', modeled: false,
  diameter: 4.5, depth: 10,
  cbd: 8, cbdepth: 4, csd: 9, csa: 90,
}; // biome-ignore format: values that belong together stand together

/** The point of a sketch under a hole, unless that has been deleted: then OK takes the hole as it stands. */
const pointUnder = (on: Centre['on'] | null): Centre['on'] =>
  on && A.features.some(({ id, entities = [] }) => id === on.sketch && getPt(entities, on)) ? on : undefined;

function defaults(record: FeatureOf<'hole'> | null): Values {
  if (!record) return { ...FIRST, points: [], lastSize: FIRST.size, room: FIRST };
  const { n, cbore, csink, diameter } = record;
  const size = Object.keys(HOLE_SIZES).find(name => HOLE_SIZES[name] === diameter) ?? 'custom';
  const room = roomForHead(record.thread ?? size) ?? { cbdepth: 3, csd: 9 };
  const centres = holeCentres(record, A.result.sketches);
  return {
    placement: centres.length > 1 ? 'multi' : 'single',
    points: centres.map(
      (point, i): Centre => ({
        kind: 'point',
        body: null,
        point,
        normal: n ?? pickedNormal(record, point),
        on: pointUnder(record.sketchPts?.[i]),
      }),
    ),
    extents: record.through ? 'all' : 'distance',
    holetype: cbore ? 'cbore' : csink ? 'csink' : 'simple',
    drillpoint: record.drillpoint ?? 'flat',
    taptype: record.tapped ? 'tapped' : (record.taptype ?? 'clearance'),
    size,
    lastSize: size,
    thread: record.thread ?? (record.tapped ? 'Custom' : FIRST.thread),
    modeled: !!record.modeled,
    diameter,
    depth: record.depth || 10,
    cbd: cbore?.d ?? (size === 'custom' ? 8 : widthForHead(diameter)),
    cbdepth: cbore?.depth ?? room.cbdepth,
    csd: csink?.d ?? room.csd,
    csa: csink?.angle || 90,
    room,
  };
}

// ---------- fields

const kind = (type: string) => (v: Values) => v.holetype === type;
const tap = (type: string) => (v: Values) => v.taptype === type;
const blind = (v: Values) => v.extents !== 'all';

const fields = (): FieldOf<Values>[] => [
  {
    key: 'placement', type: 'icons', label: 'Placement', idle: true,
    options: [['single', 'skpoint', 'Single Hole'], ['multi', 'skrpat', 'Multiple Holes']],
  },
  {
    key: 'points', type: 'sel', filter: 'points', sketchPoints: true, label: 'Face/Sketch Points',
    hint: 'a face (click where the hole goes)',
  },
  { key: 'gShape', type: 'group', label: 'Shape Settings' },
  {
    key: 'extents', type: 'select', label: 'Extents',
    options: [['distance', 'Distance', 'dimension'], ['object', 'To', 'body', 'Distance'], ['all', 'All', 'hole']],
  },
  {
    key: 'holetype', type: 'icons', label: 'Hole Type',
    options: [['simple', 'hole', 'Simple'], ['cbore', 'cylinder', 'Counterbore'], ['csink', 'chamfer', 'Countersink']],
  },
  {
    key: 'taptype', type: 'icons', label: 'Hole Tap Type',
    options: [
      ['simple', 'hole', 'Simple'], ['clearance', 'cylinder', 'Clearance'], ['tapped', 'thread', 'Tapped'],
      ['taper', 'coil', 'Taper Tapped', 'Simple'],
    ],
    onChange(type, cmd) {
      if (type === 'tapped') setThread(cmd.values.thread, cmd);
      if (type === 'clearance') setSize(cmd.values.size, cmd);
    },
  },
  {
    key: 'drillpoint', type: 'icons', label: 'Drill Point', idle: v => !blind(v),
    options: [['flat', 'box', 'Flat'], ['angle', 'conic', 'Angle']],
  },
  {
    key: 'size', type: 'select', label: 'Fastener Size', when: tap('clearance'), onChange: setSize,
    options: [
      ...Object.entries(HOLE_SIZES).map(([size, d]): [string, string] => [size, `${size} clearance (${d} mm)`]),
      ['custom', 'Custom'],
    ],
  },
  {
    key: 'thread', type: 'select', label: 'Thread Size', when: tap('tapped'), onChange: setThread,
    options: ({ values }) => [...new Set([...Object.keys(THREADS), values.thread])].map(size => [size, size]),
  },
  { key: 'modeled', type: 'check', label: 'Modeled', when: tap('tapped') },
  { key: 'diameter', type: 'number', label: 'Hole Diameter', step: 0.1, onChange: matchSize },
  { key: 'depth', type: 'number', label: 'Hole Depth', when: blind },
  { key: 'cbd', type: 'number', label: 'Counterbore Diameter', to: 'cbore.d', when: kind('cbore') },
  { key: 'cbdepth', type: 'number', label: 'Counterbore Depth', to: 'cbore.depth', when: kind('cbore'), onChange: typed('cbdepth') },
  { key: 'csd', type: 'number', label: 'Countersink Diameter', to: 'csink.d', when: kind('csink'), onChange: typed('csd') },
  { key: 'csa', type: 'number', label: 'Countersink Angle', unit: 'deg', to: 'csink.angle', when: kind('csink') },
]; // biome-ignore format: a table

function setSize(size: string, { values: v }: Command<Values>): void {
  if (!Object.hasOwn(HOLE_SIZES, size)) return;
  v.lastSize = size;
  v.diameter = HOLE_SIZES[size];
  v.cbd = widthForHead(v.diameter);
  fitHead(size, v);
}

const widthForHead = (bore: number): number => Math.round(bore * 18) / 10;

function setThread(size: string, { values: v }: Command<Values>): void {
  if (!Object.hasOwn(THREADS, size)) return;
  v.diameter = tapDrill(size);
  fitHead(size, v);
}

/** Depth and width go with the screw until they are typed. */
function fitHead(size: string, v: Values): void {
  const head = roomForHead(size);
  if (!head) return;
  for (const key of ['cbdepth', 'csd'] as const)
    if (v[key] === v.room[key]) v.room = { ...v.room, [key]: (v[key] = head[key]) };
}

const typed =
  (key: keyof HeadRoom) =>
  (_: unknown, { values: v }: Command<Values>): void => {
    v.room = { ...v.room, [key]: undefined };
  };

/** On the way to 6.6 the box holds 6, so the size that was picked is remembered. */
function matchSize(diameter: number, { values: v }: Command<Values>): void {
  if (v.taptype === 'clearance') v.size = HOLE_SIZES[v.lastSize] === diameter ? v.lastSize : 'custom';
}

// ---------- record

/** A hole that is put elsewhere stays the one that it was, for what is built on it. */
function refsFor(record: FeatureRecord | null, points: Vec3[]): FeatureRecord['refs'] {
  if (!record?.refs) return undefined;
  const now = points.map(pickKey);
  const refs = Object.entries(record.refs);
  const gone = refs.filter(([key, { id }]) => id && !now.includes(key)).map(([, ref]) => ref);
  const added = now.filter(key => !(key in record.refs!));
  return {
    ...Object.fromEntries(refs.filter(([key]) => now.includes(key))),
    ...Object.fromEntries(added.slice(0, gone.length).map((key, i) => [key, { ...gone[i], w: undefined }])),
  };
}

function build(v: Values, { record }: { record: FeatureRecord | null }) {
  if (!v.points.length) throw new Error('Click on a face to place the hole');
  const csink = kind('csink')(v);
  if (csink && !(v.csd > v.diameter))
    throw new Error('The countersink diameter must be bigger than the hole');
  return made('hole', {
    name: 'Hole',
    points: pts(v.points),
    refs: refsFor(record, pts(v.points)),
    sketchPts: v.points.some(item => item.on) ? v.points.map(item => item.on ?? null) : undefined,
    n: commonNormal(v.points),
    diameter: v.diameter,
    through: !blind(v),
    depth: v.depth,
    cbore: kind('cbore')(v) ? { d: v.cbd, depth: v.cbdepth } : null,
    csink: csink ? { d: Number(v.csd), angle: Number(v.csa) } : null,
    drillpoint: v.drillpoint === 'angle' ? 'angle' : 'flat',
    taptype: tap('simple')(v) || tap('taper')(v) ? 'simple' : undefined,
    ...thread(v),
  });
}

function thread(v: Values) {
  if (!tap('tapped')(v)) return { tapped: undefined, modeled: undefined };
  const pitch = THREADS[v.thread];
  // A thread of no standard size came from a script, and its own numbers stay.
  return { tapped: true, modeled: !!v.modeled, ...(pitch && { thread: v.thread, pitch, minor: v.diameter }) };
}

/** The direction of all holes; holes on several faces have none in common and follow their own. */
function commonNormal(points: Centre[]): Vec3 | undefined {
  const n = points[0].normal;
  return n && points.every(item => item.normal && near3(item.normal, n, 1e-6)) ? n : undefined;
}

const handles = ({ values: v }: Command<Values>): ManipHandle[] => {
  const first = v.points[0];
  if (!first?.normal || !blind(v)) return [];
  return [
    { o: first.point, n: scale(first.normal, -1), key: 'depth', tip: 'Specify hole depth', unit: 'mm' },
  ];
};

addCommands({
  hole: command<Values, 'hole'>({
    name: 'Hole',
    tip: 'Drills round holes where you click on faces.',
    icon: 'hole',
    feature: 'hole',
    presel: {
      key: 'points',
      accept: item => item.kind === 'face',
      map(item) {
        const { body, point, normal } = item as Picked<'face'>;
        return { kind: 'point', body, point, normal };
      },
    },
    defaults,
    fields,
    build,
    manip: handles,
  }),
});
