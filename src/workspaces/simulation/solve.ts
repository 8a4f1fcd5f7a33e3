// A solve from the pre-check to the closing message.
import { html } from 'lit-html';
import { modelSettled } from '../../app/document/background';
import { filamentCatalog } from '../../app/looks/filaments';
import { A } from '../../app/state';
import type { SimulationStudy, StudyResults } from '../../engine/fem/study/types';
import { worthOf } from '../../engine/filaments/material';
import { liveWindow } from '../../ui/form';
import { toast } from '../../ui/messages';
import { partedContacts } from './contacts';
import { kindOf, type StudyKind } from './kind-table';
import {
  leftOut,
  materialWarnings,
  meshedBodies,
  modelChanged,
  modelSignature,
  studyInput,
  studyMaterial,
} from './model';
import { showIssues, studyIssues } from './precheck';
import { putResults, setupText } from './results/aside';
import { stopProbing } from './results/probe';
import { simStudy } from './state';
import { refresh, showResults } from './view';

const solving = new Set<string>();

/** Null after a failed pre-check and after Escape. What the solver refuses is thrown as a sentence. */
export async function solveStudyNow(study: SimulationStudy): Promise<StudyResults | null> {
  if (solving.has(study.id)) throw new Error(`${study.name} is being solved — Esc stops it`);
  solving.add(study.id);
  try {
    // Filaments become materials as their catalogue is read.
    const [model] = await Promise.allSettled([modelSettled(), filamentCatalog()]);
    if (model.status === 'fulfilled' && !model.value) return null;
    const issues = studyIssues(study);
    if (!issues.length) return await run(study, kindOf(study)!);
    showIssues(issues);
    return null;
  } finally {
    solving.delete(study.id);
  }
}

export const simSolve = (study: SimulationStudy): Promise<StudyResults | null> =>
  solveStudyNow(study).catch(error => {
    toast(error.message, 'err');
    return null;
  });

async function filamentDoubts(study: SimulationStudy): Promise<string[]> {
  const { name } = studyMaterial(study);
  const filament = (await filamentCatalog().catch(() => null))?.filaments.find(({ full }) => full === name);
  return filament ? [worthOf(filament)] : [];
}

async function run(study: SimulationStudy, kind: StudyKind): Promise<StudyResults | null> {
  const [begun, setup, model] = [performance.now(), setupText(study), modelSignature(study)];
  const doubts = kind.ownMaterials ? [] : [...materialWarnings(study), ...(await filamentDoubts(study))];
  toast('Meshing…');
  const chosen = kind.bodies?.(study);
  const input = studyInput(study, chosen ?? meshedBodies());
  const parted = partedContacts(study);
  const solved = await kind.solve(input, study).catch(error => {
    throw new Error([error.message, ...parted].join(' · '));
  });
  if (!solved) return null;
  if (!A.sim.studies.includes(study) || setup !== setupText(study) || modelChanged(model))
    throw new Error('The study or the model changed while it was being solved — solve it again');
  const ms = Math.round(performance.now() - begun);
  const warnings = [...(solved.warnings ?? []), ...doubts, ...(chosen ? [] : leftOut()), ...parted];
  const bodies = input.bodies.map(({ key }) => key);
  const results = putResults(study, { ...solved, warnings, ms, solvedAt: Date.now(), model, bodies });
  const message = solved.message.replace('{s}', (ms / 1000).toFixed(1));
  toast([message, ...warnings.map(text => `⚠ ${text}`)].join(' · '), solved.failed ? 'err' : undefined);
  stopProbing();
  if (study === simStudy()) showResults();
  else refresh();
  if (kind.summaryAtOnce && !A._scripting) simSummary(results, study);
  return results;
}

export function simSummary(results: StudyResults, study: SimulationStudy): void {
  const body = kindOf(study)?.summary?.(results);
  if (body)
    liveWindow(study.name, 'simwindow', [
      body,
      results.warnings?.map(text => html`<p class="warning">${text}</p>`),
    ]);
  else toast('This study type shows its numbers in the Results dialog and the message after solving');
}
