// The operations as the assistant is told of them.
import { SKETCH_METHODS } from './operations/sketch';
import { pythonSignature } from './python/python-module';
import { OPERATIONS } from './table';

/** Enough for most parts; more would only distract. */
const TOLD =
  'new_document sketch extrude revolve hole holes fillet chamfer shell presspull box cylinder sphere move mirror pattern combine remove bodies features errors set_param delete_feature'.split(
    ' ',
  );
const DRAWN = 'rect rect_corners circle polygon line polyline slot'.split(' ');

type Described = { signature: { name: string }; doc: string };
const lines = <T extends Described & Parameters<typeof pythonSignature>[0]>(
  rows: T[],
  names: string[],
  of: string,
) =>
  rows
    .filter(row => names.includes(row.signature.name))
    .map(row => `${of}.${row.signature.name}(${pythonSignature(row)})  # ${row.doc}`);

export const API_DOC = `import kelderon as kn
Lengths are in millimetres, angles in degrees; await works at the top level.
Planes: "XY" (the floor, x and y are X and Y), "XZ" (the front, x and y are X and Z, extrudes towards -Y), "YZ" (the side, x and y are Y and Z, extrudes towards +X), "top" or "bottom" of the newest body, or {"origin": (x, y, z), "normal": (x, y, z)}; offset moves along the normal.
Bodies: a name such as "Body1", a position from 0, or None for the newest one.
Clearance holes: M3 3.4, M4 4.5, M5 5.5, M6 6.6, M8 9.0.

s = kn.sketch("XY")
${lines(SKETCH_METHODS, DRAWN, 's').join('\n')}

${lines(OPERATIONS, TOLD, 'kn').join('\n')}`;
