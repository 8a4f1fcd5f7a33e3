// Draft, Split Body, Split Face and Merge: faces tilted, divided and made one again.
import { needed } from '../../kit/needed';
import {
  bodiesFor,
  bodyOf,
  onFaces,
  pickedBody,
  picksFor,
  planeRefOf,
  pts,
  splitToolItem,
  splitToolOf,
  storedBody,
} from '../../kit/picks';
import { angle, check, choice, iconRow, idle, info, pickMany, pickOne } from '../../kit/rows';
import { facePicks, planePicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';

const draft = command({
  name: 'Draft',
  tip: 'Tilts faces about a neutral plane, so that the part leaves its mould.',
  feature: 'draft',
  presel: picksFor('faces', 'face'),
  defaults: (record: Edited<'draft'>) => ({
    dtype: 'fixed',
    plane: record ? planePicks(record.plane ?? 'XY') : [],
    faces: (record?.faces ?? []).flatMap(point => facePicks(point)),
    angle: record?.angle ?? 5,
    flip: !!record?.flip,
  }),
  fields: () => [
    idle(
      choice('dtype', 'Type', ['fixed', 'Fixed Plane', 'plane'], ['parting', 'Parting Line', 'splitface']),
    ),
    pickOne('plane', 'Plane', 'planes', 'the neutral plane (flat face or plane)'),
    pickMany('faces', 'Faces', 'faces', 'faces to tilt'),
    angle('angle', 'Angle'),
    check('flip', 'Flip Direction'),
  ],
  build(v, { record }) {
    needed(v.faces, 'Select the faces to draft');
    return made('draft', {
      name: 'Draft',
      faces: pts(v.faces),
      angle: v.angle,
      flip: v.flip,
      plane: planeRefOf(v.plane[0]),
      ...onFaces(v.plane, record),
    });
  },
});

const TOOL = pickOne('tool', 'Splitting Tool', 'splittool', 'a plane, face, sketch curve or surface body');
const NO_TOOL = 'Pick the splitting tool';

const splitbody = command({
  name: 'Split Body',
  tip: 'Cuts a body into several.',
  feature: 'splitbody',
  presel: bodiesFor('body'),
  defaults: (record: Edited<'splitbody'>) => ({
    body: storedBody(record?.body),
    tool: record ? splitToolItem(record) : [],
    extend: true,
  }),
  fields: () => [
    pickOne('body', 'Body to Split', 'bodies', 'a body'),
    TOOL,
    idle(check('extend', 'Extend Splitting Tool')),
  ],
  build: (v, { record }) =>
    made('splitbody', {
      name: 'Split Body',
      body: pickedBody(v),
      ...splitToolOf(needed(v.tool, NO_TOOL)),
      ...onFaces(v.tool, record),
    }),
});

const splitface = command({
  name: 'Split Face',
  tip: 'Divides the faces of a body where a tool crosses them.',
  feature: 'splitface',
  presel: picksFor('faces', 'face'),
  defaults: (record: Edited<'splitface'>) => ({
    faces: (record?.faces ?? []).flatMap(({ p }) => facePicks(p, record?.body)),
    tool: record ? splitToolItem(record) : [],
    stype: record?.stype ?? 'along',
  }),
  fields: () => [
    pickMany('faces', 'Faces to Split', 'faces', 'faces'),
    TOOL,
    idle(
      iconRow(
        'stype',
        'Split Type',
        ['along', 'splitface', 'Split with Surface'],
        ['vector', 'extrude', 'Along Vector'],
        ['closest', 'offsetface', 'Closest Point'],
      ),
    ),
  ],
  build(v, { record }) {
    needed(v.faces, 'Select the faces to split');
    return made('splitface', {
      name: 'Split Face',
      body: bodyOf(v.faces),
      faces: pts(v.faces).map(p => ({ p })),
      stype: v.stype,
      ...splitToolOf(needed(v.tool, NO_TOOL)),
      ...onFaces(v.tool, record),
    });
  },
});

const mergefaces = command({
  name: 'Merge',
  icon: 'stitch',
  feature: 'mergefaces',
  presel: bodiesFor('body'),
  defaults: (record: Edited<'mergefaces'>) => ({ body: storedBody(record?.body) }),
  fields: () => [
    pickOne('body', 'Body', 'bodies', 'a solid or surface body'),
    info(
      'Neighbouring faces that lie on the same surface become one face. Useful after splits, joins and imported files that leave a flat side cut into several pieces.',
    ),
  ],
  build: v => made('mergefaces', { name: 'Merge', body: pickedBody(v) }),
});

addCommands({ draft, splitbody, splitface, mergefaces });
