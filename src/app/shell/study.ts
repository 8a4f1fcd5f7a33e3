// The simulation study that the window shows.
import { A } from '../state';

/** The selected study, else the first. */
export const study = (): any =>
  A.sim.studies.find((s: any) => s.id === A.sim.sel) ?? A.sim.studies[0] ?? null;
export const isGenerative = (): boolean => A.workspace === 'simulation' && study()?.type === 'generative';
