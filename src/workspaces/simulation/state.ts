// The studies of the design.
import { tellLoss } from '../../app/document/design-file/losses';
import type { DocumentPart } from '../../app/document/design-file/part';
import { A, addState } from '../../app/state';
import { lostWords } from '../../base/sieve';
import { readStudies } from '../../engine/fem/study/read';
import type { SimulationStudy, StudyResults } from '../../engine/fem/study/types';

export interface SimWorkspaceState {
  studies: SimulationStudy[];
  sel: string | null;
  /** Results are on the screen in place of the setup. */
  showing?: boolean;
}

declare module '../../app/state' {
  interface AppState {
    sim: SimWorkspaceState;
  }
}

addState({ sim: { studies: [], sel: null } });

export const simStudy = (): SimulationStudy | undefined =>
  A.sim.studies.find(({ id }) => id === A.sim.sel) ?? A.sim.studies[0];
export const simResults = (): StudyResults | null => simStudy()?.results ?? null;
export const isGenerative = (): boolean => simStudy()?.type === 'generative';

export const simJSON = () => ({ studies: A.sim.studies.map(study => ({ ...study, results: null })) });

export const simPart: DocumentPart = {
  name: 'simulation studies',
  write: simJSON,
  read(part?: { studies?: unknown } | null) {
    const { studies, dropped } = readStudies(part?.studies);
    A.sim = { studies, sel: studies[0]?.id ?? null };
    tellLoss(lostWords(dropped, 'simulation studies', 'damaged record'));
  },
};
