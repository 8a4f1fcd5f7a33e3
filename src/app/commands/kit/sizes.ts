// Standard sizes for round things in the view: the thread that fits a hole or a shaft, the screw
// that fits a rim, and the stock length that comes nearest to a typed one.
import { add, cross, dist, dot, len, norm, scale, squareTo, sub, type Vec3 } from '../../../base/vec';
import {
  fitSize,
  INCH_LENGTHS,
  isInch,
  LENGTHS,
  screwThrough,
  sizesFor,
  THREADED,
} from '../../../engine/fasteners/sizes';
import { displayedBody } from '../../display/displayed-body';
import type { SelectionItem } from '../../selection/types';
import { A } from '../../state';
import { shownEdge } from './picks';
import type { Values } from '../types';

/** How deep a counterbore and how wide a countersink is that takes a screw's head whole. */
export interface HeadRoom {
  cbdepth: number;
  csd: number;
}

export function roomForHead(size: string): HeadRoom | undefined {
  const screw = Object.hasOwn(THREADED, size) ? THREADED[size] : undefined;
  if (!screw?.shcs || !screw.csk) return undefined;
  const [, height] = screw.shcs;
  const [width] = screw.csk;
  return { cbdepth: Math.ceil(height * 10) / 10, csd: Math.ceil(width * 10) / 10 };
}

/** Pitches by size. */
export const THREADS: Record<string, number> = {
  M2: 0.4, 'M2.5': 0.45, M3: 0.5, M4: 0.7, M5: 0.8, M6: 1, M8: 1.25, M10: 1.5, M12: 1.75, M16: 2, M20: 2.5,
  '1/4-20': 1.27, '5/16-18': 1.411, '3/8-16': 1.5875, '1/2-13': 1.954,
}; // biome-ignore format: a table

/** The bore to drill before the thread is cut. */
export const tapDrill = (size: string): number => Math.round((THREADED[size].D - THREADS[size]) * 100) / 100;

export interface ThreadFit {
  size: string;
  /** True in a hole. */
  internal: boolean;
}

export function threadSizeForFace(face: SelectionItem, type: 'iso' | 'unc' = 'iso'): ThreadFit | null {
  const round = fitCylinder(faceTriangles(face));
  if (!round) return null;
  const { diameter, internal } = round;
  const off = (size: string) => Math.abs(THREADED[size].D - (internal ? THREADS[size] : 0) - diameter);
  const sizes = Object.keys(THREADS).filter(size => size.startsWith('M') !== (type === 'unc'));
  return { size: sizes.reduce((best, size) => (off(size) < off(best) - 1e-9 ? size : best)), internal };
}

type Triangle = [Vec3, Vec3, Vec3];

/** The face as the view shows it, in world coordinates. */
function faceTriangles(face: SelectionItem): Triangle[] {
  if (face.kind !== 'face') return [];
  const body = displayedBody(face.body);
  const group = body?.faceGroups.find(g => g.faceId === face.faceId);
  const { position } = body?.mesh.geometry.attributes ?? {};
  const corners = body?.mesh.geometry.index;
  if (!group || !corners) return [];
  body!.mesh.updateWorldMatrix(true, false);
  const m = body!.mesh.matrixWorld.elements;
  const corner = (i: number): Vec3 => {
    const at = corners.getX(i);
    const [x, y, z] = [position.getX(at), position.getY(at), position.getZ(at)];
    return [0, 1, 2].map(k => m[k] * x + m[4 + k] * y + m[8 + k] * z + m[12 + k]) as Vec3;
  };
  return Array.from({ length: group.count / 3 }, (_, t) => {
    const i = group.start + 3 * t;
    return [corner(i), corner(i + 1), corner(i + 2)];
  });
}

