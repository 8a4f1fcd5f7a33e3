// The order in which a page starts, and nothing else. Each step stands on the ones before it; a
// new part of the program adds its line where what it needs is there.
import { kernelCode } from './engine/kernel/occt/file';
import './app/browser';
import './app/commands/families';
import './app/configurations';
import './app/display/face-groups';
import { fetchFonts } from './app/document/background';
import { loadDoc } from './app/document/file';
import './app/document/file-menu';
import { causeFound, stopped } from './app/document/fresh-kernel';
import { guardWindow } from './app/document/leave';
import { tellOfCrash } from './app/document/design-file/recovery';
import { offerRescue, openRescued } from './app/document/rescue';
import { orSay } from './app/document/say';
import { rebuild } from './app/document/rebuild';
import { loadCustomMats } from './app/looks/custom-materials';
import { filamentStart } from './app/looks/filaments';
import { loadHome, showHome, startHome } from './app/home';
import { coverWindow } from './app/home/state';
import './app/newdesign';
import { loadPrefsAtBoot } from './app/preferences';
import { acceptFiles } from './app/insert/arriving';
import './app/params/dialog';
import { bindViewport } from './app/pointer';
import './app/project';
import { startSharing } from './app/sharing';
import { buildChrome } from './app/shell/chrome';
import { uiSize } from './app/shell/interface-size';
import { bindKeys } from './app/shell/keys/keys';
import { findLink } from './app/shell/link';
import { movablePanels } from './app/shell/bars/movable';
import { theme } from './app/shell/theme';
import { restoreView } from './app/shell/bars/view-settings';
import { A } from './app/state';
import './app/timeline';
import { startUpdates } from './app/updates';
import { reopenAfterUpdate } from './app/updates/restart';
import { loadEditorsWhenIdle } from './app/workspace/editors';
import { APP_VERSION } from './base/version';
import { initKernel } from './engine/kernel';
import { startScripting } from './scripting';
import { publishGlobals } from './scripting/globals';
import { silenceBrowser } from './ui/browser-keys';
import { install } from './ui/errlog';
import { bindFileDialogs } from './ui/filedialog';
import { noticeLostRelease } from './ui/lost-release';
import { setStatus } from './ui/status';
import { Viewer } from './viewer';
import './workspaces';
import { startSketcher } from './workspaces/sketch';

const host = globalThis.kelderonHost;
const byId = (id: string) => document.getElementById(id)!;

/** On some screens a page that grows with its window keeps its old size until it is told. */
function fitWindow(): void {
  A.viewer.resize();
  dispatchEvent(new Event('resize'));
}

/** What an error report says about the moment it happened. */
const errorContext = () => ({
  version: APP_VERSION,
  workspace: A.workspace ?? 'design',
  mode: A.mode,
  design: A.docName,
  file: A.path,
  features: A.features.length,
  bodies: A.result.bodies.length,
  command: A.cmd?.def.name ?? null,
});

export async function boot(): Promise<void> {
  install(errorContext, host && (entry => host.reportError(entry)));
  if (host) bindFileDialogs(host);
  silenceBrowser();
  noticeLostRelease();
  const kernel = loadKernel(); // while the window is built
  buildChrome();
  coverWindow(true); // most starts end at home, and each new size of the view waits for the graphics
  A.viewer = new Viewer(byId('view'), byId('viewcube'));
  A.viewer.setTheme(theme());
  loadPrefsAtBoot();
  restoreView();

  setStatus('Loading geometry kernel…');
  await Promise.all([kernel, loadHome(), findLink()]);
  performance.mark('kernel');
  setStatus('Ready');

  startSketcher(A);
  bindViewport();
  bindKeys();
  acceptFiles();
  movablePanels(byId('dialog'), byId('palette'));
  guardWindow();
  host?.onStopped(stopped);
  offerRescue(() => causeFound || document.body.classList.contains('ready'));
  startSharing();
  loadCustomMats();
  startHome();
  rebuild();
  A.viewer.setView('home');
  const isOpen = host && (await openWaitingDesign());
  if (host) await reopenAfterUpdate();
  if (!A.path && !isOpen) await showHome();
  startUpdates();
  host?.onResize(fitWindow);
  fetchFonts(rebuild);
  startScripting();
  publishGlobals();
  void uiSize();
  void filamentStart();
  document.body.classList.add('ready');
  void tellOfCrash();
  performance.mark('ready');
  void loadEditorsWhenIdle();
}

async function loadKernel(): Promise<void> {
  try {
    await initKernel(kernelCode);
  } catch (cause) {
    throw new Error(`The geometry kernel could not be loaded. ${(cause as Error).message}`, { cause });
  }
}

/** The file named on the command line, the one an extra window was opened for, or what this one held before it hung. */
async function openWaitingDesign(): Promise<boolean> {
  const file = await orSay(host!.takeOpenFile(), 'Could not open the design: ');
  if (!file) return false;
  const open = async () => {
    if (file.rescued) await openRescued(file, file.rescued);
    else loadDoc(file.text, file.path);
    return true;
  };
  return !!(await orSay(open(), `Could not open ${file.path ?? file.rescued?.name}: `));
}
