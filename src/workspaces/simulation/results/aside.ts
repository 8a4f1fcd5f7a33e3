// Results go when the model or the setup changes. They are kept aside until the next solve: undo brings them back,
// and the new ones are shown as these were, with the probes read anew.
import { A } from '../../../app/state';
import type { Probe, ResultView, SimulationStudy, StudyResults } from '../../../engine/fem/study/types';
import { simStudy } from '../state';

const VIEW = [
  ...(['field', 'comp', 'scale', 'mode', 'isoLevel', 'isoOff', 'legendMin', 'legendMax'] as const),
  ...(['showMesh', 'showMinMax', 'probes', 'slice'] as const),
] satisfies (keyof ResultView)[];

interface Aside {
  view: Partial<ResultView>;
  results?: StudyResults;
  setup?: string;
  wereShown?: boolean;
}
/** By the ids of studies. */
const aside = new Map<string, Aside>();

/** All that a solve depends on, but for the model. */
export const setupText = (study: SimulationStudy): string =>
  JSON.stringify({ ...study, name: '', contacts: undefined, results: null });

function viewOf({ id, results }: SimulationStudy): Partial<ResultView> | undefined {
  if (!results) return aside.get(id)?.view;
  return Object.fromEntries(VIEW.flatMap(part => (part in results ? [[part, results[part]]] : [])));
}

/** `setup` is that which was solved, where the study has another one by now. */
export function dropResults(study: SimulationStudy, setup = setupText(study)): void {
  const { id, results } = study;
  if (!results) return;
  const wereShown = A.sim.showing && study === simStudy();
  aside.set(id, { view: viewOf(study)!, results, setup, wereShown });
  study.results = null;
}

/** False when there are none that fit. Those that were on the screen are to be shown again. */
export function takeBack(study: SimulationStudy, suits: (results: StudyResults) => boolean): boolean {
  const { results, setup, wereShown } = aside.get(study.id) ?? {};
  if (study.results || !results || setup !== setupText(study) || !suits(results)) return false;
  study.results = results;
  if (wereShown && study === simStudy()) A.sim.showing = true;
  return true;
}

export function putResults(study: SimulationStudy, results: StudyResults): StudyResults {
  study.results = { ...results, ...viewOf(study) };
  aside.delete(study.id);
  return study.results;
}

export function copyView(from: SimulationStudy, to: SimulationStudy): void {
  const view = viewOf(from);
  if (view) aside.set(to.id, { view: structuredClone(view) });
}

/** Those of a design that is no longer open. */
export const forgetAside = (): void => aside.clear();

export const allProbes = (): Probe[] => [
  ...new Set(A.sim.studies.flatMap(study => viewOf(study)?.probes ?? [])),
];
