// What Space repeats. A sketch, a form and each workspace have a last command of their own: those of the others
// would be refused, or open over a sheet that has no use for them.
import { A } from '../state';
import { currentWorkspace } from '../workspace/table';

export const commandPlace = (): string =>
  A.mode === 'sketch' || A.mode === 'form' ? A.mode : currentWorkspace();

export const lastCommand = (): string | undefined => A.lastCmd[commandPlace()];

/** `place` is where it was called: the command may have led into another. */
export function rememberCommand(id: string, place = commandPlace()): void {
  A.lastCmd[place] = id;
}
