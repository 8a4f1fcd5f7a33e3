// Scripts and the automation API.
//
// `runner` runs a script, in Python by `python/`; `automation` answers programs outside. Each call of an operation goes
// through `api`: its arguments are read by their kinds (`arguments/`), then its row of the table does the work
// (`operations/`), with what all rows share (`kit`).
import { runSample } from '../app/home/state';
import { addCommands } from '../app/commands/table';
import { provide } from '../app/shell/actions';
import { A } from '../app/state';
import { makeApi } from './api';
import { initAssistant } from './assistant';
import { handleApiCall } from './automation';
import { apiHooks } from './hooks';
import { runScript } from './runner';
import { SAMPLES } from './samples';

export { stateObj } from './automation';
export { apiHooks } from './hooks';

declare global {
  /** The script operations, for tools that look into the page. */
  var kelderon: ReturnType<typeof makeApi>;
  var __knRun: (lang: string, code: string) => ReturnType<typeof runScript>;
}

addCommands({
  scripts: {
    name: 'Scripts and Add-Ins',
    tip: 'Runs Python or JavaScript scripts that build and change the design.',
    run: () => void import('./scripts-window/window').then(({ openScripts }) => openScripts()),
  },
});

export function startScripting(): void {
  initAssistant();
  provide({ scriptsOpen: () => !document.getElementById('scripts')!.hidden });
  globalThis.kelderon = makeApi(A, apiHooks());
  globalThis.__knRun = (lang, code) => runScript(A, apiHooks(), lang, code);
  runSample.fill(async index => (await __knRun(SAMPLES[index].lang, SAMPLES[index].code)).error);
  // From here on the host passes calls on.
  globalThis.kelderonHost?.onApiCall(message => void handleApiCall(message));
}
