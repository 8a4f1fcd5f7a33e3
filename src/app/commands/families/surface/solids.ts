// Commands that make solids of surfaces and cells, or move the faces of solids.
import type { Vec3 } from '../../../../base/vec';
import { type CellValues, cellList, cellTools } from '../../../selection/cells';
import type { SelectionItem } from '../../../selection/types';
import { needed, neededBodies } from '../../kit/needed';
import { bodiesFor, picksFor, storedBody, storedFace } from '../../kit/picks';
import { check, choice, idle, IDLE_CHAIN, length, OPERATION, pickMany, pickOne } from '../../kit/rows';
import { opOf } from '../../kit/shared-fields';
import { planePicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import { faceHandle } from './handles';

type Picks = SelectionItem[];

const storedFaces = (faces: (Vec3 | { p: Vec3; n?: Vec3 })[] = []): Picks =>
  faces.map(face =>
    Array.isArray(face) ? storedFace(face) : storedFace(face.p, { normal: face.n ?? [0, 0, 1] }),
  );

function neededFaces(picks: Picks, asked: string) {
  needed(picks, asked, 'face');
  return picks.filter(item => item.kind === 'face');
}

interface Fill extends CellValues {
  /** The tools that the cells were ticked for. */
  ticksFor: string;
  removeTools: boolean;
  op: string;
}

/** Other tools wall in other cells under the same numbers. */
function dropStaleTicks(v: Fill): void {
  const tools = JSON.stringify(cellTools(v));
  if (tools !== v.ticksFor) Object.assign(v, { cells: [], ticksFor: tools });
}

addCommands({
  thicken: command<{ bodies: Picks; chain: boolean; thickness: number; dir: string; op: string }, 'thicken'>({
    name: 'Thicken',
    tip: 'Gives surfaces a thickness, which makes them solid.',
    feature: 'thicken',
    presel: bodiesFor('bodies'),
    defaults: record => ({
      bodies: (record?.bodies ?? [record?.body]).flatMap(storedBody),
      chain: true,
      thickness: record ? record.thickness || 1 : 2,
      dir: record?.symmetric ? 'sym' : 'one',
      op: record?.op ?? 'new',
    }),
    fields: () => [
      pickMany('bodies', 'Faces', 'bodies', 'surface bodies'),
      IDLE_CHAIN,
      length('thickness', 'Thickness'),
      choice('dir', 'Direction', ['one', 'One Side', 'extrude'], ['sym', 'Symmetric', 'mirror']),
      OPERATION,
    ],
    build: v =>
      made('thicken', {
        name: 'Thicken',
        bodies: neededBodies(v.bodies, 'Select a surface body'),
        thickness: v.thickness,
        symmetric: v.dir === 'sym',
        op: opOf(v.op),
      }),
  }),

  boundary: command<Fill, 'boundaryfill'>({
    name: 'Boundary Fill',
    tip: 'Makes solids of the spaces that bodies and planes wall in.',
    feature: 'boundaryfill',
    defaults(record) {
      const stored = record?.tools ?? [];
      const picks = {
        tools: stored.flatMap(tool => storedBody(tool.body)),
        tplanes: stored.flatMap(({ plane, p, n }) => planePicks(plane ?? (p && n && { o: p, n }))),
        cells: [...(record?.cells ?? [])],
      };
      const removeTools = record ? !!record.removeTools : true;
      return { ...picks, ticksFor: JSON.stringify(cellTools(picks)), removeTools, op: record?.op ?? 'new' };
    },
    fields: () => [
      pickMany('tools', 'Tool Bodies', 'bodies', 'bodies that wall in the region'),
      pickMany('tplanes', 'Tool Planes', 'planes', 'optional planes that split it'),
      {
        key: 'cellsList',
        type: 'html',
        html(cmd) {
          dropStaleTicks(cmd.values);
          return cellList(cmd);
        },
      },
      check('removeTools', 'Remove Tools'),
      OPERATION,
    ],
    build(v) {
      dropStaleTicks(v);
      needed(v.tools, 'Pick the tool bodies');
      if (!v.cells.length) throw new Error('Tick at least one cell');
      const { cells, removeTools, op } = v;
      return made('boundaryfill', {
        name: 'Boundary Fill',
        tools: cellTools(v),
        cells: [...cells],
        removeTools,
        op: opOf(op),
      });
    },
  }),

  replaceface: command<{ faces: Picks; tchain: boolean; target: Picks }, 'replaceface'>({
    name: 'Replace Face',
    tip: 'Moves faces of a solid onto another face, a surface or a plane.',
    feature: 'replaceface',
    presel: picksFor('faces', 'face'),
    defaults: record => ({
      faces: storedFaces(record?.faces),
      tchain: true,
      target: record?.target?.p
        ? [storedFace(record.target.p, { planar: true })]
        : planePicks(record?.target?.plane),
    }),
    fields: () => [
      pickMany('faces', 'Source Faces', 'faces', 'the faces to replace'),
      idle(check('tchain', 'Tangent Chain')),
      {
        ...pickOne('target', 'Target Faces', 'planes', 'a face, surface or construction plane'),
        anyFace: true,
      },
    ],
    build(v) {
      const faces = neededFaces(v.faces, 'Pick the faces to replace').map(face => ({ p: face.point }));
      const to = needed(v.target, 'Pick the target face or plane', 'plane', 'face');
      const target = to.kind === 'plane' ? { plane: to.id } : { p: to.point };
      return made('replaceface', { name: 'Replace Face', faces, target });
    },
  }),

  offsetface: command<{ faces: Picks; distance: number }, 'offsetface'>({
    name: 'Offset Face',
    tip: 'Moves faces of a solid along their normals.',
    feature: 'offsetface',
    presel: picksFor('faces', 'face'),
    defaults: record => ({ faces: storedFaces(record?.faces), distance: record?.distance ?? 1 }),
    fields: () => [
      pickMany('faces', 'Faces', 'faces', 'faces to offset'),
      length('distance', 'Distance', 0.5),
    ],
    build: v =>
      made('offsetface', {
        name: 'Offset Face',
        faces: neededFaces(v.faces, 'Select a face').map(face => ({ p: face.point, n: face.normal })),
        distance: v.distance,
      }),
    manip: ({ values }) => faceHandle(values.faces, 'Distance'),
  }),
});
