// Solves a Shape Optimization study. What touches a constraint or a load is always kept.
import { job } from '../../../base/job';
import { clamp } from '../../../base/numbers';
import { meshVolume } from '../../meshops/mesh';
import { isoShape } from '../mesh/iso';
import { nodesNearTriangles } from '../mesh/near';
import { mass, type VoxelMesh } from '../mesh/voxelize';
import { solveShapeOpt } from '../shape-opt';
import { largest } from '../solver/vectors';
import { grouped, insistOn, type StudyInput, structureOf, studyMesh } from './prepare';
import type { Solved } from './types';

declare module './types' {
  interface Solved {
    shape?: {
      target: number;
      massFraction: number;
      iterations: number;
      converged: boolean;
      /** How many times as much it gives as the solid part. */
      flex: number;
      /** kg, solid and as kept. */
      mass0: number;
      mass: number;
    };
  }
}

const PASSES = 45;
const LEAST_SHOWN = 0.85;

function keptElements(mesh: VoxelMesh, { constraints, loads }: StudyInput): Uint8Array {
  const touched = new Set([...constraints, ...loads].flatMap(({ tris }) => nodesNearTriangles(mesh, tris)));
  const keep = new Uint8Array(mesh.nel);
  for (const [at, node] of mesh.elems.entries()) if (touched.has(node)) keep[at >> 3] = 1;
  return keep;
}

/** Members thinner than a cell come out half dense: they count in the mass, but the surface loses them. */
function lostMembers(mesh: VoxelMesh, crit: Float64Array, massFraction: number): string[] {
  const shown = meshVolume(isoShape(mesh, crit, 0.5)) / mass(mesh, 1);
  if (shown >= LEAST_SHOWN * massFraction) return [];
  return [
    `The shape shown has only ${(100 * shown).toFixed(0)} % of the mass, so its thin members may be broken — keep more mass, or use a finer mesh`,
  ];
}

export const solveShape = job('solve-shape', (input: StudyInput, progress): Solved => {
  const { mat, opts } = input;
  const { mesh, warnings } = studyMesh(input);
  const { fixed, F, warnings: loose } = structureOf(mesh, input);
  // Without forces every cell looks useless, and the whole part would be taken away.
  if (!F.some((force, dof) => force && !fixed.has(dof)))
    throw new Error(
      'A shape is found for forces — add a force, a pressure or gravity on a face that is not held',
    );
  const target = clamp((opts.targetPct || 40) / 100, 0.05, 0.95);
  progress(0, `Optimizing the shape on ${grouped(mesh.nel)} elements (up to ${PASSES} passes)`);
  const found = solveShapeOpt(mesh, mat, fixed, F, {
    ...{ target, keep: keptElements(mesh, input), minSize: opts.minSize, iterations: PASSES },
    symmetry: { x: opts.symX, y: opts.symY, z: opts.symZ },
    progress: (pass, change, compliance) =>
      progress(
        (pass + 1) / PASSES,
        `Shape optimization pass ${pass + 1} · stiffness measure ${compliance.toPrecision(4)} · still changing ${(100 * change).toFixed(0)} %`,
      ),
  });
  const { crit, u, massFraction, iterations, converged, floating, compliance, solidCompliance } = insistOn(
    found,
    1e-5,
  );
  const disp = crit.map((_, node) => Math.hypot(u[3 * node], u[3 * node + 1], u[3 * node + 2]));
  const mass0 = mass(mesh, mat.rho);
  const flex = solidCompliance > 0 ? compliance / solidCompliance : 1;
  const label = `kept ${(100 * massFraction).toFixed(0)} % of the mass`;
  const advice = converged ? '' : ' · still settling — solve again with a finer mesh for a cleaner shape';
  return {
    ...{ mesh, mat, crit, u, disp, maxDisp: largest(disp), floating, label, mass: mass0 },
    ...{ field: 'crit', comp: 'total', scale: 'none', isoLevel: 0.5 },
    warnings: [...warnings, ...loose, ...lostMembers(mesh, crit, massFraction)],
    shape: { target, massFraction, iterations, converged, flex, mass0, mass: mass0 * massFraction },
    message: `Shape optimized in {s} s · ${label} (${(mass0 * massFraction).toFixed(3)} of ${mass0.toFixed(3)} kg)${advice}`,
  };
});
