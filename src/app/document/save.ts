// Saving. One save runs at a time, and what changes while a file is being written stays marked as
// changed. A save that is cancelled or fails leaves name, path and revision as they were.
import { designName, fileName, safeName } from '../../base/file-names';
import { crumb } from '../../ui/errlog';
import { toast } from '../../ui/messages';
import { provided } from '../shell/actions';
import { A } from '../state';
import { designSession, docJSON, nextRev } from './file';
import { drawBrowser, noteRecent, openSketch, shareAttach, shareSave } from './hooks';
import { changeCount } from './state';
import { updateTitle } from './title';
import { DESIGN_FILES, inDataFolder, writeFile } from './write';

let latest: { what: string; done: Promise<string | null> } | null = null;

/**
 * The path saved to, or null when the user cancelled. `as` asks for a new place; a given `path` is
 * written without asking. Rejects with the host's reason when the file could not be written.
 */
export function saveDoc(as = false, path: string | null = null): Promise<string | null> {
  // A save asked for twice, as by a second press of the key, is one save.
  const what = JSON.stringify([as, path, designSession, changeCount()]);
  if (latest?.what === what) return latest.done;
  const turn = latest?.done.catch(() => null) ?? Promise.resolve();
  const save = { what, done: turn.then(() => saveNow(as, path)) };
  latest = save;
  const over = () => {
    if (latest === save) latest = null;
  };
  save.done.then(over, over);
  return save.done;
}

async function saveNow(as: boolean, path: string | null): Promise<string | null> {
  crumb(`save${as ? ' as' : ''}${path ? ` ${fileName(path)}` : ''}`);
  const session = designSession;
  const before = { docName: A.docName, path: A.path, rev: A.rev };
  const target = path ?? (as ? null : A.path);
  let written: string | null = null;
  try {
    if (path) A.docName = designName(path) || A.docName;
    const shared = /\.kelderon$/i.test(target ?? '') ? await shareSave(target!, !!path) : undefined;
    written = shared === undefined ? await write(target) : shared;
    return written;
  } finally {
    // Another design may have been opened while this one was written.
    if (written === null && session === designSession) Object.assign(A, before);
  }
}

async function write(target: string | null): Promise<string | null> {
  const session = designSession;
  const name = `${safeName(A.docName)}.kelderon`;
  const proposed = (!target && (await inDataFolder(name))) || name;
  const changes = changeCount();
  // An open sketch is in the file and not yet in the design, so the two still differ.
  const sketching = openSketch() !== null;
  A.rev = nextRev();
  const { id } = A.rev;
  const written = await writeFile(proposed, docJSON(), DESIGN_FILES, target);
  if (written === null) return null;
  if (session === designSession) {
    const moved = written !== A.path;
    A.path = written;
    A.docName = designName(written);
    if (changes === changeCount() && !sketching) A.dirty = false;
    if (moved) shareAttach();
    else A.share.base = id;
    updateTitle();
    drawBrowser();
  }
  provided('renderDataPanel')?.();
  noteRecent(written);
  toast('Saved');
  return written;
}
