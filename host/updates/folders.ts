// The folders that an update passes through, and what a start makes of those that it finds.
import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { userDataDir } from '../shell/system';

/** Where an installed copy keeps the files of a newer release. */
export const updateFolder = () => join(userDataDir(), 'app-update');
/** Work in progress beside a folder of program files. Nothing ever runs from here. */
export const unpackedFolder = (folder: string) => `${folder}-unpacked`;
/** What an update replaces lies here until the update is whole. */
export const beforeFolder = (folder: string) => `${folder}-before`;

export const holdsProgram = (folder: string): boolean =>
  ['version.json', 'main.js', 'index.html', 'page'].every(name => existsSync(join(folder, name)));

/** Each of these names files that have to be there before it. */
const LAST = ['index.html', 'main.js', 'version.json'];

/** The files below a folder, in the order in which they may take the place of others. */
export const filesOf = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter(name => statSync(join(folder, name)).isFile())
    .sort((a, b) => LAST.indexOf(a) - LAST.indexOf(b));

export const removeFolder = (folder: string): void => rmSync(folder, { recursive: true, force: true });

/** Puts back what an update that was broken off had replaced in `folder`. True when there was one. */
export function undoBrokenUpdate(folder: string): boolean {
  const before = beforeFolder(folder);
  if (!existsSync(before)) return false;
  for (const name of filesOf(before)) renameSync(join(before, name), join(folder, name));
  removeFolder(before);
  return true;
}
