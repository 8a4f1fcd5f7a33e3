// 3MF packages as one binary STL file, in millimetres: the objects of the build, each with its
// components, which may lie in other parts of the package.
import { unzipSync } from 'fflate';
import { SaxesParser, type SaxesTagPlain } from 'saxes';
import { type Mat4, m4I, m4Mul } from '../../base/vec';
import { stlBytes, transformed } from '../meshops';

/** An object at a place. */
interface Reference {
  id: string;
  part?: string;
  transform: Mat4;
}
interface ModelObject {
  points: number[];
  corners: number[];
  components: Reference[];
}
interface Model {
  /** Millimetres in one unit of its numbers. */
  unit: number;
  objects: Map<string, ModelObject>;
  build: Reference[];
}

const UNITS = new Map(
  Object.entries({ micron: 0.001, millimeter: 1, centimeter: 10, inch: 25.4, foot: 304.8, meter: 1000 }),
);
const DEEPEST = 12;
/** Components that name each other multiply at every level: a few lines could fill the memory. */
const MOST_TRIANGLES = 5_000_000;
const LARGEST_PART = 500_000_000; // bytes

/** Counts in `found` the bodies that become one in the STL file. */
export function threeMFtoSTL(bytes: Uint8Array, found = { bodies: 0 }): Uint8Array {
  const parts = unzipAll(bytes);
  const paths = [...parts.keys()];
  const mainPath = paths.find(path => /^\/3D\/[^/]*\.model$/i.test(path)) ?? paths[0];
  if (!mainPath) throw new Error('That 3MF file has no 3D model inside');
  const models = new Map<string, Model | null>();
  const modelAt = (path: string) => {
    if (!models.has(path)) models.set(path, readModel(parts.get(path)));
    return models.get(path);
  };
  const main = modelAt(mainPath);
  if (!main) throw new Error('Could not read the 3MF model');

  const soup: number[] = [];
  let effort = 0;
  const emit = ({ id, transform }: Reference, path: string, outer: Mat4, depth: number): void => {
    const object = depth > DEEPEST ? undefined : modelAt(path)?.objects.get(id);
    if (!object) return;
    effort += 1 + object.corners.length / 3;
    if (effort > MOST_TRIANGLES) throw new Error('That 3MF file has too many triangles');
    if (object.corners.length) found.bodies++;
    const placed = m4Mul(outer, transform);
    const mesh = { pos: Float64Array.from(object.points), idx: Uint32Array.from(object.corners) };
    const { pos, idx } = transformed(mesh, placed);
    for (const v of idx) soup.push(pos[3 * v], pos[3 * v + 1], pos[3 * v + 2]);
    for (const component of object.components) emit(component, component.part ?? path, placed, depth + 1);
  };
  // The unit of the main model holds for the whole package.
  const inMillimetres = m4I().map((v, i) => (i < 12 ? v * main.unit : v));
  const items = main.build.length
    ? main.build
    : [...main.objects.keys()].map(id => ({ id, transform: m4I() }));
  for (const item of items) emit(item, mainPath, inMillimetres, 0);
  if (!soup.length) throw new Error('That 3MF file has no triangles in it');
  return stlBytes(
    Float64Array.from(soup),
    new Uint32Array(soup.length / 3).map((_, i) => i),
  );
}

const rooted = (path: string): string => path.replace(/^\/*/, '/');

/** The texts of the model parts by their paths. */
function unzipAll(bytes: Uint8Array): Map<string, string> {
  let files: Record<string, Uint8Array>;
  try {
    files = unzipSync(bytes, {
      filter: file =>
        /\.model$/i.test(file.name) && [0, 8].includes(file.compression) && file.originalSize < LARGEST_PART,
    });
  } catch (cause) {
    throw new Error('That 3MF file is not a valid zip', { cause });
  }
  return new Map(Object.entries(files).map(([name, data]) => [rooted(name), new TextDecoder().decode(data)]));
}

/** Null for a part that is missing or empty. Read as a stream: a model has an element for every vertex. */
function readModel(text: string | undefined): Model | null {
  if (!text) return null;
  const model: Model = { unit: 1, objects: new Map(), build: [] };
  let object: ModelObject = { points: [], corners: [], components: [] };
  const open = ({ name, attributes: a }: SaxesTagPlain) => {
    const kind = name.slice(name.indexOf(':') + 1);
    if (kind === 'vertex') object.points.push(...[a.x, a.y, a.z].map(v => Number(v ?? 0)));
    else if (kind === 'triangle') {
      const corners = [a.v1, a.v2, a.v3].map(Number);
      if (corners.every(v => Number.isInteger(v) && v >= 0 && 3 * v < object.points.length))
        object.corners.push(...corners);
    } else if (kind === 'component') object.components.push(referenceIn(a));
    else if (kind === 'item') model.build.push(referenceIn(a));
    else if (kind === 'model') model.unit = UNITS.get(a.unit) ?? 1;
    else if (kind === 'object') {
      object = { points: [], corners: [], components: [] };
      if (!model.objects.has(a.id)) model.objects.set(a.id, object);
    }
  };
  const parser = new SaxesParser();
  parser.on('opentag', open);
  try {
    parser.write(text).close();
  } catch (cause) {
    throw new Error('Could not read the 3MF model', { cause });
  }
  return model;
}

function referenceIn(attributes: Record<string, string>): Reference {
  // The production extension may go by any prefix.
  const part = Object.entries(attributes).find(([name]) => name.endsWith(':path'))?.[1];
  return { id: attributes.objectid, part: part && rooted(part), transform: matrixOf(attributes.transform) };
}

/** The file lists the images of the three axes, then the move. */
function matrixOf(text = ''): Mat4 {
  const m = text.trim().split(/\s+/).map(Number);
  if (m.length !== 12 || !m.every(Number.isFinite)) return m4I();
  return [0, 1, 2].flatMap(k => [m[k], m[3 + k], m[6 + k], m[9 + k]]).concat(0, 0, 0, 1);
}
