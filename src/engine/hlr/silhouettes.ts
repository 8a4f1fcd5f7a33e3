// The lines of a body that are no edges of it: where a curved face turns away from the viewer.
import { add, cross, dot, len, norm, scale, sub, type Vec3 } from '../../base/vec';
import { PointTable, SideTable } from '../../base/weld';
import type { Axis, ProjectionBody } from './types';

type Mesh = ProjectionBody['meshData'];

/** Single precision tilts a triangle that is seen edge-on by less than this. */
const EDGE_ON = 1e-4;
/** Triangles that meet at more than 30° make an edge of a body that has none of its own. */
export const CREASE = Math.cos(Math.PI / 6);
/** The cosine of the widest angle by which the corner of a facet misses the true outline. */
const BESIDE_OUTLINE = Math.cos(0.2);

interface Skin {
  /** For the side that begins at each corner, the corner at which it begins in the neighbour; -1 at a rim. */
  across: Int32Array;
  normals: Float32Array;
}
const skins = new WeakMap<Mesh, Skin>();

const nextCorner = (corner: number) => (corner % 3 === 2 ? corner - 2 : corner + 1);

/** Sides looked at for a partner at one vertex; the hub of a fan has thousands. */
const SEARCHED = 16;

/** By the numbers of the vertices. Those lie near each other in memory, where a hash table would jump about. */
function neighboursByIndex({ vertices, triangles }: Mesh): Int32Array {
  const across = new Int32Array(triangles.length).fill(-1);
  const lastFrom = new Int32Array(vertices.length / 3).fill(-1);
  const earlier = new Int32Array(triangles.length);
  for (let corner = 0; corner < triangles.length; corner++) {
    const from = triangles[corner];
    let other = lastFrom[triangles[nextCorner(corner)]];
    for (let left = SEARCHED; other >= 0 && left; other = earlier[other], left--)
      if (triangles[nextCorner(other)] === from && across[other] < 0) {
        across[corner] = other;
        across[other] = corner;
        break;
      }
    earlier[corner] = lastFrom[from];
    if (across[corner] < 0) lastFrom[from] = corner;
  }
  return across;
}

/** What is left over is paired by place: faces have vertices of their own along their borders. */
function neighbours(mesh: Mesh): Int32Array {
  const { vertices, triangles } = mesh;
  const across = neighboursByIndex(mesh);
  const open: number[] = [];
  for (let corner = across.indexOf(-1); corner >= 0; corner = across.indexOf(-1, corner + 1))
    open.push(corner);
  const places = new PointTable(Math.min(2 * open.length, vertices.length / 3));
  const placeOf = (corner: number) => places.id(vertices, triangles[corner]);
  const sides = new SideTable(open.length);
  const waiting = new Int32Array(sides.capacity);
  for (const corner of open) {
    const slot = sides.slot(placeOf(corner), placeOf(nextCorner(corner)));
    const other = waiting[slot] - 1;
    waiting[slot] = other < 0 ? corner + 1 : 0;
    if (other < 0) continue;
    across[corner] = other;
    across[other] = corner;
  }
  return across;
}

function unitNormals({ vertices: v, triangles }: Mesh): Float32Array {
  const normals = new Float32Array(triangles.length);
  for (let t = 0; t < triangles.length; t += 3) {
    const a = 3 * triangles[t];
    const b = 3 * triangles[t + 1];
    const c = 3 * triangles[t + 2];
    const x = (v[b + 1] - v[a + 1]) * (v[c + 2] - v[a + 2]) - (v[b + 2] - v[a + 2]) * (v[c + 1] - v[a + 1]);
    const y = (v[b + 2] - v[a + 2]) * (v[c] - v[a]) - (v[b] - v[a]) * (v[c + 2] - v[a + 2]);
    const z = (v[b] - v[a]) * (v[c + 1] - v[a + 1]) - (v[b + 1] - v[a + 1]) * (v[c] - v[a]);
    const length = Math.sqrt(x * x + y * y + z * z) || NaN;
    normals[t] = x / length;
    normals[t + 1] = y / length;
    normals[t + 2] = z / length;
  }
  return normals;
}

export interface Outline {
  pts: [Vec3, Vec3];
  /** It lies where the true surface has it, not only where the triangles do. */
  exact: boolean;
}

/** `dir` is a unit vector. */
export function silhouettes({ meshData: mesh, surfaces, axes, flat }: ProjectionBody, dir: Vec3): Outline[] {
  if (!skins.has(mesh)) skins.set(mesh, { across: neighbours(mesh), normals: unitNormals(mesh) });
  const { across, normals: n } = skins.get(mesh)!;
  const [x, y, z] = dir;
  const corner = (i: number): Vec3 => {
    const at = 3 * mesh.triangles[i];
    return [mesh.vertices[at], mesh.vertices[at + 1], mesh.vertices[at + 2]];
  };
  const found: Outline[] = [];
  for (let side = 0; side < across.length; side++) {
    const other = across[side];
    if (other > side) continue;
    const s = side - (side % 3);
    const t = other - (other % 3);
    if (other < 0 ? surfaces : surfaces && surfaces[s / 3] !== surfaces[t / 3]) continue;
    // Its slivers may point anywhere.
    if (surfaces && flat?.[surfaces[s / 3]]) continue;
    if (other >= 0) {
      const mine = n[s] * x + n[s + 1] * y + n[s + 2] * z;
      const theirs = n[t] * x + n[t + 1] * y + n[t + 2] * z;
      const turns = (mine > EDGE_ON && theirs <= EDGE_ON) || (mine <= EDGE_ON && theirs > EDGE_ON);
      if (!turns && (surfaces || !(n[s] * n[t] + n[s + 1] * n[t + 1] + n[s + 2] * n[t + 2] < CREASE)))
        continue;
    }
    const pts: Outline['pts'] = [corner(side), corner(nextCorner(side))];
    const axis = surfaces && axes?.[surfaces[s / 3]];
    const [a, b] = pts.map(p => axis && ontoOutline(p, axis, dir));
    found.push(a && b ? { pts: [a, b], exact: true } : { pts, exact: !surfaces });
  }
  return found;
}

/** Turns a corner about the axis to where the surface is widest: facets would make a shaft too thin. */
function ontoOutline(p: Vec3, { o, n, cylinder }: Axis, dir: Vec3): Vec3 | null {
  if (!cylinder && Math.abs(dot(n, dir)) > 1e-6) return null;
  const foot = add(o, scale(n, dot(sub(p, o), n)));
  const out = sub(p, foot);
  const side = norm(cross(n, dir));
  const [r, reach] = [len(out), dot(out, side)];
  return r < 1e-4 || Math.abs(reach) > BESIDE_OUTLINE * r
    ? add(foot, scale(side, Math.sign(reach) * r))
    : null;
}
