// The kernel makes sheets that run through themselves without a word, and calls them valid. Triangles on them tell: a
// side of one goes through another one far from it, or a second layer lies on the first. On a sheet that folds over the
// kernel's own triangles may take it minutes, so bent faces get a plain net.
import { inSteps } from '../../../../base/numbers';
import { add, cross, dist, mid, scale, squareTo, sub, type Vec3 } from '../../../../base/vec';
import { RayTree } from '../../../inspect/ray-tree';
import { meshArea, type TriMesh, vertexAt } from '../../../meshops';
import type { KernelShape } from '../../types';
import { areaOfFace, distanceTo, roughBounds } from '../measure';
import { isFoldedRuling } from './folds';
import { Skin, trianglesOf } from '../meshing';
import { isSeenWhole } from './star-shaped';
import { edgesOf, facesOf, isFlatFace, parameterRange, surfacePoints, surfaceType } from '../shape';
import { detached } from '../build';

const SIMPLE = ['PLANE', 'CYLINDRE', 'SPHERE'];
/** Along the second parameter. */
const STRAIGHT = ['CONE', 'CYLINDRE', 'EXTRUSION_SURFACE'];
const POINTS = 1500;
/** So many points may lie beside a narrow corner. */
const FEW = 15;

/** Whether a sheet runs through itself somewhere, or lies on itself. `closely`: its faces end where the next ones begin. */
export function meetsItself(sheet: KernelShape, closely = false): boolean {
  const faces = facesOf(sheet);
  if (faces.length === 1 && SIMPLE.includes(surfaceType(faces[0]))) return false;
  if (isSeenWhole(sheet)) return false;
  const size = sizeOf(sheet);
  const rough = contactIn(faces, 0.002 * size);
  // Rough triangles may touch in a narrow gap where fine ones do not.
  if (rough === 'crossed' || faces.some(isFoldedRuling)) return true;
  if (!rough) return false;
  if (contactIn(faces, 0.0004 * size)) return true;
  // Where it only just folds over, one net shows it and the next does not.
  const isCrossed = (fine: number) => contactIn(faces, fine * size, CLOSE) === 'crossed';
  return closely && [1e-4, 3e-5].some(isCrossed);
}
/** How many steps a net has at the most, and where it is looked at closely. */
const [STEPS, CLOSE] = [96, 192];

/** The box of a surface that the kernel has filled in may reach ten times as far as its face does. */
function sizeOf(sheet: KernelShape): number {
  const whole = dist(...roughBounds(sheet));
  const boxes = edgesOf(sheet).map(roughBounds);
  const spread = [0, 1, 2].map(
    i => Math.max(...boxes.map(([, high]) => high[i])) - Math.min(...boxes.map(([low]) => low[i])),
  );
  return boxes.length ? Math.min(whole, 2 * Math.hypot(...spread)) : whole;
}

function contactIn(
  faces: readonly KernelShape[],
  wanted: number,
  steps = STEPS,
): 'crossed' | 'layered' | null {
  const most = Math.max(16, Math.min(steps, (steps / 12) * Math.floor(20 / Math.sqrt(faces.length))));
  const nets = faces.map(face => netFor(face, wanted, most));
  // A flat face whose outline runs through itself gets no triangles.
  if (nets.some(({ mesh }, i) => !mesh.idx.length && Math.abs(areaOfFace(faces[i])) > wanted ** 2))
    return 'crossed';
  const whole = together(nets, wanted);
  const tree = new RayTree(whole.mesh);
  if (crosses(whole, tree)) return 'crossed';
  // Beside rough triangles, what the finer ones tell is lost.
  for (let some = finerOf(nets); some.length > 1; some = finerOf(some)) {
    const own = together(some, wanted);
    if (crosses(own, new RayTree(own.mesh))) return 'crossed';
  }
  const fine = Math.max(wanted, whole.off);
  const layersAt = ({ p, n }: { p: Vec3; n: Vec3 }) => {
    let layers = 0;
    tree.cast(add(p, scale(n, -2 * fine)), n, 0, 4 * fine, () => layers++);
    return layers;
  };
  const doubled = new Skin(whole.mesh).points(POINTS).filter(point => layersAt(point) > 1);
  if (doubled.length <= FEW) return null;
  // Where a surface passes a hair beside its edge, the kernel's triangles go to and fro along that edge.
  const edges = faces.flatMap(edgesOf);
  const inside = doubled.filter(({ p }) => !edges.some(edge => distanceTo(edge, p) < 2 * fine));
  return inside.length > FEW ? 'layered' : null;
}

