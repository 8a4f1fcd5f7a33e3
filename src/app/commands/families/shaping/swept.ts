// Sweep, Loft and Pipe: sections led along a path, or from one sketch to the next.
import { pickIn } from '../../../../engine/arrange';
import type { FeatureOf } from '../../../../engine/kernel/types';
import type { SelectionItem } from '../../../selection/types';
import { A } from '../../../state';
import { needed, neededAreas, Wanted } from '../../kit/needed';
import { featProfiles } from '../../kit/profiles';
import {
  check,
  choice,
  iconRow,
  idle,
  IDLE_CHAIN,
  length,
  OPERATION,
  pickMany,
  pickOne,
} from '../../kit/rows';
import { firstOp, lastSketchId, opOf, waitForPick } from '../../kit/shared-fields';
import { hideSketches, showSketch } from '../../kit/sketch-based';
import { curvePicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';

const solidOrSurface = (icon: string) =>
  iconRow('type', 'Type', ['solid', icon, 'Solid'], ['surface', 'patch', 'Surface']);
/** A surface is always a body of its own. */
const SOLID_OPERATION = { ...OPERATION, idle: (v: { type: string }) => v.type === 'surface' };

const sweep = command({
  name: 'Sweep',
  tip: 'Leads a closed shape along a curve of another sketch.',
  feature: 'sweep',
  tabs: ['Feature', 'Analysis'],
  defaults: (record: Edited<'sweep'>) => ({
    type: record?.surface ? 'surface' : 'solid',
    sweepType: record?.rail ? 'guide' : 'single',
    sketch: record?.sketch ?? lastSketchId(),
    profiles: record ? featProfiles(record) : [],
    path: curvePicks(record?.path, record?.pathEntity),
    rail: curvePicks(record?.rail, record?.railEntity),
    chain: true,
    orientation: record?.orientation ?? 'perpendicular',
    op: record ? (record.op ?? 'new') : firstOp(),
  }),
  fields: () => [
    solidOrSurface('sweep'),
    {
      ...choice(
        'sweepType',
        'Type',
        ['single', 'Single Path', 'sweep'],
        ['guide', 'Path + Guide Rail', 'sweep'],
        ['surface', 'Path + Guide Surface', 'patch'],
      ),
      onChange: (type, cmd) => cmd.values.path.length && waitForPick('guide', 'rail')(type, cmd),
    },
    pickMany('profiles', 'Profile', 'profiles', 'the profile (closed shape)'),
    pickOne('path', 'Path', 'curves', 'the path curve in another sketch'),
    {
      ...pickOne('rail', 'Guide Rail', 'curves', 'a second curve the profile turns to follow'),
      when: v => v.sweepType === 'guide',
    },
    IDLE_CHAIN,
    choice(
      'orientation',
      'Orientation',
      ['perpendicular', 'Perpendicular', 'sweep'],
      ['parallel', 'Parallel', 'extrude'],
    ),
    SOLID_OPERATION,
  ],
  build(v) {
    const areas = neededAreas(v, 'Pick the profile');
    const path = needed(v.path, 'Pick the path curve', 'curve');
    if (v.sweepType === 'surface')
      throw new Error('Guide surfaces are coming in a later update — use Path + Guide Rail');
    const rail = v.sweepType === 'guide' ? needed(v.rail, 'Pick the guide rail curve', 'curve') : null;
    return made('sweep', {
      name: 'Sweep',
      ...areas,
      path: path.sketch,
      pathEntity: path.entity,
      rail: rail?.sketch,
      railEntity: rail?.entity,
      orientation: v.orientation,
      surface: v.type === 'surface',
      op: opOf(v.op),
    });
  },
  onOpen: showSketch,
  after: record => hideSketches(record.sketch, record.path),
});

type Section = Extract<SelectionItem, { kind: 'profile' }>;

const sectionsOf = (record: FeatureOf<'loft'>): Section[] =>
  record.sketches.flatMap((sketch, k) => {
    const [region] = featProfiles(record, sketch, pickIn(record, k));
    return region === undefined ? [] : [{ kind: 'profile', sketch, region }];
  });

const sketchName = (id: string): string => A.features.find(f => f.id === id)?.name || 'Sketch';

const loft = command({
  name: 'Loft',
  tip: 'Makes a smooth body through shapes on different planes.',
  feature: 'loft',
  tabs: ['Curves', 'Analysis'],
  defaults: (record: Edited<'loft'>) => ({
    type: record?.surface ? 'surface' : 'solid',
    profiles: record ? sectionsOf(record) : [],
    rails: 'rails',
    chain: true,
    closed: false,
    ruled: !!record?.ruled,
    op: record ? (record.op ?? 'new') : firstOp(),
  }),
  fields: () => [
    solidOrSurface('loft'),
    pickMany('profiles', 'Profiles', 'lprofiles', 'profiles on different planes, in order'),
    {
      key: 'list',
      type: 'list',
      rows: ({ values }) =>
        values.profiles.map(({ sketch }, i) => `Profile ${i + 1} — ${sketchName(sketch)}`),
    },
    idle(choice('rails', 'Guide Type', ['rails', 'Rails', 'loft'], ['centerline', 'Centerline', 'spline'])),
    IDLE_CHAIN,
    idle(check('closed', 'Closed')),
    check('ruled', 'Tangent Edges (Ruled)'),
    SOLID_OPERATION,
  ],
  build(v, { record }) {
    if (v.profiles.length < 2) throw new Wanted('Pick at least two profiles');
    return made('loft', {
      name: 'Loft',
      sketches: v.profiles.map(({ sketch }) => sketch),
      profiles: v.profiles.map(({ region }) => [region]),
      ruled: v.ruled,
      surface: v.type === 'surface',
      byCorners: record ? record.byCorners : true,
      seamless: record ? record.seamless : true,
      op: opOf(v.op),
    });
  },
  after: record => hideSketches(...record.sketches),
});

const pipe = command({
  name: 'Pipe',
  tip: 'Makes a rod or a tube along a sketch curve.',
  feature: 'pipe',
  defaults: (record: Edited<'pipe'>) => ({
    path: curvePicks(record?.path, record?.pathEntity),
    chain: true,
    section: record?.sectionType ?? 'circle',
    size: record?.diameter ?? 6,
    hollow: !!record?.hollow,
    thickness: record?.thickness ?? 1,
    op: record ? (record.op ?? 'new') : firstOp(),
  }),
  fields: () => [
    pickOne('path', 'Path', 'curves', 'a sketch curve'),
    IDLE_CHAIN,
    choice('section', 'Section', ['circle', 'Circular', 'circle'], ['square', 'Square', 'rect']),
    { ...length('size', 'Section Size'), to: 'diameter' },
    check('hollow', 'Hollow'),
    { ...length('thickness', 'Section Thickness'), when: v => v.hollow },
    OPERATION,
  ],
  build(v) {
    const { sketch, entity } = needed(v.path, 'Pick the path', 'curve');
    return made('pipe', {
      name: 'Pipe',
      path: sketch,
      pathEntity: entity,
      diameter: v.size,
      sectionType: v.section,
      hollow: v.hollow,
      thickness: v.thickness,
      op: opOf(v.op),
    });
  },
  after: record => hideSketches(record.path),
});

addCommands({ sweep, loft, pipe });
