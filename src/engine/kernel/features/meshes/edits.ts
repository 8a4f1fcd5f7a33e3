// Features that change the triangles of a body. Whatever body they get is a mesh afterwards.
import { clamp } from '../../../../base/numbers';
import { dist } from '../../../../base/vec';
import { type MeshTask, meshArea, meshVolume, type TriMesh, triangleCount } from '../../../meshops';
import { existingBody } from '../../bodies';
import { atLeast, sizeOr, warn } from '../../evaluation';
import { worked } from '../../mesh-work';
import { attempt, bounds, closedMesh, shapeFromTriangles, trianglesOf } from '../../occt';
import type { BodyRecord, FeatureOf, KernelShape } from '../../types';
import { feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    tessellate: { tol?: number; refine?: string };
    meshreduce: {
      mode?: 'proportion' | 'count' | 'tolerance';
      /** Per cent of the triangles to keep. */
      proportion?: number;
      count?: number;
      /** The share of the triangles to drop. */
      tol?: number;
      preserveBoundary?: boolean;
      rtype?: string;
    };
    meshsmooth: { smoothness?: number; preserveBoundary?: boolean };
    remesh: { size?: number; iterations?: number; rtype?: string };
    meshrepair: { rtype?: string };
  }
}

/** How closely the triangles of a solid follow it, in millimetres, before they are worked on. */
export const WORKING_TOLERANCE = 0.02;
/** More would not fit into the page's memory. */
const MOST_TRIANGLES = 3_000_000;

/** What is worked on a mesh takes away noise, and hardly any of the volume, where there are triangles enough. */
const MOST_LOST = 0.1;

/** Of a closed mesh; tells where it has become another solid. */
function compareVolumes(before: TriMesh, after: KernelShape, what: string, why: string): void {
  const share = after.faceted?.closed ? meshVolume(trianglesOf(after)) / meshVolume(before) : 1;
  if (Math.abs(share - 1) > MOST_LOST)
    warn(`${what} leaves ${Math.round(100 * share)} % of the volume${why}`);
}

/** A faulty solid has no closed mesh, but its triangles are what Repair is for. */
export const skinOf = (shape: KernelShape, tolerance = WORKING_TOLERANCE, angular = 0.2): TriMesh =>
  attempt(() => closedMesh(shape, tolerance, angular)) ?? trianglesOf(shape, tolerance, angular);

export function setMesh(body: BodyRecord, shape: KernelShape): void {
  body.shape = shape;
  body.mesh = true;
  if (shape.faceted?.closed) delete body.surface;
  delete body.meshGroups;
}

/** Gives the triangles that the body had before. */
function work(body: BodyRecord, taskFor: (mesh: TriMesh) => MeshTask): TriMesh {
  const mesh = skinOf(body.shape);
  setMesh(body, worked(body.shape, mesh, taskFor(mesh)));
  return mesh;
}

feature('tessellate', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  const tolerance = sizeOr(f.tol, 0.05, 'deviation');
  if (tolerance < 0) throw new Error('The surface deviation must be more than 0');
  const { pos, idx } = skinOf(body.shape, tolerance, clamp(4 * tolerance, 0.05, 0.8));
  setMesh(body, shapeFromTriangles(pos, idx));
});

/** Here 0 is a value like any other. */
const percent = (given: unknown, name: string): number => (given === 0 ? 0 : sizeOr(given, 50, name));

function reducedCount(f: FeatureOf<'meshreduce'>, now: number): number {
  if (f.mode === 'count') return sizeOr(f.count, Math.floor(now / 2), 'number of triangles');
  if (f.mode === 'tolerance') return now * Math.max(0.02, 1 - sizeOr(f.tol, 0.1, 'tolerance'));
  return (now * Math.min(100, atLeast(1, percent(f.proportion, 'proportion'), 'proportion'))) / 100;
}

feature('meshreduce', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  const targetOf = (mesh: TriMesh) => Math.max(4, Math.floor(reducedCount(f, triangleCount(mesh)) + 1e-9));
  const preserveBoundary = f.preserveBoundary !== false;
  const before = work(body, mesh => ({ kind: 'reduce', target: targetOf(mesh), preserveBoundary }));
  const left = triangleCount(trianglesOf(body.shape));
  if (left > targetOf(before)) warn(`The mesh cannot be reduced below ${left} triangles without tearing`);
  compareVolumes(before, body.shape, 'Reducing', ' — keep more triangles');
});

feature('meshsmooth', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  const strength = clamp(percent(f.smoothness, 'smoothness'), 0, 100) / 100;
  const mesh = skinOf(body.shape);
  const smooth = worked(body.shape, mesh, {
    kind: 'smooth',
    iterations: Math.round(1 + 7 * strength),
    factor: 0.25 + 0.5 * strength,
    preserveBoundary: f.preserveBoundary !== false,
  });
  compareVolumes(mesh, smooth, 'Smoothing', ', as the triangles of this body are too large for it — use Remesh first'); // biome-ignore format: one line
  setMesh(body, smooth);
});

feature('remesh', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  const length = sizeOr(f.size, 0.04 * dist(...bounds(body.shape)), 'edge length');
  const iterations = clamp(Math.round(sizeOr(f.iterations, 2, 'number of iterations')), 1, 4);
  if (length < 0) throw new Error('The edge length must be more than 0');
  const before = work(body, mesh => {
    const expected = Math.min(triangleCount(mesh) * 4 ** iterations, (4 * meshArea(mesh)) / length ** 2);
    if (expected > MOST_TRIANGLES) throw new Error('That would make too many triangles — use longer edges');
    return { kind: 'remesh', length, iterations };
  });
  compareVolumes(before, body.shape, 'Remeshing', ' — use a smaller edge length');
});

feature('meshrepair', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  const type = f.rtype || 'close';
  work(body, () => ({ kind: 'repair', type }));
  if ((type === 'close' || type === 'rebuild') && !body.shape.faceted?.closed)
    warn(`The mesh is still open${type === 'close' ? ' — try the repair type Rebuild' : ''}`);
});
