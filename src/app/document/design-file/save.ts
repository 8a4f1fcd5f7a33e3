// Saving. One save runs at a time, and what changes while a file is being written stays marked as
// changed. A save that is cancelled or fails leaves name, path and revision as they were.
import { designName, fileName, safeName } from '../../../base/file-names';
import { Queue } from '../../../base/queue';
import { crumb } from '../../../ui/errlog';
import { choose, toast } from '../../../ui/messages';
import { provided } from '../../shell/actions';
import { A } from '../../state';
import { designSession, docJSON, nextRev } from '../file';
import { drawBrowser, finishCommand, noteRecent, shareAttach, shareSave } from '../hooks';
import { changeCount } from '../state';
import { updateTitle } from '../title';
import { noteSavedSketch, openSketchText } from './unsaved';
import { savedHere, unsavedHere } from './unsaved-windows';
import { DESIGN_FILES, inDataFolder, writeFile } from '../write';

let latest: { what: string; done: Promise<string | null> } | null = null;
const writes = new Queue();

/** Begins when everything that was asked for before is written, or has failed. */
export const inTurn = <T>(work: () => Promise<T>): Promise<T> => writes.add(work);

/** Resolves when what was asked for so far is written, or has failed. */
export const savesDone = (): Promise<unknown> => writes.idle;

/**
 * The path saved to, or null when the user cancelled. `as` asks for a new place; a given `path` is
 * written without asking. With `careful`, so is a file that was saved elsewhere meanwhile. Rejects with
 * the host's reason when the file could not be written.
 */
export function saveDoc(as = false, path: string | null = null, careful = false): Promise<string | null> {
  finishCommand();
  // A save asked for twice, as by a second press of the key, is one save.
  const what = JSON.stringify([as, path, designSession, changeCount(), openSketchText()]);
  if (latest?.what === what) return latest.done;
  const session = designSession;
  const save = { what, done: inTurn(() => saveNow(as, path, session, careful)) };
  latest = save;
  const over = () => {
    if (latest === save) latest = null;
  };
  save.done.then(over, over);
  return save.done;
}

async function saveNow(
  as: boolean,
  path: string | null,
  session: string,
  careful: boolean,
): Promise<string | null> {
  crumb(`save${as ? ' as' : ''}${path ? ` ${fileName(path)}` : ''}`);
  const gone = !as && (await isGone(path ?? A.path));
  if (session !== designSession)
    throw new Error('The design was not saved: another one was opened before its turn came');
  const before = { docName: A.docName, path: A.path, rev: A.rev };
  const target = path ?? (as ? null : A.path);
  let file: string | null = null;
  try {
    if (path) A.docName = designName(path) || A.docName;
    const shared = await shareSave(target, !!path);
    if (shared !== undefined) file = shared;
    else {
      const answer = careful && target ? await mayReplace(target) : 'Replace it';
      if (answer !== 'Cancel') file = await write(answer === 'Save As' ? null : target);
    }
    if (gone && target && file === target)
      toast(
        `${fileName(file)} was no longer there: renamed, moved or deleted. Your work was saved as a new file`,
        'err',
        undefined,
        target,
      );
    return file;
  } finally {
    // Another design may have been opened while this one was written.
    if (file === null && session === designSession) Object.assign(A, before);
  }
}

/** A file that was renamed meanwhile, as in a file manager, keeps its old state: what is saved does not reach it. */
const isGone = async (path: string | null): Promise<boolean> =>
  !!path && path === A.path && !!globalThis.kelderonHost && !(await kelderonHost!.fileInfo(path));

/** Another window may have the same file open; what was saved there must not go unseen. */
async function mayReplace(path: string): Promise<'Save As' | 'Replace it' | 'Cancel'> {
  // A file that cannot be read holds nothing to lose; what is wrong with it shows when it is written.
  const there = (await globalThis.kelderonHost?.readText(path).catch(() => '')) ?? '';
  const stamp = /"rev": \{\s*"id": "(\w+)"/.exec(there.slice(0, 2048))?.[1];
  if (!stamp || stamp === A.rev?.id) return 'Replace it';
  const text = `${fileName(path)} was saved elsewhere, perhaps in another window, after it was opened here.`;
  return (await choose('SAVE', text, 'Save As', 'Replace it', 'Cancel')) ?? 'Cancel';
}

/** The file that a dialog offers for the design. */
export async function proposedFile(): Promise<string> {
  const name = `${safeName(A.docName)}.kelderon`;
  return (await inDataFolder(name)) ?? name;
}

let toldOf = '';

/** A file keeps no drives. That is said once for each place to which parts were driven. */
export function saySaved(): void {
  const driven = Object.values(A._effDrive ?? {}).filter(({ angle, dist }) => angle || dist);
  const now = driven.length ? JSON.stringify(driven) : '';
  if (now && now !== toldOf)
    toast('Saved. Driven parts open at their resting place, unless you choose Capture Position', '', 5000);
  else toast('Saved');
  toldOf = now;
}

async function write(target: string | null): Promise<string | null> {
  const proposed = target ?? (await proposedFile());
  const file = await writeDesign(text => writeFile(proposed, text, DESIGN_FILES, target));
  if (file !== null) saySaved();
  return file;
}

/** One step of `saveDoc`: stamps the design and hands its text to `put`, which answers where it went. */
export async function writeDesign(put: (text: string) => Promise<string | null>): Promise<string | null> {
  const session = designSession;
  const changes = changeCount();
  const sketch = openSketchText();
  A.rev = nextRev();
  const { id } = A.rev;
  const file = await put(docJSON());
  if (file === null) return null;
  let noted: Promise<void> | undefined;
  if (session === designSession) {
    const moved = file !== A.path;
    A.path = file;
    A.docName = designName(file);
    noteSavedSketch(sketch);
    // A copy from before is older than the file.
    noted = savedHere();
    if (changes === changeCount()) A.dirty = false;
    else unsavedHere(A.docName);
    if (moved) shareAttach();
    else A.share.base = id;
    updateTitle();
    drawBrowser();
  }
  provided('renderDataPanel')?.();
  noteRecent(file);
  await noted;
  return file;
}
