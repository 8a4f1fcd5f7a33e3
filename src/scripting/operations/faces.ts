// Changes to edges and faces.
import type { Kit } from '../kit';
import { pickArg, pointList } from '../design-names';
import { operations } from '../table';

/** Faces as records store them: a point on each. */
const picks = (points: any) => pointList(points).map(p => ({ p }));

/** Without a body, a choice of edges or faces holds for all bodies. */
function onlyBody(body: unknown, kit: Kit) {
  if (body === undefined) return undefined;
  kit.ensure();
  return kit.bodyKey(body) ?? String(body);
}

operations('Edges and faces', {
  'fillet(radius, edges="all" / body?)': {
    doc: 'Rounds edges: "all", "vertical", "horizontal", "top", "bottom", "circular", or a point on each. Without a body, those of all bodies.',
    feature: 'fillet',
    keep: 'radius',
    record: (p, kit) => ({ edges: pickArg(p.edges), body: onlyBody(p.body, kit) }),
  },
  'chamfer(distance, edges="all" / body?)': {
    doc: 'Bevels edges, which are chosen as for fillet.',
    feature: 'chamfer',
    keep: 'distance',
    record: (p, kit) => ({ edges: pickArg(p.edges), body: onlyBody(p.body, kit) }),
  },
  'full_round(face)': {
    doc: 'Rounds a narrow face away; give a point on it.',
    feature: 'fullround',
    name: 'Full Round Fillet',
    record: p => ({ face: { o: p.face } }),
  },
  'shell(thickness, faces="top" / body?)': {
    doc: 'Hollows a body out. The faces, "top", "bottom" or a point on each, stay open.',
    feature: 'shell',
    keep: 'thickness',
    record: (p, kit) => ({ faces: pickArg(p.faces), body: onlyBody(p.body, kit), isQuick: true }),
  },
  'presspull(x, y, z, distance)': {
    doc: 'Moves the flat face at a point outwards, or inwards for a negative distance.',
    feature: 'presspull',
    name: 'Press Pull',
    keep: 'distance',
    record: p => ({ face: { p: [p.x, p.y, p.z] } }),
  },
  'draft(faces, angle=5 / plane="XY", flip=false, body?)': {
    doc: 'Tilts the faces at some points, so that a part leaves its mould.',
    feature: 'draft',
    fresh: true,
    keep: 'angle flip',
    record: (p, kit) => ({
      plane: kit.planeRef(p.plane),
      faces: pointList(p.faces),
      body: onlyBody(p.body, kit),
    }),
  },
  'offset_face(face_points, distance=1)': {
    doc: 'Moves the faces at some points along their normals.',
    feature: 'offsetface',
    name: 'Offset Face',
    fresh: true,
    keep: 'distance',
    record: p => ({ faces: picks(p.facePoints) }),
  },
  'replace_face(faces, target)': {
    doc: 'Extends or cuts a body so that the faces end on a plane or on another face.',
    feature: 'replaceface',
    name: 'Replace Face',
    jsOnly: true,
    fresh: true,
    record: ({ faces, target }, kit) => ({
      faces: picks(faces),
      target: typeof target === 'string' ? { plane: kit.planeRef(target) } : { p: target },
    }),
  },
  'remove_faces(points)': {
    doc: 'Takes fillets, chamfers or holes away and closes the body; give a point on each.',
    feature: 'removefaces',
    name: 'Remove Faces',
    fresh: true,
    record: p => ({ faces: picks(p.points) }),
  },
  'merge_faces(body?)': {
    doc: 'Joins faces of a body that lie in one plane; without a body, of the oldest one.',
    feature: 'mergefaces',
    name: 'Merge',
    fresh: true,
    record: (p, kit) => ({
      body: p.body === undefined ? (kit.A.result.bodies[0]?.key ?? null) : kit.bodyKey(p.body),
    }),
  },
  'dovetail(face, edge / kind="slot", width:=10, depth:=5, angle:=60, clearance:=0.1, offset:=null, through=false)':
    {
      doc: 'A dovetail "slot" in a flat face, or the "tail" that fits it, along a straight edge of the face.',
      feature: 'dovetail',
      keep: 'edge width depth angle offset',
      record({ face, kind, clearance, through }) {
        const tail = kind === 'tail';
        return {
          name: tail ? 'Dovetail Tail' : 'Dovetail Slot',
          face: { o: face },
          kind: tail ? 'tail' : 'slot',
          clearance: tail ? clearance : 0,
          through: !tail && through,
        };
      },
    },
});
