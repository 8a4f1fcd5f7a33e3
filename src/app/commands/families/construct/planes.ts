// Construction planes.
import { norm, sub, type Vec3 } from '../../../../base/vec';
import { namedPlane, ORIGIN_PLANES } from '../../../../engine/kernel';
import type { SelectionItem } from '../../../selection/types';
import { A } from '../../../state';
import { needed } from '../../kit/needed';
import { axisRefOf, facePlaneOf, picksFor, planeRefOf } from '../../kit/picks';
import { angle, choice, length, pickOne } from '../../kit/rows';
import { PLANE_OPTS, waitForPick } from '../../kit/shared-fields';
import { axisPicks, originAxis, planePicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';
import { ALONG_PATH, datum, datumName, edge, face, facePlane, point, TWO_EDGES } from './references';

const offplane = command({
  name: 'Offset Plane',
  tip: 'Makes a plane at a distance from another plane or a flat face.',
  feature: 'plane',
  presel: { key: 'face', accept: item => item.kind === 'face' && !!item.planar },
  defaults(record: Edited<'plane'>) {
    const base = record?.base ?? 'XY';
    return {
      base: typeof base === 'string' ? base : 'face',
      face: typeof base === 'string' ? [] : planePicks(base),
      offset: record ? (record.offset ?? 0) : 10,
    };
  },
  fields: () => [
    {
      ...choice('base', 'Plane'),
      options: cmd => PLANE_OPTS(cmd.editId),
      onChange: waitForPick('face', 'face'),
    },
    { ...pickOne('face', 'Face', 'faces', 'a flat face'), planar: true, when: v => v.base === 'face' },
    length('offset', 'Distance'),
  ],
  onOpen(cmd) {
    if (!cmd.values.face.length) return;
    cmd.values.base = 'face';
    cmd.loadFields();
  },
  takes(item, cmd) {
    if (item.kind !== 'face' || !item.planar) return false;
    Object.assign(cmd.values, { base: 'face', face: [item] });
    cmd.redraw();
    cmd.update();
    return true;
  },
  build: (v, { record }) =>
    made('plane', {
      name: datumName('plane'),
      kind: 'offset',
      base: v.base === 'face' ? facePlaneOf(needed(v.face, 'Pick a flat face')) : v.base,
      offset: v.offset,
      ...(v.base === 'face' && record?.onFaces && { onFaces: true }),
    }),
  manip({ values: v }) {
    const from =
      v.base === 'face' ? planeRefOf(v.face[0]) : (namedPlane(v.base, A.result.planes) ?? ORIGIN_PLANES.XY);
    if (typeof from === 'string') return [];
    return [{ o: from.o, n: from.n, key: 'offset', tip: 'Specify offset distance', unit: 'mm' }];
  },
});

/** The plane that is turned must hold the axis: about a vertical one the level plane would stay level. */
function baseFor(axis: string | { ref: string } | { a: Vec3; b: Vec3 }): string {
  if (typeof axis === 'string') return axis === 'z' ? 'XZ' : 'XY';
  const d = 'ref' in axis ? A.result.axes[axis.ref]?.d : norm(sub(axis.b, axis.a));
  return d && Math.abs(d[2]) > 1 - 1e-9 ? 'XZ' : 'XY';
}

const axisOf = (v: { line: SelectionItem[]; axisName: string }) =>
  v.line.length ? axisRefOf(v.line[0]) : v.axisName;

const angplane = command({
  name: 'Plane at Angle',
  tip: 'Makes a plane through an edge or an axis, turned about it.',
  feature: 'plane',
  edits: record => record.kind === 'angle',
  defaults(record: Edited<'plane'>) {
    const axis = { line: axisPicks(record?.axis), axisName: originAxis(record?.axis) ?? 'x' };
    return { ...axis, angle: record?.angle ?? 45, _opened: JSON.stringify(axisOf(axis)) };
  },
  fields: () => [
    pickOne('line', 'Line', 'axes', 'an edge or axis'),
    {
      ...choice(
        'axisName',
        'Origin Axis',
        ['x', 'X axis', 'axis'],
        ['y', 'Y axis', 'axis'],
        ['z', 'Z axis', 'axis'],
      ),
      when: v => !v.line.length,
    },
    angle('angle', 'Angle'),
  ],
  build(v, { record }) {
    const axis = axisOf(v);
    const base = record && JSON.stringify(axis) === v._opened ? record.base : baseFor(axis);
    return made('plane', {
      name: datumName('plane'),
      kind: 'angle',
      base,
      axis,
      angle: v.angle,
      offset: record?.offset ?? 0,
    });
  },
});

addCommands({
  offplane,
  angplane,
  tanplane: datum('plane', 'tangent', {
    name: 'Tangent Plane',
    presel: picksFor('face', 'face'),
    through: [
      face('face', 'Face', 'a round face'),
      { field: angle('angle', 'Angle'), read: turn => turn ?? 0, write: turn => turn },
    ],
    asked: 'Pick a face',
  }),
  midplane: datum('plane', 'midplane', {
    name: 'Midplane',
    through: [
      facePlane('a', 'Planes', 'first flat face', 'base'),
      facePlane('b', 'Second Plane', 'second flat face', 'base2'),
    ],
    asked: 'Pick two flat faces',
    more: (_, record) => !!record?.onFaces && { onFaces: true },
  }),
  perpplane: datum('plane', 'perpendicular', {
    name: 'Perpendicular Plane',
    presel: picksFor('edge', 'edge'),
    through: [edge('edge', 'Edge', 'an edge (plane goes through its middle)')],
    asked: 'Pick an edge',
  }),
  plane2e: datum('plane', 'twoedges', {
    name: 'Plane Through Two Edges',
    ...TWO_EDGES,
  }),
  plane3p: datum('plane', 'threepoints', {
    name: 'Plane Through Three Points',
    through: [1, 2, 3].map(point),
    asked: 'Pick three points',
  }),
  planepath: datum('plane', 'alongpath', {
    name: 'Plane Along Path',
    through: ALONG_PATH,
    asked: 'Pick an edge',
  }),
});
