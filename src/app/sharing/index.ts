// Several people in one project folder, without a server: locks that inform, saves that are checked,
// and a history. The host keeps the files; this folder is the window's side.
import { fileActions } from '../document/file-menu';
import { shareAttach, shareSave } from '../document/hooks';
import { startBar } from './bar';
import { shareHistory } from './history';
import { saveShared } from './save';
import { attach } from './session';
import './sharing.css';

export function startSharing(): void {
  shareAttach.fill(() => void attach());
  shareSave.fill(saveShared);
  fileActions.history = () => shareHistory();
  startBar();
  // A page that was loaded anew lets go of what the one before it held.
  shareAttach();
}
