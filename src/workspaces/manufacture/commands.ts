// The commands of the manufacture workspace.
import { choice, group, plain } from '../../app/commands/kit/rows';
import { addCommands, command } from '../../app/commands/table';
import type { CommandDef, Option } from '../../app/commands/types';
import { orSay } from '../../app/document/say';
import { runCommand } from '../../app/shell/run';
import { A } from '../../app/state';
import { OP_TYPES } from '../../engine/cam/kinds';
import { dialectOf, POSTS } from '../../engine/cam/post/dialects';
import { newSetup } from '../../engine/cam/records';
import {
  generateAll,
  neededSetup,
  type PostRequest,
  postCurrent,
  printsOnly,
  saveSetupSheet,
} from './actions';
import { keepPostChoice, postChoice } from './library';
import { opCmd } from './operation-dialog';
import { editSetup, setupDialog } from './setup-dialog';
import { SCOPES, simulateDialog } from './simulate';
import { camSetup, opSelected } from './state';
import { holeRecognition } from './windows/hole-recognition';
import { machineLibraryModal, machineSimulation } from './windows/machines';
import { postLibraryModal, taskManagerModal } from './windows/lists';
import { printPreview } from './windows/print-preview';
import { toolLibraryModal } from './windows/tool-library';

/**
 * Asks for what `postCurrent` needs; the keys of the fields are those of `PostRequest`, so the
 * values are passed on as they are.
 */
const postDialog = command<PostRequest>({
  defaults() {
    // Without a setup, a new one lends its values so that the dialog can still open. It is not
    // added to the design, and `postCurrent` says on OK that there is none.
    const { program, name } = camSetup() ?? newSetup();
    // The units of the document count only until a choice has been kept.
    const { post, units = A.units === 'in' ? 'in' : 'mm' } = postChoice();
    // The scope starts at `setup` each time; only the post and the units are remembered.
    return { post, units, scope: 'setup', number: program.number, name: program.name || name };
  },
  fields: () => [
    choice('post', 'Post', ...[...POSTS.values()].map(({ id, name }): Option => [id, name])),
    choice('scope', 'Operations', ...SCOPES),
    group('Program Settings'),
    { ...plain('number', 'Program Number'), zero: 1001 },
    { key: 'name', type: 'text', label: 'Program Name' },
    choice('units', 'Unit', ['mm', 'Millimeters'], ['in', 'Inches']),
    {
      key: 'info',
      type: 'info',
      // Asks `printsOnly` just as `postCurrent` does, so the text agrees with the ending the file
      // will get.
      text: ({ values }) =>
        `Writes a G-code file for ${printsOnly(values.scope) ? 'a filament printer' : dialectOf(values.post).name}. You choose where to save it.`,
    },
  ],
  onOk({ values }) {
    // Kept before posting starts, so the choice lasts even if posting fails or no file is written.
    keepPostChoice({ post: values.post, units: values.units });
    void orSay(postCurrent(values));
  },
});

/**
 * The async wrapper turns a plain throw into a rejected promise, so `orSay` receives the failures
 * of both synchronous and asynchronous actions.
 */
const action = (run: () => unknown): CommandDef => ({ run: () => void orSay((async () => run())()) });

// Each operation kind gets a command of its own, so a new entry in `OP_TYPES` needs no line here.
// Names listed after the spread win over a kind that would give the same name. For `mfg_generate`,
// a selected operation is generated alone, and with none selected the whole setup is.
addCommands({
  mfg_setup: setupDialog,
  ...Object.fromEntries([...OP_TYPES.keys()].map(kind => [`mfg_${kind}`, opCmd(kind)])),
  mfg_stock: action(() => editSetup(camSetup(), 1)),
  mfg_wcs: action(() => editSetup(camSetup())),
  mfg_generate: action(() => generateAll(neededSetup(), opSelected())),
  mfg_simulate: simulateDialog,
  mfg_machinesim: action(machineSimulation),
  mfg_post: postDialog,
  mfg_ncprogram: action(() => runCommand('mfg_post')),
  mfg_setupsheet: action(saveSetupSheet),
  mfg_toollib: action(toolLibraryModal),
  mfg_postlib: action(postLibraryModal),
  mfg_machinelib: action(machineLibraryModal),
  mfg_taskmgr: action(taskManagerModal),
  mfg_printpreview: action(printPreview),
  mfg_holerecog: action(holeRecognition),
});
