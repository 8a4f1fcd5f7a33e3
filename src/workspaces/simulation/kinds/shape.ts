// Shape Optimization: what a part needs of its material.
import { html } from 'lit-html';
import { roundTo } from '../../../base/numbers';
import { solveShape } from '../../../engine/fem/study/solve-shape.job';
import { addStudyKinds, baseReport, solveBy } from '../kind-table';
import { facts } from '../windows';

addStudyKinds({
  shape: {
    solve: input => solveBy(solveShape, input),
    report(results, study) {
      const { massFraction, target, mass, mass0, flex, iterations, converged } = results.shape!;
      return {
        ...baseReport(results, study),
        mass_fraction: roundTo(massFraction, 4),
        target,
        mass_kg: roundTo(mass, 5),
        solid_mass_kg: roundTo(mass0, 5),
        flex_vs_solid: roundTo(flex, 3),
        passes: iterations,
        converged,
      };
    },
    summary({ shape }) {
      const { massFraction, target, mass, mass0, flex, iterations, converged } = shape!;
      return html`
        ${facts(
          Object.entries({
            'Mass kept': `${(100 * massFraction).toFixed(1)} % (target ${(100 * target).toFixed(0)} %)`,
            Mass: `${mass.toFixed(3)} kg of ${mass0.toFixed(3)} kg`,
            'Flex under the same loads': `× ${flex.toFixed(2)} of the solid part`,
            Passes: `${iterations}${converged ? '' : ' (still settling)'}`,
          }),
        )}
        <p class="dim"><b>Results › Keep material above</b> sets how much is shown.
          <b>INSPECT ▾ › Promote Shape to Mesh Body</b> puts the shape in the design as a mesh body to model over.</p>`;
    },
  },
});
