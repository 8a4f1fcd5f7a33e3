// Electronics Cooling: how hot each part gets.
import { html, nothing } from 'lit-html';
import { roundTo } from '../../../base/numbers';
import { knownMaterial } from '../../../engine/fem/materials';
import type { StudyInput } from '../../../engine/fem/study/prepare';
import { type CooledBody, solveCoolingStudy } from '../../../engine/fem/study/solve-cooling.job';
import { active, type SimulationStudy, type StudyResults } from '../../../engine/fem/study/types';
import { table } from '../../../ui/table';
import { addStudyKinds, baseReport, solveBy } from '../kind-table';
import { askedOfBody, nameOfBody, simBodyMaterial } from '../model';
import { facts } from '../windows';

/** A load on several bodies makes its whole heat in each of them. */
function partOf(study: SimulationStudy, key: string): CooledBody {
  const sources = active(study.loads).filter(
    ({ type, faces }) => type === 'internal' && faces.some(face => face.body === key),
  );
  const limits = sources.flatMap(({ tmax = 0 }) => (tmax > 0 ? [tmax] : []));
  const { name: material, k } = simBodyMaterial(study, key);
  const asked = askedOfBody(study, key);
  return {
    ...{ name: nameOfBody(key), material, k: k || 50 },
    power: sources.reduce((sum, load) => sum + load.mag, 0),
    tmax: limits.length ? Math.min(...limits) : null,
    guessed: !!asked && !knownMaterial(asked),
  };
}

async function solve({ bodies, meshRes, opts }: StudyInput, study: SimulationStudy) {
  const parts = bodies.map(({ key }) => partOf(study, key));
  const solved = await solveBy(solveCoolingStudy, { bodies, meshRes, opts, parts });
  for (const asked of new Set(bodies.map(({ key }) => askedOfBody(study, key))))
    if (asked && !knownMaterial(asked))
      solved?.warnings?.push(`There are no heat figures for ${asked}, so it was solved as Steel`);
  return solved;
}

/** Heat goes from part to part, so one whose material is unknown leaves all of them in doubt. */
function judged({ components }: NonNullable<StudyResults['cooling']>) {
  const isSure = !components.some(part => part.guessed);
  return components.map(part => ({ ...part, over: part.over || (isSure ? false : null) }));
}

const VERDICTS = new Map([
  [true, html`<b class="bad">TOO HOT</b>`],
  [false, html`<b class="good">OK</b>`],
]);

function summary({ cooling, mat }: StudyResults) {
  const { power, area, hAvg, heatOut, settled } = cooling!;
  const rows = judged(cooling!).map(({ name, material, power, max, tmax, over }) => [
    name,
    material,
    power ? `${power.toFixed(2)} W` : '—',
    max === null ? '—' : `${max.toFixed(1)} °C`,
    tmax === null ? '—' : `${tmax} °C`,
    tmax === null ? nothing : (VERDICTS.get(over!) ?? 'Not certain'),
  ]);
  return html`
    ${table(['Part', 'Material', 'Heat', 'Hottest', 'Limit', ''], rows)}
    ${facts(
      Object.entries({
        Air: mat.name,
        'Total heat': `${power.toFixed(2)} W`,
        'Cooled surface': `${(area / 100).toFixed(1)} cm²`,
        'Average surface cooling': `${hAvg.toFixed(1)} W/(m²·°C)`,
        'Heat leaving (check)': `${heatOut.toFixed(2)} W`,
      }),
    )}
    ${settled ? nothing : html`<p>The temperatures were still drifting when the solver stopped — treat them as approximate.</p>`}`;
}

function report(results: StudyResults, study: SimulationStudy) {
  const { material: air, nodes: _, ...base } = baseReport(results, study);
  const { power, heatOut, area, hAvg } = results.cooling!;
  return {
    ...{ ...base, air, min_temp_c: roundTo(results.minT!, 2), max_temp_c: roundTo(results.maxT!, 2) },
    ...{ total_heat_w: power, heat_out_w: roundTo(heatOut, 3) },
    ...{ surface_cm2: roundTo(area / 100, 2), film_w_m2k: roundTo(hAvg, 2) },
    parts: judged(results.cooling!).map(({ name, material, power, max, tmax, over }) => ({
      ...{ name, material, heat_w: power },
      ...{ max_temp_c: max && roundTo(max, 2), limit_c: tmax, too_hot: over },
    })),
  };
}

addStudyKinds({
  cooling: {
    solve,
    report,
    summary,
    summaryAtOnce: true,
    ownMaterials: true,
    bodyMaterials: true,
  },
});
