// Construction axes and points.
import { needed } from '../../kit/needed';
import { picksFor } from '../../kit/picks';
import { pickOne } from '../../kit/rows';
import { pointPicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';
import { ALONG_PATH, datum, datumName, edge, face, flatFace, plane, point, TWO_EDGES } from './references';

addCommands({
  axiscyl: datum('axis', 'cylinder', {
    name: 'Axis Through Cylinder/Cone/Torus',
    presel: { key: 'face', accept: item => item.kind === 'face' && !item.planar },
    through: [face('face', 'Face', 'a round face')],
    asked: 'Pick a round face',
  }),
  axisperp: datum('axis', 'perpendicular', {
    name: 'Axis Perpendicular To Face',
    presel: picksFor('face', 'face'),
    through: [face('face', 'Face', 'a face (axis goes through the click point)')],
    asked: 'Pick a face',
  }),
  axis2pl: datum('axis', 'twoplanes', {
    name: 'Axis Through Two Planes',
    through: [
      flatFace('a', 'Plane 1', 'a flat face', 'face'),
      flatFace('b', 'Plane 2', 'another flat face', 'face2'),
    ],
    asked: 'Pick two flat faces',
  }),
  axis2pt: datum('axis', 'twopoints', {
    name: 'Axis Through Two Points',
    through: [1, 2].map(point),
    asked: 'Pick two points',
  }),
  axisedge: datum('axis', 'edge', {
    name: 'Axis Through Edge',
    presel: picksFor('edge', 'edge'),
    through: [edge('edge', 'Edge', 'a straight or round edge')],
    asked: 'Pick an edge',
    editsOthers: true,
  }),

  ptvertex: command({
    name: 'Point At Vertex',
    feature: 'point',
    defaults: (record: Edited<'point'>) => ({ p: pointPicks(record?.near ?? record?.p) }),
    fields: () => [{ ...pickOne('p', 'Vertex', 'cpoints', 'Click near a corner'), snap: true }],
    build(v, { record }) {
      const { point } = needed(v.p, 'Click near a vertex', 'point', 'cpoint');
      // A point that a script put somewhere stays there until another is picked.
      const place = record && point === record.p ? { p: point } : { near: point };
      return made('point', { name: datumName('point'), kind: 'vertex', ...place });
    },
  }),
  pt2e: datum('point', 'twoedges', {
    name: 'Point Through Two Edges',
    ...TWO_EDGES,
  }),
  pt3pl: datum('point', 'threeplanes', {
    name: 'Point Through Three Planes',
    through: ['face', 'face2', 'face3'].map((as, i) => flatFace('abc'[i], `Plane ${i + 1}`, 'flat face', as)),
    asked: 'Pick three flat faces',
  }),
  ptcenter: datum('point', 'center', {
    name: 'Point At Center Of Circle/Sphere/Torus',
    presel: picksFor('edge', 'edge'),
    through: [edge('edge', 'Circular Edge', 'a round edge')],
    asked: 'Pick a round edge',
  }),
  ptedgepl: datum('point', 'edgeplane', {
    name: 'Point At Edge And Plane',
    through: [edge('edge', 'Edge', 'an edge'), plane('plane', 'Plane', 'a plane or flat face')],
    asked: 'Pick an edge and a plane',
  }),
  ptpath: datum('point', 'alongpath', {
    name: 'Point Along Path',
    through: ALONG_PATH,
    asked: 'Pick an edge',
  }),
});
