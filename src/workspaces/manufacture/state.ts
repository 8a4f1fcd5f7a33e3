// The setups of the design, and what is selected among them.
import { freeName } from '../../base/names';
import { tellLoss } from '../../app/document/losses';
import type { DocumentPart } from '../../app/document/part';
import { A, addState } from '../../app/state';
import { lostWords } from '../../base/sieve';
import { readSetups } from '../../engine/cam/read';
import { newSetup, storedOp } from '../../engine/cam/records';
import type { CamOperation, CamSetup } from '../../engine/cam/types';

export interface CamWorkspaceState {
  setups: CamSetup[];
  sel: { setup: string; op: string | null } | null;
}

declare module '../../app/state' {
  interface AppState {
    cam: CamWorkspaceState;
  }
}

addState({ cam: { setups: [], sel: null } });

export const camSetup = (): CamSetup | null =>
  A.cam.setups.find(({ id }) => id === A.cam.sel?.setup) ?? A.cam.setups[0] ?? null;

export const opSelected = (): CamOperation | null =>
  camSetup()?.ops.find(({ id }) => id === A.cam.sel?.op) ?? null;

export function select(setup: CamSetup | undefined, op?: CamOperation): void {
  A.cam.sel = setup ? { setup: setup.id, op: op?.id ?? null } : null;
}

/** The selected operation, or all of the setup; never a suppressed one. */
export function opsInScope(all: boolean): CamOperation[] {
  const chosen = !all && opSelected();
  return (chosen ? [chosen] : (camSetup()?.ops ?? [])).filter(op => !op.suppressed);
}

export const camPart: DocumentPart = {
  name: 'manufacturing setups',
  write: () => ({
    setups: A.cam.setups.map(setup => ({ ...setup, ops: setup.ops.map(storedOp) })),
    sel: null,
  }),
  read(part?: { setups?: unknown }) {
    const { setups, damaged } = readSetups(part?.setups);
    A.cam = { setups, sel: null };
    tellLoss(lostWords(damaged, 'manufacturing setups (check them before posting)', 'damaged setting'));
  },
};

export const freshSetup = (): CamSetup => ({ ...newSetup(), name: freeName('Setup', A.cam.setups) });
