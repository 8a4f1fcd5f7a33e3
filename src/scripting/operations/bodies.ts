// Whole bodies: moved, repeated, joined, cut. Each works on what the design holds at the call.
import { bodyName } from '../../app/document/names';
import { serialize } from '../../engine/kernel/occt';
import type { Kit } from '../kit';
import { idOf } from '../plain';
import { type Given, operations, type Row } from '../table';

/** Most operations here name one body. */
export const body = (p: Given, kit: Kit) => ({ body: kit.bodyKey(p.body) });

/** What cuts a body or a face: a plane, a curve of a sketch, or, where `bodies` may cut, another body. */
function cutter(tool: any, kit: Kit, bodies: boolean): Record<string, any> {
  if (typeof tool === 'string' && (!bodies || kit.planeName(tool))) return { plane: kit.planeRef(tool) };
  if (tool?.sketch) return { curve: { sketch: idOf(tool.sketch), entity: tool.entity ?? null } };
  if (tool?.normal) return { plane: { o: tool.origin ?? [0, 0, 0], n: tool.normal } };
  return { tool: kit.bodyKey(tool) };
}

/** Scripts move the joined parts themselves. */
const MOVED_ALONE = { carries: false };

function frozen(chosen: any, { A, bodyNow }: Kit): Record<string, any>[] {
  const wanted = chosen === undefined ? A.result.bodies : [chosen].flat().map(bodyNow);
  return wanted.map(body => ({ key: body.key, name: bodyName(body), brep: serialize(body.shape) }));
}

const rows = {
  'move(body?, dx=0, dy=0, dz=0 / rz=0, rx=0, ry=0, copy=false)': {
    doc: 'Moves a body and turns it around its middle, by angles about z, x and y; or a copy of it. What is joined to it stays.',
    feature: 'move',
    keep: 'rz rx ry copy',
    record: (p, kit) => ({
      ...{ ...body(p, kit), ...(p.copy && { name: 'Copy' }), t: [p.dx, p.dy, p.dz] },
      ...MOVED_ALONE,
    }),
  },
  'mirror(body?, plane="YZ" / join=true)': {
    doc: 'Mirrors a body on "XY", "XZ" or "YZ", and joins the two unless join is off.',
    feature: 'mirror',
    keep: 'join',
    record: (p, kit) => ({ ...body(p, kit), plane: kit.planeRef(p.plane) }),
  },
  'pattern(body?, nx=2, dx=10, ny=1, dy=0)': {
    doc: 'Repeats a body in rows along x and y; the numbers include the body itself.',
    feature: 'pattern',
    keep: 'nx dx ny dy',
    record: body,
  },
  'circular_pattern(body?, n=6 / axis="z", angle=360)': {
    doc: 'Repeats a body around an axis.',
    feature: 'cpattern',
    name: 'Circular Pattern',
    keep: 'n angle',
    record: (p, kit) => ({ ...body(p, kit), axis: kit.axisArg(p.axis), full: Math.abs(p.angle) >= 360 }),
  },
  'path_pattern(body, path, n=4 / distance=0, orientation="identical", path_entity=null)': {
    doc: 'Repeats a body along the curve of a sketch, evenly over a distance from its start, or over all of it. Orientation "path" turns the copies with it.',
    feature: 'pathpattern',
    name: 'Pattern on Path',
    hides: ['path'],
    keep: 'path n distance orientation pathEntity',
    record: body,
  },
  'align(body, from_point, to_point)': {
    doc: 'Moves a body so that one point comes to lie on another.',
    feature: 'align',
    record: (p, kit) => ({ ...body(p, kit), from: p.fromPoint, to: p.toPoint, ...MOVED_ALONE }),
  },
  'scale(body?, factor=2 / center="center")': {
    doc: 'Makes a body larger or smaller around its "center", the "origin" or a point.',
    feature: 'scale',
    keep: 'factor center',
    record: body,
  },
  'combine(target, tool, op="join" / keep=false)': {
    doc: 'Joins a body to another, cuts it away or leaves what both share; keep leaves the tool there.',
    feature: 'combine',
    keep: 'op',
    record: (p, kit) => ({ target: kit.bodyKey(p.target), tool: kit.bodyKey(p.tool), keepTool: p.keep }),
  },
  'remove(body)': {
    doc: 'Takes a body away.',
    feature: 'remove',
    record: (p, kit) => ({ body: kit.bodyNow(p.body).key, unjoins: true }),
  },
  'split_body(body?, tool="XY")': {
    doc: 'Cuts a body in two by a plane, another body or {"sketch": sketch}.',
    feature: 'splitbody',
    name: 'Split Body',
    record: (p, kit) => ({ ...body(p, kit), ...cutter(p.tool, kit, true) }),
  },
  'split_face(body, face_point, tool="XY")': {
    doc: 'Draws an edge across a face, where a plane, another body or {"sketch": sketch} meets it.',
    feature: 'splitface',
    name: 'Split Face',
    record: (p, kit) => ({ ...body(p, kit), faces: [{ p: p.facePoint }], ...cutter(p.tool, kit, false) }),
  },
  'silhouette_split(body?, plane="XY" / flip=false)': {
    doc: 'Splits a body along its outline as seen at right angles to a plane.',
    feature: 'silhouette',
    name: 'Silhouette Split',
    keep: 'flip',
    record: (p, kit) => ({ body: kit.bodyKey(p.body), dir: kit.planeArg(p.plane) }),
  },
  'thicken(body?, thickness=1 / symmetric=false, op="new")': {
    doc: 'Gives a surface a wall thickness.',
    feature: 'thicken',
    keep: 'thickness symmetric op',
    record: (p, kit) => ({ bodies: [kit.bodyKey(p.body)] }),
  },
  'stitch(bodies / tolerance=0.01)': {
    doc: 'Joins surfaces at their common edges.',
    feature: 'stitch',
    idle: 'tolerance',
    record: (p, kit) => ({ bodies: [p.bodies].flat().map(kit.bodyKey) }),
  },
  'bounding_solid(body?, shape="box")': {
    doc: 'The "box" around a body, along the axes, or an upright "cylinder" around that box.',
    feature: 'boundsolid',
    name: 'Bounding Solid',
    keep: 'shape',
    record: (p, kit) => ({ ...body(p, kit), op: 'new' }),
  },
  'base_feature(bodies?)': {
    doc: 'Keeps bodies, or all of them, as they are now, whatever becomes of the features before.',
    feature: 'basefeat',
    name: 'Base Feature',
    record: (p, kit) => ({ items: frozen(p.bodies, kit) }),
  },
} as const satisfies Record<string, Row>;
for (const row of Object.values<Row>(rows)) row.fresh = true;

operations('Bodies', rows);
