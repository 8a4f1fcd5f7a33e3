// What the data panel does with the project folder: choosing it, moving in it, adding to it.
import { cleanName, fileName } from '../../base/file-names';
import { ask, toast } from '../../ui/messages';
import { openFile } from '../document/commands';
import { orSay } from '../document/say';
import { dataFolder, inDataFolder } from '../document/write';
import { provided } from '../shell/actions';
import { writeStore } from '../shell/store';
import { A } from '../state';

export const redraw = async (): Promise<void> => provided('renderDataPanel')?.();

/** The last component of a folder's path, which may end in a separator. */
export const folderName = (path: string): string => fileName(path.replace(/[\\/]+$/, '')) || path;

/** Null is the project folder. */
export function dataPanelGo(folder: string | null): Promise<void> {
  A.dpDir = folder;
  return redraw();
}

export async function dataPickRoot(): Promise<string | null> {
  const folder = (await globalThis.kelderonHost?.pickDir()) ?? null;
  if (!folder) return null;
  A.dpRoot = folder;
  A.members = null;
  writeStore('root', folder);
  await dataPanelGo(null);
  return folder;
}

export async function dataUpload(): Promise<void> {
  const dir = await dataFolder();
  if (!dir) return toast('Upload works in the desktop app');
  const copy = await orSay(kelderonHost!.copyIn({ dir }), 'Could not upload: ');
  if (!copy) return;
  toast(`Uploaded ${fileName(copy)}`);
  await redraw();
}

export async function dataNewFolder(): Promise<void> {
  if (!globalThis.kelderonHost) return toast('Folders work in the desktop app');
  const typed = await ask('New folder name');
  if (!typed) return;
  const name = cleanName(typed, '');
  // A name with a dot in front would not be listed.
  if (!name || name.startsWith('.')) return toast(`A folder cannot be named "${typed}"`, 'err');
  await orSay(
    inDataFolder(name).then(path => kelderonHost!.makeDir(path!)),
    'Could not make the folder: ',
  );
  await redraw();
}

export async function openDesign(path: string): Promise<void> {
  const open = async () => openFile({ text: await kelderonHost!.readText(path), path });
  await orSay(open(), 'Could not open: ');
}
