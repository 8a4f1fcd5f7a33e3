// Solves a Generative Design study. Supports and loads act on the preserve bodies.
import { job } from '../../base/job';
import type { Vec3 } from '../../base/vec';
import type { StructuralMaterial } from '../fem/materials';
import { nodesNearTriangles, type Soup } from '../fem/mesh/near';
import { subMesh } from '../fem/mesh/pieces';
import { forcesOf, grouped, heldAxes, isMechanical, movesOf, type StudyInput } from '../fem/study/prepare';
import type { Solved } from '../fem/study/types';
import { meshBounds } from '../meshops/mesh';
import { type GenerativeRunResult, generate, genSorted } from './run';
import { type GenerativeSettings, METHODS } from './settings';
import { type LoadedSpace, PASSES } from './shape';
import { type DesignSpace, designSpace, nodeMap } from './space';

declare module '../fem/study/types' {
  interface Solved extends Partial<GenerativeRunResult>, Partial<Pick<DesignSpace, 'keep' | 'box'>> {
    gen?: true;
    /** The id of the outcome that is shown. */
    sel?: string;
  }
}

export interface GenerativeInput extends StudyInput {
  gen: GenerativeSettings;
  materials: StructuralMaterial[];
  /** Shared with the page, which sets its one byte to end the run with what it has. */
  enough: Uint8Array;
}

export const NO_PART = 'Gravity and prescribed displacements play no part in a generative study';

const GEN_CELLS = { coarse: 6000, medium: 12_000, fine: 24_000 };
const FINER = 'use a finer mesh (Generative Setup › Mesh)';

function loaded({ mesh, keep, crowded }: DesignSpace, input: GenerativeInput): LoadedSpace {
  const preserved = subMesh(mesh, (_, e) => keep[e]);
  /** The cells of the preserve bodies; all cells for faces that miss those. */
  function under(tris: Soup) {
    const on = nodesNearTriangles(preserved, tris).length ? preserved : mesh;
    return { on, map: nodeMap(on, mesh) };
  }
  const fixed = input.constraints.map(constraint => {
    const { on, map } = under(constraint.tris);
    return nodesNearTriangles(on, constraint.tris).flatMap(node =>
      heldAxes(constraint).map(q => 3 * map[node] + q),
    );
  });
  if (!fixed.length || fixed.some(dofs => !dofs.length))
    throw new Error(`No mesh nodes lie on the constrained faces — ${FINER}`);
  const F = new Float64Array(3 * mesh.nnode);
  for (const load of input.loads.filter(isMechanical)) {
    const { on, map } = under(load.tris);
    const forces = forcesOf(on, { ...input, loads: [load], gravity: { ...input.gravity, on: false } });
    for (const [dof, force] of forces.entries()) F[3 * map[Math.floor(dof / 3)] + (dof % 3)] += force;
  }
  return { mesh, keep, crowded, fixed: [...new Set(fixed.flat())], F };
}

function closingMessage({ outcomes, stopped }: GenerativeRunResult): string {
  const [best] = genSorted(outcomes);
  const lightest = best?.meets
    ? ` · lightest that meets the goal: ${METHODS[best.method]}, ${best.material}, ${best.mass.toFixed(3)} kg`
    : '';
  return `${outcomes.length} outcomes in {s} s${lightest}${stopped ? ' · stopped early' : ''}`;
}

/** The outcomes that fall into pieces, with the bodies that they leave alone. */
function partings({ shapes, outcomes }: GenerativeRunResult, bodies: StudyInput['bodies']): string[] {
  const nameAt = (p: Vec3) => {
    const body = bodies.find(one => {
      const [low, high] = meshBounds(one);
      return p.every((at, q) => at >= low[q] - 1e-6 && at <= high[q] + 1e-6);
    });
    return body?.name ?? body?.key ?? 'A preserve body';
  };
  const shown = new Set(outcomes.map(({ shape }) => shapes[shape]));
  return [...shown].flatMap(({ method, apart }) =>
    apart.length
      ? [
          `${METHODS[method]}: ${apart.map(nameAt).join(' and ')} ${apart.length > 1 ? 'are' : 'is'} not joined to the rest — keep more mass, or use a finer mesh`,
        ]
      : [],
  );
}

/** Null when it was ended before the first shape. */
export const solveGenerative = job('solve-generative', (input: GenerativeInput, progress): Solved | null => {
  const { gen, materials, enough } = input;
  const bodies = (keys: string[]) => input.bodies.filter(({ key }) => keys.includes(key));
  progress(0, 'Building the design space');
  const spaceAt = (split: number) =>
    designSpace(bodies(gen.preserve), bodies(gen.obstacles), {
      ...{ margin: gen.margin, maxCells: GEN_CELLS[input.meshRes] * split ** 3, maxAlong: 80 * split },
    });
  const space = spaceAt(1);
  if (!space.mesh.nel) throw new Error('The design space came out empty — check the obstacle bodies');
  const context = { ...loaded(space, input), finer: loaded(spaceAt(2), input), mat: materials[0] };
  const held = new Set(context.fixed);
  if (!context.F.some((force, dof) => force && !held.has(dof)))
    throw new Error('A shape is found for forces — add a force or a pressure on a face that is not held');

  const cells = grouped(space.mesh.nel);
  progress(
    0,
    `Generating on ${cells} cells for ${gen.methods.length} method(s) × ${materials.length} material(s)`,
  );
  const run = generate(context, gen, materials, ({ step, steps, method, target, pass }) => {
    const where = `${METHODS[method]} · ${(100 * target).toFixed(0)} % of the space · step ${step} of ${steps}`;
    progress(
      (step - 1 + (pass ?? 0.5) / (gen.iterations ?? PASSES)) / steps,
      `Generating · ${where}${pass ? ` · pass ${pass}` : ''}`,
    );
    return Atomics.load(enough, 0) > 0;
  });
  if (!run.shapes.length) return null;
  const ignored = input.gravity.on || input.constraints.some(one => movesOf(one).some(Boolean));
  return {
    ...{
      ...space,
      ...run,
      gen: true,
      sel: genSorted(run.outcomes)[0]?.id,
      field: '',
      comp: '',
      scale: 'none',
    },
    mat: { name: materials.map(({ name }) => name).join(', ') },
    ...{ label: `${run.outcomes.length} outcomes`, message: closingMessage(run) },
    warnings: [...partings(run, bodies(gen.preserve)), ...(ignored ? [NO_PART] : [])],
  };
});
