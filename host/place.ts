// Which copy of the program runs, and where the user's files live. Fixed once, at the start.
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { makeDir } from './fileout';
import { documentsDir, userDataDir } from './shell/system';

/** The program files that run: the page, its assets, and this host. */
export let ROOT = '';
/** The files that were installed; an update holds only what is new, the rest still comes from here. */
export let BASE = '';
export let HOME_DIR = '';

export function settlePlace(root: string, base: string) {
  ROOT = root;
  BASE = base;
  HOME_DIR = pickHome(projectDir(), homeCandidates());
}

/** The project folder of a portable copy, which carries the program in `app/resources`. */
export function projectDir(base = BASE): string | null {
  const resources = dirname(base);
  const app = dirname(resources);
  const portable = basename(resources).toLowerCase() === 'resources' && basename(app).toLowerCase() === 'app';
  return portable ? dirname(app) : null;
}

/** An installer leaves a mark beside the program files; a folder of sources has none. */
export const isPackaged = (base = BASE) => existsSync(join(base, '.packaged'));
export const isInstalled = () => isPackaged() && !projectDir();

const homeCandidates = () => [
  join(documentsDir(), 'Kelderon'),
  join(homedir(), 'Kelderon'),
  join(userDataDir(), 'Files'),
];

/** The documents folder is often guarded against writing, so the first that takes a file wins. */
export function pickHome(project: string | null, candidates: string[]): string {
  return process.env.KELDERON_HOME || project || candidates.find(canWrite) || candidates[0];
}

export function canWrite(folder: string): boolean {
  const probe = join(folder, '.kelderon-write-test');
  try {
    makeDir(folder);
    writeFileSync(probe, 'ok');
    rmSync(probe);
    return true;
  } catch {
    return false;
  }
}

export function version(folder = ROOT): string {
  return JSON.parse(readFileSync(join(folder, 'version.json'), 'utf8')).version;
}
