// Commands that change surface bodies.
import type { SelectionItem } from '../../../selection/types';
import { needed, neededBodies } from '../../kit/needed';
import { bodiesFor, bodyOf, mids, pickedBody, pts, storedBody } from '../../kit/picks';
import { choice, idle, IDLE_CHAIN, length, pickMany, pickOne } from '../../kit/rows';
import { edgePicks, planePicks, pointPicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import { oneBodyCommand } from '../../kit/one-body';

type Picks = SelectionItem[];

function trimTool(picks: Picks): { plane: string } | { body: string } {
  const tool = needed(picks, 'Pick the trim tool');
  if (tool.kind === 'plane') return { plane: tool.id };
  const body = bodyOf([tool]);
  if (!body) throw new Error('Use a construction plane or a body as the trim tool');
  return { body };
}

addCommands({
  trimsurf: command<{ tool: Picks; body: Picks; remove: Picks }, 'trimsurf'>({
    name: 'Trim',
    tip: 'Cuts a surface with a plane or a body and takes away the parts that you click.',
    icon: 'trim',
    feature: 'trimsurf',
    defaults: record => ({
      tool: [...planePicks(record?.tool?.plane), ...storedBody(record?.tool?.body)],
      body: storedBody(record?.body),
      remove: (record?.remove ?? []).flatMap(p => pointPicks(p)),
    }),
    fields: () => [
      pickOne('tool', 'Trim Tool', 'splittool', 'a construction plane, or a body'),
      pickOne('body', 'Surface', 'bodies', 'the surface body to trim'),
      pickMany('remove', 'Remove', 'points', 'click the parts of the surface to remove'),
    ],
    build(v) {
      const tool = trimTool(v.tool);
      const body = pickedBody(v, 'Pick the surface body to trim');
      needed(v.remove, 'Click the part of the surface to remove');
      return made('trimsurf', { name: 'Trim', body, tool, remove: pts(v.remove) });
    },
  }),

  extendsurf: command<{ edges: Picks; type: string; distance: number }, 'extendsurf'>({
    name: 'Extend',
    tip: 'Lets a surface go on beyond its open edges.',
    icon: 'extend',
    feature: 'extendsurf',
    defaults: record => ({
      edges: (record?.edges ?? []).flatMap(mid => edgePicks(mid, record?.body)),
      type: 'natural',
      distance: record?.distance ?? 5,
    }),
    fields: () => [
      pickMany('edges', 'Edges', 'edges', 'open edges of a surface'),
      idle(choice('type', 'Extend Type', ['natural', 'Natural', 'extend'], ['tangent', 'Tangent', 'extend'])),
      length('distance', 'Distance'),
    ],
    build({ edges, distance }) {
      const { body } = needed(edges, 'Pick the edges to extend', 'edge');
      return made('extendsurf', { name: 'Extend', body, edges: mids(edges), distance });
    },
    manip: ({ values }) =>
      mids(values.edges.slice(0, 1)).map(o => ({
        o,
        n: [0, 0, 1],
        key: 'distance',
        tip: 'Distance',
        unit: 'mm',
      })),
  }),

  untrim: oneBodyCommand(
    'untrim',
    ['Surface', 'a surface body with holes', 'Pick the surface body'],
    { name: 'Untrim', tip: 'Fills the holes of a surface.', icon: 'extend', presel: undefined },
    {
      defaults: () => ({ loops: 'internal' }),
      fields: [idle(choice('loops', 'Loop Type', ['internal', 'Internal Loops (holes)', 'boundary']))],
      record: () => ({}),
    },
  ),

  unstitch: oneBodyCommand(
    'unstitch',
    ['Faces/Bodies', 'a body', 'Select a body'],
    { name: 'Unstitch', tip: 'Takes a body apart into one surface for each face.' },
    { defaults: () => ({ chain: true }), fields: [IDLE_CHAIN], record: () => ({}) },
  ),

  reversenormal: oneBodyCommand('reversenormal', ['Faces', 'a surface body', 'Select a surface'], {
    name: 'Reverse Normal',
    tip: 'Swaps the inner and the outer side of a surface or a mesh.',
  }),

  stitch: command<{ bodies: Picks; tol: number }, 'stitch'>({
    name: 'Stitch',
    tip: 'Sews surfaces into one; where they close, it is a solid.',
    feature: 'stitch',
    presel: bodiesFor('bodies'),
    defaults: record => ({ bodies: (record?.bodies ?? []).flatMap(storedBody), tol: 0.01 }),
    fields: () => [
      pickMany('bodies', 'Stitch Surfaces', 'bodies', 'surface bodies that touch'),
      idle(length('tol', 'Tolerance', 0.01)),
    ],
    build: v => made('stitch', { name: 'Stitch', bodies: neededBodies(v.bodies, 'Select surfaces') }),
  }),
});
