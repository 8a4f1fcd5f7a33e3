// The program's own file dialogs. The asking window draws them; what is chosen is decided here, where
// the files are.
import { existsSync, readdirSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, extname, isAbsolute, join, resolve } from 'node:path';
import type { ChoiceAnswer, FileChoice, FileDialog, FileFilter, Folder } from '../contract/bridge';
import { naturalOrder } from '../src/base/names';
import { type Handlers, push } from './bridge';
import { isFolder, isTooLong, TOO_LONG } from './fileout';
import { projectRoot } from './home';
import { canWrite, HOME_DIR } from './place';
import { documentsDir } from './shell/system';
import type { ShellWindow } from './shell/window';

/**
 * A dialog that still waits for its choice. `end` settles the promise that askForFile returned.
 */
interface Open {
  kind: FileDialog['kind'];
  end(path: string | null): void;
}
const open = new Map<number, Open>();
/**
 * Counts up and is never reset, so a late message about an ended dialog cannot hit a newer one.
 */
let last = 0;
/** Where the last dialog ended; the next one starts there, unless nothing can be saved there. */
let lately: string | null = null;

/** Shows a dialog over the window whose page asked, and waits for the choice: a path, or null. */
export function askForFile(
  over: ShellWindow,
  kind: FileDialog['kind'],
  { name = '', filters = [] }: { name?: string; filters?: FileFilter[] } = {},
): Promise<string | null> {
  // Only an absolute name brings a folder along: `/work/lid.stl` gives `/work`, while `lid.stl`
  // gives none and leaves the choice to `lately` or the project root.
  const named = isAbsolute(name) ? dirname(name) : '';
  const folder = [named, lately].find(path => path && isFolder(path)) || projectRoot();
  const id = ++last;
  return new Promise(resolve => {
    // A page that reloads or closes can no longer answer. Without this the caller would wait
    // forever.
    const giveUp = () => end(null);
    function end(path: string | null) {
      open.delete(id);
      over.off('loading', giveUp).off('closed', giveUp);
      // A chosen folder is remembered itself, a file by its parent. After a cancel `path` is null,
      // and `lately` stays as it was.
      const folder = path && (kind === 'folder' ? path : dirname(path));
      if (folder && (kind !== 'save' || canWrite(folder))) lately = folder;
      resolve(path);
    }
    // Registered before the page hears of the dialog, so that its first answer finds the entry.
    open.set(id, { kind, end });
    over.on('loading', giveUp).on('closed', giveUp);
    push(over, 'onFileDialog', { id, kind, folder, name: basename(name), filters });
  });
}

/**
 * Answers one attempt of the page. Only `done` ends the dialog; after `wrong`, `folder` or `taken`
 * it stays open, and the page may try again with the same id.
 */
function choose({ id, folder, name, extensions, replace }: FileChoice): ChoiceAnswer {
  const dialog = open.get(id);
  if (!dialog) return { is: 'done' };
  const done = (path: string | null): ChoiceAnswer => {
    dialog.end(path);
    return { is: 'done' };
  };
  if (name === null) return done(null);
  // `resolve` lets the typed name leave the shown folder: in `/work/a`, `../lid` means
  // `/work/lid`, and an absolute name replaces the folder altogether.
  const path = resolve(folder, name.trim());
  // Measured with the extension that would be added, since that alone can push a name over the
  // limit.
  if (isTooLong(withExtension(path, dialog.kind === 'folder' ? [] : extensions)))
    return { is: 'wrong', reason: TOO_LONG };
  if (isFolder(path)) return dialog.kind === 'folder' ? done(path) : { is: 'folder', path };
  if (dialog.kind === 'folder') return { is: 'wrong', reason: `There is no folder ${path}` };
  const whole = withExtension(path, extensions);
  if (dialog.kind === 'open') {
    // The name as typed goes first: with `stl` allowed, `lid` opens a file `lid` if there is one,
    // and otherwise `lid.stl`.
    const found = [path, whole].find(existsSync);
    return found ? done(found) : { is: 'wrong', reason: `There is no file ${path}` };
  }
  if (!isFolder(dirname(whole))) return { is: 'wrong', reason: `There is no folder ${dirname(whole)}` };
  return existsSync(whole) && !replace ? { is: 'taken', name: basename(whole) } : done(whole);
}

/**
 * With `['stl', 'obj']`, `Lid.OBJ` stays, as case does not count, and `lid.v2` becomes
 * `lid.v2.stl`. An empty list or a `*` accepts any name.
 */
function withExtension(path: string, extensions: string[]) {
  const has = extname(path).slice(1).toLowerCase();
  const fits = !extensions.length || extensions.some(e => e === '*' || e.toLowerCase() === has);
  return fits ? path : `${path}.${extensions[0]}`;
}

function attempt<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

/** What a dialog shows of one folder. What cannot be read, such as a broken link, is left out. */
function browse(path: string): Folder {
  const folder = resolve(path);
  const shown: Folder = {
    path: folder,
    parent: dirname(folder) === folder ? null : dirname(folder),
    dirs: [],
    files: [],
    places: places(),
  };
  // Only the single entries are guarded. If the folder itself cannot be read, the error goes to
  // the caller.
  for (const name of readdirSync(folder).sort(naturalOrder)) {
    if (name.startsWith('.')) continue;
    const path = join(folder, name);
    // `statSync` follows links, so a link to a folder is listed among the folders.
    const stat = attempt(() => statSync(path));
    if (stat?.isDirectory()) shown.dirs.push({ name, path });
    else if (stat) shown.files.push({ name, path, mtime: stat.mtimeMs, size: stat.size });
  }
  return shown;
}

function places() {
  const known: [string, string][] = [
    ['Parts', projectRoot()],
    ['Kelderon', HOME_DIR],
    ['Documents', documents],
    ['Desktop', join(homedir(), 'Desktop')],
    ['Home', homedir()],
  ];
  if (process.platform === 'win32') for (const drive of 'CDEFGH') known.push([`${drive}:`, `${drive}:\\`]);
  return known.filter(([, path]) => isFolder(path)).map(([name, path]) => ({ name, path }));
}
/**
 * Asked once, as the module loads. `places` must not run before this line, because a `const`
 * cannot be read earlier.
 */
const documents = documentsDir();

export const dialogHandlers = { browse, chooseFile: choose } satisfies Partial<Handlers>;
