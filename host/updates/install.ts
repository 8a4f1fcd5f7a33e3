// Puts the files of a release in place so that, wherever this is broken off, the next start finds one
// whole version: they are unpacked beside their place and checked, and only renames touch what runs.
import { existsSync, readFileSync, renameSync } from 'node:fs';
import { dirname, join, resolve, sep } from 'node:path';
import { unzipSync } from 'fflate';
import { makeDir, writeOut } from '../fileout';
import { log } from '../log';
import { version } from '../place';
import {
  beforeFolder,
  filesOf,
  holdsProgram,
  removeFolder,
  undoBrokenUpdate,
  unpackedFolder,
} from './folders';

export interface Target {
  folder: string;
  /** The folder holds nothing but an update, and is replaced as a whole; else it is the program's own. */
  installed: boolean;
}

export function installZip(zip: Uint8Array, expected: string, { folder, installed }: Target): void {
  const unpacked = unpackedFolder(folder);
  try {
    removeFolder(unpacked);
    unpack(zip, join(unpacked, 'new'), expected);
    if (installed) swap(join(unpacked, 'new'), folder);
    else copyOver(unpacked, folder);
  } finally {
    tidy(unpacked);
  }
}

/** What is left over does no harm, and goes with the next update. */
function tidy(folder: string): void {
  try {
    removeFolder(folder);
  } catch (error) {
    log('update: could not remove', folder, error);
  }
}

function unpack(zip: Uint8Array, into: string, expected: string): void {
  try {
    for (const [name, bytes] of Object.entries(unzipSync(zip))) {
      if (name.endsWith('/')) continue;
      const file = resolve(into, name);
      if (!file.startsWith(resolve(into) + sep)) throw new Error(`${name} lies outside the program's folder`);
      writeOut(file, bytes);
    }
    if (!holdsProgram(into)) throw new Error('program files are missing');
    if (version(into) !== expected) throw new Error(`it holds version ${version(into)}, not ${expected}`);
  } catch (cause) {
    throw new Error(`could not unpack the update: ${(cause as Error).message}`, { cause });
  }
}

/** Between the two renames a start runs the update before this one, from where it was set aside. */
function swap(fresh: string, folder: string): void {
  const before = beforeFolder(folder);
  if (existsSync(folder)) {
    removeFolder(before);
    renameSync(folder, before);
  }
  try {
    renameSync(fresh, folder);
  } catch (error) {
    if (existsSync(before)) renameSync(before, folder);
    throw error;
  }
  tidy(before);
}

/** While the copies of the replaced files are there, the update counts as broken off. */
function copyOver(unpacked: string, folder: string): void {
  const [fresh, old] = [join(unpacked, 'new'), makeDir(join(unpacked, 'old'))];
  const names = filesOf(fresh);
  for (const name of names.filter(name => existsSync(join(folder, name))))
    writeOut(join(old, name), readFileSync(join(folder, name)));
  renameSync(old, beforeFolder(folder));
  try {
    for (const name of names) {
      makeDir(dirname(join(folder, name)));
      renameSync(join(fresh, name), join(folder, name));
    }
    renameSync(beforeFolder(folder), old);
  } catch (error) {
    undoBrokenUpdate(folder);
    throw error;
  }
}
