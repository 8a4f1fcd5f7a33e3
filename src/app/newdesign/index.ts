// The ways to a new design of any kind. The dialog and what it creates load on first use.
import { fileActions } from '../document/file-menu';
import type { KindId } from './kinds';

export const showNewDialog = async (kind?: KindId): Promise<void> =>
  (await import('./dialog')).openNewDialog(kind);

const create = (k: KindId) => async () => (await import('./create')).createNewKind({ k });

Object.assign(fileActions, {
  newDrawing: () => showNewDialog('drawing'),
  newElectronics: create('elec'),
  newLibrary: create('elib'),
});
