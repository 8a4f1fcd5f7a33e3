// Bodies of triangles, and free forms with the cages that shape them.
import { operations, type Row } from '../table';
import { body } from './bodies';

const rows: Record<string, Row> = {
  'tessellate(body? / tolerance=0.05)': {
    doc: 'Turns a solid into a mesh.',
    feature: 'tessellate',
    record: (p, kit) => ({ ...body(p, kit), tol: p.tolerance }),
  },
  'reduce(body? / proportion:=50, face_count?, preserve_boundary=true)': {
    doc: 'Leaves a share of the triangles, in per cent, or a number of them.',
    feature: 'meshreduce',
    name: 'Reduce',
    keep: 'proportion preserveBoundary',
    record: (p, kit) => ({
      ...body(p, kit),
      mode: p.faceCount ? 'count' : 'proportion',
      count: p.faceCount,
    }),
  },
  'smooth_mesh(body?, smoothness=50)': {
    doc: 'Evens out a mesh.',
    feature: 'meshsmooth',
    name: 'Smooth',
    keep: 'smoothness',
    record: body,
  },
  'remesh(body?, edge_length=2 / iterations=2)': {
    doc: 'Makes the triangles of a mesh alike in size.',
    feature: 'remesh',
    keep: 'iterations',
    record: (p, kit) => ({ ...body(p, kit), size: p.edgeLength }),
  },
  'plane_cut(body?, plane="XY" / keep="positive", flip=false)': {
    doc: 'Cuts a mesh by a plane, and keeps what lies on its "positive" side, on the "negative" one, or "both".',
    feature: 'planecut',
    name: 'Plane Cut',
    record: (p, kit) => ({
      ...body(p, kit),
      plane: kit.planeRef(p.plane),
      flip: p.flip !== (p.keep === 'negative'),
      cutType: p.keep === 'both' ? 'split' : 'trim',
    }),
  },
  'separate(body?)': {
    doc: 'Makes a body of each part of a mesh that hangs together.',
    feature: 'separate',
    record: body,
  },
  'repair_mesh(body? /)': {
    doc: 'Closes the gaps of a mesh.',
    feature: 'meshrepair',
    name: 'Repair',
    record: (p, kit) => ({ ...body(p, kit), rtype: p.type || 'close' }),
  },
};
for (const row of Object.values(rows)) row.fresh = true;
operations('Mesh bodies', rows);

/** The cage functions work on plain data and change nothing in the design. */
const cage = (name: string, doc: string): Row => ({ doc, js: `FORM.${name}`, gives: 'data' });

operations('Forms', {
  'form(cage / name?, op="new", levels:=3, thicken=0)': {
    doc: 'Makes a smooth body from a cage; levels says how finely.',
    feature: 'form',
    fresh: true,
    keep: 'op levels thicken',
    record(p, kit) {
      const { verts, faces, creases } = p.cage;
      return { name: p.name || kit.freeName('Form', 'form'), cage: { verts, faces, creases } };
    },
  },
  'form_box(w=40, d=40, h=20, nx=2, ny=2, nz=1, at=[0,0,0])': cage('primBox', 'A cage like a box.'),
  'form_plane(w=60, d=40, nx=4, ny=3, at=[0,0,0])': cage('primPlane', 'A flat cage.'),
  'form_cylinder(dia=30, h=40, n_around=8, n_up=3, at=[0,0,0], capped=true)': cage(
    'primCylinder',
    'A cage like a cylinder.',
  ),
  'form_sphere(dia=40, n_around=8, n_up=6, at=[0,0,0])': cage('primSphere', 'A cage like a ball.'),
  'form_torus(dia=60, tube=16, n_around=10, n_tube=6, at=[0,0,0])': cage('primTorus', 'A cage like a ring.'),
  'form_quadball(dia=40, n=2, at=[0,0,0])': cage('primQuadball', 'A cage like a ball, of even squares.'),
  'form_extrude(cage, faces, dist=10)': cage('extrudeFaces', 'Pulls faces of a cage out, by their numbers.'),
  'form_subdivide(cage, faces?)': {
    ...cage('subdivideFaces', 'Divides faces of a cage, or all of them.'),
    python:
      'return _data(_call(lambda: _kn.FORM.subdivideFaces, [cage, faces]) if faces else _call(lambda: _kn.FORM.subdivide, [cage]))',
  },
  'subdivide(cage)': { ...cage('subdivide', 'Divides every face of a cage.'), jsOnly: true },
  'form_mirror(cage, axis="x", at=0)': cage('mirrorCage', 'Adds the mirror image of a cage.'),
  'form_move(cage, verts, dx=0, dy=0, dz=0)': {
    doc: 'A copy of a cage with some corners moved.',
    gives: 'data',
    python: `moved = _data(_js(cage))
    for i in verts:
        moved["verts"][i] = [a + b for a, b in zip(moved["verts"][i], (dx, dy, dz))]
    return moved`,
  },
});
