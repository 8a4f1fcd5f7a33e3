// Solves a standard part under one newton, as a study does.
import { job } from '../../base/job';
import { type Soup, soupOf } from '../fem/mesh/near';
import { prismBody } from '../fem/mesh/prism';
import { solveStudy } from '../fem/study/solve-study.job';
import { optionsOf } from '../fem/study/types';
import { vertexAt } from '../meshops/mesh';
import { PARTS, type PartKey, type Side, type TestPartResult } from './standard-parts';

const WIDTH = 10;
/**
 * Any modulus would do: movement falls as the modulus rises, and C multiplies the two, so it
 * cancels out.
 */
const MODULUS = 2000;

const sideOf = (soup: Soup, [axis, at]: Side): Soup =>
  soup.filter((_, i) => {
    // A triangle is nine numbers, and all nine must get the same answer or the soup falls out of
    // step. For i = 13 and axis 2, first is 9 + 2 = 11, and the z of the corners is read at 11, 14
    // and 17.
    const first = i - (i % 9) + axis;
    return [0, 3, 6].every(corner => Math.abs(soup[first + corner] - at) < 1e-6);
  });

export const partTest = job('part-test', ({ part, nu }: { part: PartKey; nu: number }): TestPartResult => {
  const { profile, held, loaded, direction, gauge } = PARTS[part];
  const body = prismBody([profile], WIDTH);
  const soup = soupOf(body);
  const item = { id: part, name: part, faces: [] };
  const [vx, vy, vz] = direction;
  const { mesh, vmNode, u } = solveStudy({
    ...{ type: 'static', meshRes: 'fine', gravity: { on: false, dir: '-Z', g: 0 }, opts: optionsOf({}) },
    ...{ mat: { name: part, E: MODULUS, nu, rho: 1e-6, yield: 1, k: 1 }, bodies: [{ key: part, ...body }] },
    constraints: [{ ...item, type: 'fixed', tris: sideOf(soup, held) }],
    loads: [{ ...item, type: 'force', mag: 1, dirMode: 'vector', vx, vy, vz, tris: sideOf(soup, loaded) }],
  });
  // Each direction has a single component that is not zero, so this finds the axis of the load: 2
  // for [0, 0, -1].
  const axis = direction.findIndex(Boolean);
  let [K, moved, ends] = [0, 0, 0];
  for (let node = 0; node < mesh.nnode; node++) {
    const at = vertexAt(mesh.nodes, node);
    if (gauge(at)) K = Math.max(K, vmNode![node]);
    // Stress is read before this line, at nodes of the gauge; from here on only nodes of the
    // loaded face count, for their mean movement.
    if (Math.abs(at[loaded[0]] - loaded[1]) > 1e-6) continue;
    moved += Math.abs(u![3 * node + axis]);
    ends++;
  }
  return { part, nu, K, C: (MODULUS * moved) / ends, elements: mesh.nel };
});
