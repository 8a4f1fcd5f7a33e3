// Rib, Web, Emboss and Boss: what stands on a face or a sketch.
import { needed, neededAreas } from '../../kit/needed';
import { facePointsFor } from '../../kit/picks';
import { check, iconRow, idle, length, pickMany, pickOne } from '../../kit/rows';
import { areasOf, hideSketch, showSketch } from '../../kit/sketch-based';
import { curvePicks, pointPicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';

/** A rib follows one curve, a web all open curves of a sketch. */
function wall(type: 'rib' | 'web', name: string, tip: string) {
  const isRib = type === 'rib';
  return command({
    name,
    tip,
    feature: type,
    defaults: (record: Edited<'rib' | 'web'>) => ({
      curve: curvePicks(record?.sketch, record?.entity),
      thickness: record?.thickness ?? 2,
      depth: record?.depth ?? 10,
      sym: record ? !!record.symmetric : true,
      flip: !!record?.flip,
    }),
    fields: () => [
      isRib
        ? pickOne('curve', 'Curve', 'curves', 'an open sketch line or curve')
        : pickMany('curve', 'Curves', 'curves', 'open lines in one sketch'),
      length('thickness', 'Thickness'),
      length('depth', 'Depth'),
      check('sym', 'Symmetric'),
      { ...check('flip', 'Flip Direction'), idle: v => v.sym },
    ],
    build({ curve, thickness, depth, sym, flip }) {
      const { sketch, entity } = needed(curve, isRib ? 'Pick the rib curve' : 'Pick the web curves', 'curve');
      return made(type, {
        name,
        sketch,
        entity: isRib ? entity : undefined,
        thickness,
        depth,
        symmetric: sym,
        flip,
      });
    },
  });
}

const emboss = command({
  name: 'Emboss',
  tip: 'Raises text or shapes of a sketch on a face, or sinks them into it.',
  feature: 'emboss',
  defaults: (record: Edited<'emboss'>) => ({
    ...areasOf(record),
    faces: [],
    depth: record?.depth ?? 1,
    effect: record?.deboss ? 'deboss' : 'emboss',
  }),
  fields: () => [
    pickMany('profiles', 'Sketch Profiles', 'profiles', 'text or closed shapes'),
    idle(pickMany('faces', 'Faces', 'faces', 'the face (optional)')),
    length('depth', 'Depth'),
    iconRow('effect', 'Effect', ['emboss', 'emboss', 'Emboss'], ['deboss', 'remove', 'Deboss']),
  ],
  build(v) {
    const deboss = v.effect === 'deboss';
    const areas = neededAreas(v, 'Pick the sketch text or profiles');
    return made('emboss', { name: deboss ? 'Deboss' : 'Emboss', ...areas, depth: v.depth, deboss });
  },
  onOpen: showSketch,
  after: hideSketch,
});

const boss = command({
  name: 'Boss',
  tip: 'Stands a round post with a hole on a face.',
  feature: 'boss',
  presel: facePointsFor('p'),
  defaults: (record: Edited<'boss'>) => ({
    p: pointPicks(record?.p, record?.n, record?.body),
    height: record?.height ?? 8,
    od: record?.od ?? 8,
    hd: record?.hd ?? 3,
    fillet: record ? (record.fillet ?? 0) : 0.5,
  }),
  fields: () => [
    pickOne('p', 'Position', 'points', 'Click on the face'),
    length('height', 'Height'),
    length('od', 'Outer Diameter'),
    length('hd', 'Hole Diameter'),
    length('fillet', 'Top Fillet', 0.25),
  ],
  build({ p, ...sizes }) {
    const { point, normal, body } = needed(p, 'Click on a face', 'point');
    return made('boss', { name: 'Boss', p: point, n: normal, body: body ?? undefined, ...sizes });
  },
});

addCommands({
  rib: wall('rib', 'Rib', 'Makes a thin wall along an open sketch curve.'),
  web: wall('web', 'Web', 'Makes thin walls along all open curves of a sketch.'),
  emboss,
  boss,
});