/** Whether a side of a triangle goes through another one farther than both may lie beside their faces. */
function crosses({ mesh: { pos, idx }, most: off }: Net, tree: RayTree): boolean {
  for (let i = 0; i < idx.length; i++) {
    const next = i % 3 === 2 ? i - 2 : i + 1;
    // The triangle on the other side of an edge has it too.
    if (idx[i] > idx[next]) continue;
    const [from, to] = [vertexAt(pos, idx[i]), vertexAt(pos, idx[next])];
    const length = dist(from, to);
    if (!(length > 4 * off)) continue;
    const d = scale(sub(to, from), 1 / length);
    const hitFrom = (o: Vec3) => tree.cast(o, d, 0, length) < length;
    const at = tree.cast(from, d, 2 * off, length - 2 * off);
    if (!(at < length && Math.min(at, length - at) * tree.squareness(d) > 2 * off)) continue;
    // A side along the edge of another face only touches the triangles there: a little aside it misses them.
    if (around(d).every(way => hitFrom(add(from, scale(way, 0.1 * off))))) return true;
  }
  return false;
}

/** Four ways square to `d`. */
function around(d: Vec3): Vec3[] {
  const aside = squareTo(d);
  return [aside, cross(d, aside)].flatMap(way => [way, scale(way, -1)]);
}

interface Net {
  mesh: TriMesh;
  /** How far the triangles lie beside their faces, as their sides along the net tell. */
  off: number;
  /** The same along its diagonals too, which lie farther off where a face twists. */
  most: number;
}

function netFor(face: KernelShape, wanted: number, most: number): Net {
  const net = isFlatFace(face) ? null : netOn(face, wanted, most);
  // The shape on the screen keeps its own triangles.
  const off = isFlatFace(face) ? 0 : wanted;
  return net ?? { mesh: trianglesOf(detached(face), wanted, 0.3), off, most: off };
}

function finerOf(nets: readonly Net[]): Net[] {
  const roughest = Math.max(...nets.map(({ most }) => most));
  return nets.filter(({ most }) => most < roughest / 3);
}

function together(nets: readonly Net[], wanted: number): Net {
  const [pos, idx]: number[][] = [[], []];
  for (const { mesh } of nets) {
    const first = pos.length / 3;
    for (const v of mesh.pos) pos.push(v);
    for (const i of mesh.idx) idx.push(i + first);
  }
  const [off, most] = (['off', 'most'] as const).map(key => Math.max(0.01 * wanted, ...nets.map(net => net[key]))); // biome-ignore format: a pair
  return { mesh: { pos: Float64Array.from(pos), idx: Uint32Array.from(idx) }, off, most };
}

/** On an even net a ring that crosses itself would do so at its corners, which tells nothing. */
const uneven = (t: number): number => t + 0.17 * t * (1 - t);

/** Null for a face that leaves out a part of its surface. */
function netOn(face: KernelShape, wanted: number, most: number): Net | null {
  const { u, v } = parameterRange(face);
  const at = ([from, to]: [number, number], t: number) => from + (to - from) * t;
  // Triangles that are as short along a cone as around it do not tell where it goes through another face.
  const straight = STRAIGHT.includes(surfaceType(face)) && inSteps(4);
  const rowsOf = (steps: number) =>
    surfacePoints(face, point => {
      const places = inSteps(steps).map(uneven);
      return places.map(s => (straight || places).map(t => point(at(u, s), at(v, t))));
    });
  let steps = Math.min(most, 32);
  let rows = rowsOf(steps);
  while (offOf(rows) > wanted && steps < most) rows = rowsOf((steps = Math.min(most, 2 * steps)));
  const width = rows[0].length;
  const idx = rows.slice(1).flatMap((row, i) =>
    row.slice(1).flatMap((_, j) => {
      const a = i * width + j;
      const [b, c, d] = [a + 1, a + width, a + width + 1];
      return (i + j) % 2 ? [a, c, b, b, c, d] : [a, c, d, a, d, b];
    }),
  );
  const mesh = { pos: Float64Array.from(rows.flat(2)), idx: Uint32Array.from(idx) };
  const whole = meshArea(mesh);
  return areaOfFace(face) > 0.97 * whole
    ? { mesh, off: offOf(rows), most: offOf(rows, [...ALONG, ...ACROSS]) }
    : null;
}

const ALONG = [[1, 0], [0, 1]]; // biome-ignore format: a pair
const ACROSS = [[1, 1], [1, -1]]; // biome-ignore format: a pair

/** Twice as rough a net lies about four times as far off, which its other points tell. */
function offOf(rows: readonly Vec3[][], ways = ALONG): number {
  let most = 0;
  for (let i = 1; i < rows.length; i += 2)
    for (let j = 1; j < rows[0].length; j += 2)
      for (const [di, dj] of ways)
        most = Math.max(most, dist(rows[i][j], mid(rows[i - di][j - dj], rows[i + di][j + dj])));
  return most / 4;
}
