// The first half of an Injection Molding study: the cavity, and the elements at its picked gates.
import { job } from '../../../base/job';
import type { StudyInput } from '../study/prepare';
import { cavityMesh, cavityOf } from './cavity';
import { elementsAt } from './gates';

const CELLS = { coarse: 100_000, medium: 250_000, fine: 600_000 };

export const meshCavity = job(
  'mesh-cavity',
  ({ bodies, meshRes, loads }: Pick<StudyInput, 'bodies' | 'meshRes' | 'loads'>) => {
    const { mesh, wall, across } = cavityMesh(bodies, CELLS[meshRes]);
    if (!mesh.nel) throw new Error('Meshing failed — the body is too thin for the mesh size');
    const gates = loads
      .filter(({ type }) => type === 'gate')
      .flatMap(({ name, faces }) =>
        faces.map(({ point }) => {
          const around = elementsAt(mesh, point);
          if (!around.length)
            throw new Error(`${name} does not lie on a visible body — edit it and pick the spot again`);
          return around;
        }),
      );
    const remedy = meshRes === 'fine' ? '' : ' — use a finer mesh';
    const warnings =
      across < 2
        ? [
            `The thinnest wall (${Number(wall.toPrecision(3))} mm) has fewer than 2 cells across, so its filling is rough${remedy}`,
          ]
        : [];
    return {
      cavity: cavityOf(mesh, bodies),
      sources: [...new Set(gates.flat())],
      picked: gates.length,
      warnings,
    };
  },
);
