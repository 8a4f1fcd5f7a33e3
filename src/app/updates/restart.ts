// The restart for an update: the open design is saved before it and comes back after it.
import { APP_VERSION } from '../../base/version';
import { toast } from '../../ui/messages';
import { loadDoc } from '../document/file';
import { mayLeave } from '../document/leave';
import { orSay } from '../document/say';
import { dropStore, readStore, writeStore } from '../shell/store';
import { A } from '../state';

export async function restartForUpdate(): Promise<void> {
  if (
    !(await mayLeave('Save your design before restarting?', ['Save and restart', 'Restart without saving']))
  )
    return;
  // Stored before the relaunch, since the program may end during that call. A design without a
  // path leaves no request.
  if (A.path) {
    writeStore('reopen', A.path);
    writeStore('reopenFrom', APP_VERSION);
  }
  const failure = await kelderonHost!.relaunch().catch((error: Error) => ({ error: error.message }));
  if (!failure) return;
  // The program goes on running, so the request is withdrawn; otherwise some later start would
  // reopen this design.
  takeRequest();
  toast(`Couldn't install the update: ${failure.error}`, 'err');
}

/**
 * Reads both values before dropping them. A request is thus served once, and a file that fails to
 * open is not tried again at each start.
 */
function takeRequest() {
  const request = { path: readStore('reopen'), from: readStore('reopenFrom') };
  for (const name of ['reopen', 'reopenFrom']) dropStore(name);
  return request;
}

export async function reopenAfterUpdate(): Promise<void> {
  const { path, from } = takeRequest();
  if (!path) return;
  await orSay(
    kelderonHost!.readText(path).then(text => loadDoc(text, path)),
    `Could not reopen ${path}: `,
  );
  // The same version on both sides means that the restart installed nothing new.
  if (from !== APP_VERSION) toast(`Updated to Kelderon ${APP_VERSION}`);
}
