// What tools, and people at the browser's console, can reach of a running page. Whatever may be
// replaced while the program runs is read when it is asked for.
import { closeCommand, openCommand, renderDialog } from '../app/commands';
import { CMDS, hasCommand } from '../app/commands/table';
import { addDiagnostics, diagnostics } from '../app/diagnostics';
import { docJSON, loadDoc, withoutThumb } from '../app/document/file';
import { rebuild } from '../app/document/rebuild';
import { saveDoc } from '../app/document/design-file/save';
import { insertMeshData } from '../app/insert/models';
import * as filaments from '../app/looks/filaments';
import { shareHelp } from '../app/project/share-help';
import { shareHistory } from '../app/sharing/history';
import { attach, shareTick } from '../app/sharing/session';
import { flatCircles } from '../app/sheet-metal/flat-pattern';
import { manips } from '../app/manip/shown';
import { uiSize } from '../app/shell/interface-size';
import { toolbarOrder } from '../app/shell/toolbar/order';
import { runCommand } from '../app/shell/run';
import { setTheme } from '../app/shell/theme';
import { setViewports } from '../app/shell/bars/view-settings';
import { setWorkspace } from '../app/workspace/switch';
import { A } from '../app/state';
import * as K from '../engine/kernel';
import { flatOutline } from '../engine/sheetmetal/flat-outline';
import * as errors from '../ui/errlog';
import { toast } from '../ui/messages';

const kelderonUI = {
  A,
  runCommand,
  closeCommand,
  setWorkspace,
  get sketcher() {
    return A.sketcher;
  },
  get viewer() {
    return A.viewer;
  },
  get selection() {
    return A.selection;
  },
  get cmd() {
    return A.cmd;
  },
  /** Gives a field of the open command a value. */
  set(key: string, value: unknown): void {
    if (!A.cmd) return;
    A.cmd.values[key] = value;
    renderDialog();
    A.cmd.update();
  },
};

addDiagnostics({
  docJSON,
  withoutThumb,
  loadDoc,
  rebuild,
  setTheme,
  run: runCommand,
  open: openCommand,
  close: closeCommand,
  render: renderDialog,
  cmds: () => CMDS,
  na: () => toolbarOrder().filter(id => !hasCommand(id)),
  manips: () => manips,
  viewerBodies: () => A.viewer.bodies,
  flatOutline,
  insertMesh: (name: string, base64: string) =>
    insertMeshData({ path: name, base64, size: atob(base64).length }),
});

const sharing = {
  tick: shareTick,
  history: shareHistory,
  help: shareHelp,
  attach,
  save: saveDoc,
  open: async (path: string) => loadDoc(await globalThis.kelderonHost!.readText(path), path),
};

export function publishGlobals(): void {
  Object.assign(globalThis, {
    kelderonUI,
    __knRebuild: rebuild,
    __A: A,
    __V: A.viewer,
    __R: K.R,
    __K: K,
    __T: diagnostics,
    __SH: sharing,
    __FIL: filaments,
    __flatCircles: flatCircles,
    __ERR: errors,
    __UI: { size: uiSize, state: () => A.uiZoom },
    __setWs: setWorkspace,
    __setViewports: setViewports,
    __toast: toast,
  });
}