/** The cylinder through the corners of a round face; null for a flat one. */
function fitCylinder(triangles: Triangle[]): { diameter: number; internal: boolean } | null {
  const normals = triangles
    .map(([a, b, c]) => cross(sub(b, a), sub(c, a)))
    .filter(n => dot(n, n) > 1e-12)
    .map(norm);
  const axis = normals.map(n => cross(normals[0], n)).find(n => len(n) > 0.3);
  if (!axis) return null;
  const z = norm(axis);
  const x = squareTo(z);
  const y = cross(z, x);
  const circle = fitCircle(triangles.flat().map(p => [dot(p, x), dot(p, y)]));
  if (!circle) return null;
  const centre = add(scale(x, circle.x), scale(y, circle.y));
  const middle = scale(triangles[0].reduce(add), 1 / 3);
  const out = sub(middle, centre);
  const radial = sub(out, scale(z, dot(out, z)));
  return { diameter: circle.diameter, internal: dot(normals[0], radial) < 0 };
}

/** The circle with the least algebraic distance from all points. */
function fitCircle(points: number[][]): { x: number; y: number; diameter: number } | null {
  // Sums about the middle of the points stay exact far from the origin.
  const mean = (k: number) => points.reduce((sum, p) => sum + p[k], 0) / points.length;
  const [mx, my] = [mean(0), mean(1)];
  let [xx, xy, yy, xz, yz, zz] = [0, 0, 0, 0, 0, 0];
  for (const p of points) {
    const [x, y] = [p[0] - mx, p[1] - my];
    const z = x * x + y * y;
    xx += x * x;
    xy += x * y;
    yy += y * y;
    xz += x * z;
    yz += y * z;
    zz += z;
  }
  const det = xx * yy - xy * xy;
  if (!(Math.abs(det) > 1e-12)) return null;
  const x = (xz * yy - yz * xy) / det / 2;
  const y = (yz * xx - xz * xy) / det / 2;
  return { x: x + mx, y: y + my, diameter: 2 * Math.sqrt(x * x + y * y + zz / points.length) };
}

/** The fastener for the hole whose rim was picked; on a screw or a washer, the one that belongs to it. */
export function sizeForEdge(edge: SelectionItem, type = 'shcs'): string | null {
  const own =
    edge.kind === 'edge' && A.result.bodies.find(({ key }) => key === edge.body)?.fastenerInfo?.size;
  if (own && sizesFor(type).includes(own)) return own;
  const points = shownEdge(edge)?.pts.map(({ x, y, z }): Vec3 => [x, y, z]);
  if (!points || points.length < 3) return null;
  // By the circle through three of its points: the rim of an imported hole is often two halves.
  const [a, b, c] = [0, 1, 2].map(i => points[Math.floor((i * points.length) / 3)]);
  const diameter = (dist(a, b) * dist(b, c) * dist(c, a)) / len(cross(sub(b, a), sub(c, a)));
  if (!Number.isFinite(diameter)) return null;
  const meant = drilledFor(diameter);
  return (
    (meant && sizesFor(type).includes(meant) ? meant : fitSize(type, diameter, A.units === 'in')) || null
  );
}

/** The screw that a hole of this rim was drilled for. By the diameter alone, an inch screw too thick for it would be next. */
function drilledFor(rim: number): string | undefined {
  const isRim = (d?: number) => !!d && Math.abs(d - rim) < 0.01;
  const hole = A.features.find(
    f => f.type === 'hole' && !f.suppressed && [f.diameter, f.cbore?.d, f.csink?.d].some(isRim),
  );
  if (hole?.tapped) return hole.thread;
  return screwThrough(hole?.diameter ?? rim);
}

const RACK_LENGTHS = [50, 100, 150, 200, 300, 500];

/** The lengths that a part is made in, in millimetres. */
export function stockLengths(type: string, size: string): number[] {
  if (type === 'rack') return RACK_LENGTHS;
  return isInch(size) ? INCH_LENGTHS.map(inches => Math.round(inches * 25.4 * 1e4) / 1e4) : LENGTHS;
}

/** Moves a fastener's length to the nearest one that is made. */
export function fixLen(v: Values, size = v.size): void {
  const typed = Number(v.length) || 10;
  const stock = stockLengths(v.ftype, size);
  const off = (length: number) => Math.abs(length - typed);
  const nearest = stock.reduce((best, length) => (off(length) < off(best) ? length : best));
  if (off(nearest) > 0.001) v.length = String(nearest);
}
