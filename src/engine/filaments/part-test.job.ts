// Solves a standard part under one newton. Voxels read stress low at a surface, so it is solved on two
// meshes and extrapolated to cells of no size.
import { job } from '../../base/job';
import type { Vec2, Vec3 } from '../../base/vec';
import { solveStatic, stresses, voxelize } from '../fem';
import { insistOn } from '../fem/study/prepare';
import type { TriMesh } from '../meshops/mesh';
import { PARTS, type PartKey, type Side, type TestPartResult } from './standard-parts';

const WIDTH = 10;
const MODULUS = 2000;
const TOLERANCE = 1e-7;

/** The side walls alone: the mesher's rays run along z and meet no others. */
function prism(profile: Vec2[]): TriMesh {
  const idx = profile.flatMap((_, i) => {
    const [a, b] = [2 * i, 2 * ((i + 1) % profile.length)];
    return [a, a + 1, b + 1, a, b + 1, b];
  });
  return {
    pos: new Float64Array(profile.flatMap(([x, z]) => [x, 0, z, x, WIDTH, z])),
    idx: new Uint32Array(idx),
  };
}

function runPart(key: PartKey, nu: number, size: number) {
  const { profile, held, loaded, direction, gauge } = PARTS[key];
  const mesh = voxelize([prism(profile)], { size });
  const places = Array.from(
    { length: mesh.nnode },
    (_, node) => [...mesh.nodes.subarray(3 * node, 3 * node + 3)] as Vec3,
  );
  const nodesOn = ([axis, at]: Side) =>
    places.flatMap((p, node) => (Math.abs(p[axis] - at) < 1e-6 ? [node] : []));
  const [fixed, pushed] = [nodesOn(held), nodesOn(loaded)];
  if (!fixed.length || !pushed.length) throw new Error('standard part has no held or loaded nodes');
  const F = new Float64Array(3 * mesh.nnode);
  for (const node of pushed)
    F.set(
      direction.map(way => way / pushed.length),
      3 * node,
    );

  const mat = { E: MODULUS, nu };
  const dofs = fixed.flatMap(node => [3 * node, 3 * node + 1, 3 * node + 2]);
  const { u } = insistOn(solveStatic(mesh, mat, dofs, F, { maxIter: 8000, tol: TOLERANCE }), TOLERANCE);
  const axis = direction.findIndex(Boolean);
  return {
    K: stresses(mesh, mat, u).vmNode.reduce(
      (most, stress, node) => (gauge(places[node]) ? Math.max(most, stress) : most),
      0,
    ),
    C: (MODULUS * pushed.reduce((sum, node) => sum + Math.abs(u[3 * node + axis]), 0)) / pushed.length,
    elements: mesh.nel,
  };
}

export const partTest = job('part-test', ({ part, nu }: { part: PartKey; nu: number }): TestPartResult => {
  const [coarse, fine] = [runPart(part, nu, 1), runPart(part, nu, 0.5)];
  return {
    ...{ part, nu, K: 2 * fine.K - coarse.K, C: 2 * fine.C - coarse.C },
    ...{ elements: fine.elements, coarse: coarse.K, fine: fine.K },
  };
});
