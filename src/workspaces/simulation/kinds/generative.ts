// Generative Design: shapes grown between the bodies that must stay.
import { A } from '../../../app/state';
import { roundTo } from '../../../base/numbers';
import { knownMaterial, materialFor } from '../../../engine/fem/materials';
import { isMechanical, movesOf, type StudyInput } from '../../../engine/fem/study/prepare';
import { active, type SimulationStudy, type StudyResults } from '../../../engine/fem/study/types';
import { genSorted, METHODS, settingsFrom } from '../../../engine/generative';
import { NO_PART, solveGenerative } from '../../../engine/generative/solve-generative.job';
import '../generative/commands';
import { genOf } from '../generative/study';
import { addStudyKinds, cellReport, solveBy } from '../kind-table';
import { nameOfBody } from '../model';
import { opening } from '../tree';

async function solve(input: StudyInput, study: SimulationStudy) {
  const gen = genOf(study);
  const materials = [...new Map(gen.materials.map(materialFor).map(one => [one.name, one])).values()];
  const enough = new Uint8Array(new SharedArrayBuffer(1));
  const solved = await solveBy(solveGenerative, { ...input, gen, materials, enough }, () =>
    Atomics.store(enough, 0, 1),
  );
  for (const name of gen.materials.filter(name => !knownMaterial(name)))
    solved?.warnings?.push(
      `There are no strength figures for ${name}, so it was solved as ${materialFor(name).name}`,
    );
  return solved;
}

const ROLES = { preserve: 'Preserve Geometry', obstacles: 'Obstacle Geometry' } as const;

/** Solved without them, the shape would be another one. */
function lostBodies(study: SimulationStudy): string[] {
  const [picked, there] = [settingsFrom(study.gen), genOf(study)];
  return (['preserve', 'obstacles'] as const)
    .filter(role => there[role].length < picked[role].length)
    .map(
      role =>
        `A body picked as ${ROLES[role]} is no longer there. Open Define › ${ROLES[role]}, and press OK to go on without it.`,
    );
}

const loadedByNothing = ({ gravity, constraints, loads }: SimulationStudy): boolean =>
  (gravity.on || active(constraints).some(one => movesOf(one).some(Boolean))) &&
  !active(loads).some(isMechanical);

function issues(study: SimulationStudy): string[] {
  const { preserve, methods, materials } = genOf(study);
  const astray = active([...study.constraints, ...study.loads]).filter(({ faces }) =>
    faces.some(({ body }) => !preserve.includes(body ?? '')),
  );
  return [
    !preserve.length && 'Pick the preserve bodies: the parts that must stay (Define › Preserve Geometry).',
    !methods.length && 'Choose at least one manufacturing method (Define › Generative Setup).',
    !materials.length && 'Choose at least one material (Define › Generative Setup).',
    ...lostBodies(study),
    loadedByNothing(study) && `${NO_PART}. Add a force or a pressure.`,
    ...astray.map(
      ({ name }) =>
        `${name} is on a body that is not preserve geometry. Loads and supports must sit on preserve bodies (the shape is built around them).`,
    ),
  ].filter(issue => issue !== false);
}

function rows(study: SimulationStudy) {
  const { preserve, obstacles, materials, methods } = genOf(study);
  const names = (keys: string[]) => keys.map(nameOfBody).join(', ');
  const ways = methods.map(method => METHODS[method]).join(', ');
  return [
    opening('gen_preserve', `Preserve: ${names(preserve) || 'none yet'}`),
    opening('gen_obstacle', `Obstacles: ${names(obstacles) || 'none'}`),
    opening('gen_setup', `Materials: ${materials.join(', ') || 'none'} · ${ways}`),
  ];
}

const report = (results: StudyResults, study: SimulationStudy) => ({
  ...cellReport(results, study),
  goal: genOf(study).objective === 'stiff' ? 'stiffness' : 'mass',
  outcomes: genSorted(results.outcomes!).map(
    ({ method, material, mass, sf, stress, disp, meets, target }) => ({
      ...{ method, material, mass_kg: roundTo(mass, 5), safety_factor: roundTo(sf, 3) },
      ...{
        stress_mpa: roundTo(stress, 2),
        bends_mm: roundTo(disp, 5),
        meets_goal: meets,
        kept_fraction: target,
      },
    }),
  ),
});

addStudyKinds({
  generative: {
    ...{ solve, issues, rows, report, ownMaterials: true },
    begin: (study, options) => (study.gen = settingsFrom(options)),
    bodies(study) {
      const { preserve, obstacles } = genOf(study);
      return A.result.bodies.filter(({ key }) => preserve.includes(key) || obstacles.includes(key));
    },
  },
});
