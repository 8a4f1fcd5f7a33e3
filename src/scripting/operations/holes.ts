// Holes, threads and standard parts.
import type { Kit } from '../kit';
import { type Given, operations } from '../table';

function bore(
  { cbore_d: d, cbore_depth: cboreDepth, through, depth, normal }: Given,
  kit: Kit,
): Record<string, any> {
  if (depth === 0) kit.print('Warning: hole: depth is 0, so 10 is used instead');
  return {
    n: normal,
    through: through ?? depth === undefined,
    depth: depth || 10,
    cbore: d ? { d, depth: cboreDepth || 3 } : null,
  };
}

/** How deep a mouth is that the hole does not have. */
const idle = (p: Given) => (p.cbore_d ? '' : 'cbore_depth');

operations('Holes, threads and standard parts', {
  'hole(x, y, z, diameter / depth?, through?, normal?, cbore_d>cbore_d?, cbore_depth>cbore_depth?)': {
    doc: 'Drills from a point on a face, right through unless a depth is given; cbore_d widens the mouth.',
    feature: 'hole',
    idle,
    keep: 'diameter',
    record: (p, kit) => ({ ...bore(p, kit), points: [[p.x, p.y, p.z]] }),
  },
  'holes(points, diameter / depth?, through?, normal?, cbore_d>cbore_d?, cbore_depth>cbore_depth?)': {
    doc: 'Drills equal holes at several points.',
    feature: 'hole',
    name: 'Holes',
    idle,
    keep: 'points diameter',
    record: bore,
  },
  'thread(x, y, z / pitch=1.5, length=10, modeled=true, internal=false, lefthand=false)': {
    doc: 'A thread on the round face at a point, from the end that is nearer to the point.',
    feature: 'thread',
    keep: 'pitch length modeled internal lefthand',
    record: p => ({ face: { o: [p.x, p.y, p.z] } }),
  },
  'insert_part(type, size / edge?, at?, length=10, body?, flip=false, offset=0, angle=0, teeth=20, width=10, bore=0)':
    {
      doc: 'Puts in a standard part on the edge of a hole or at a point on a face: "shcs", "hex", "flange", "button", "csk", "setscrew", "nut", "nylock", "washer", "lockwasher", "dowel", "key", "bearing", "gear" or "rack".',
      feature: 'fastener',
      fresh: true,
      keep: 'size edge length flip offset angle',
      record(p, kit) {
        if (!p.edge && !p.at)
          throw new Error('insertPart needs edge: (a point on a hole edge) or at: (a point on a face)');
        return {
          ftype: p.type,
          p: p.at,
          rides: true,
          body: p.body === undefined ? undefined : kit.bodyKey(p.body),
          ...(p.type === 'gear' && { teeth: p.teeth, width: p.width, bore: p.bore }),
          ...(p.type === 'rack' && { width: p.width }),
        };
      },
    },
});
