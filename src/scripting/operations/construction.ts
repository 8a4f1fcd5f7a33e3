// Planes, axes and points that other operations refer to.
import type { Kit } from '../kit';
import { type Given, operations } from '../table';

/** Names count up over the whole timeline. */
const datum = (type: 'plane' | 'axis' | 'point', kind: string) => (p: Given, kit: Kit) => ({
  kind,
  name: p.name || kit.freeName(`${type[0].toUpperCase()}${type.slice(1)}`, type),
});

operations('Construction geometry', {
  'offset_plane(base="XY", offset=10 / name?)': {
    doc: 'A plane at a distance from another.',
    feature: 'plane',
    keep: 'offset',
    record: (p, kit) => ({ ...datum('plane', 'offset')(p, kit), base: kit.planeRef(p.base) }),
  },
  'angle_plane(axis="x", angle=45 / base="XY", name?)': {
    doc: 'A plane turned around an axis.',
    feature: 'plane',
    keep: 'angle',
    record: (p, kit) => ({
      ...datum('plane', 'angle')(p, kit),
      base: kit.planeRef(p.base),
      axis: kit.axisArg(p.axis),
    }),
  },
  'midplane(a="XY", b="XY" / name?)': {
    doc: 'The plane half way between two others.',
    feature: 'plane',
    record: (p, kit) => ({
      ...datum('plane', 'midplane')(p, kit),
      base: kit.planeArg(p.a),
      base2: kit.planeArg(p.b),
      offset: 0,
    }),
  },
  'three_point_plane(p1, p2, p3 / name?)': {
    doc: 'The plane through three points.',
    feature: 'plane',
    keep: 'p1 p2 p3',
    record: datum('plane', 'threepoints'),
  },
  'axis(p1, p2 / name?)': {
    doc: 'The axis through two points.',
    feature: 'axis',
    keep: 'p1 p2',
    record: datum('axis', 'twopoints'),
  },
  'cylinder_axis(face_point / name?)': {
    doc: 'The axis of the round face at a point.',
    feature: 'axis',
    record: (p, kit) => ({ ...datum('axis', 'cylinder')(p, kit), face: { o: p.facePoint } }),
  },
  'point(x, y, z / name?)': {
    doc: 'A construction point.',
    feature: 'point',
    record: (p, kit) => ({ ...datum('point', 'vertex')(p, kit), p: [p.x, p.y, p.z] }),
  },
});
