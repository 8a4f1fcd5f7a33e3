// Where the store keeps its files: a hidden folder beside the designs, so that whatever carries the
// designs to other computers carries locks and history too.
import { spawn } from 'node:child_process';
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { makeDir } from '../fileout';

const STORE = '.kelderon-share';

/** A name as one path component, the same on every system. */
export const safe = (name: string | undefined): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
  (name ?? '').replace(/[\\/:*?"<>|\x00-\x1f]/g, '_').slice(0, 80) || 'someone';

export const locksFolder = (dir: string): string => join(dir, STORE, 'locks');
export const lockFile = (file: string): string =>
  join(locksFolder(dirname(file)), `${safe(basename(file))}.json`);
export const historyFolder = (file: string): string =>
  join(dirname(file), STORE, 'history', safe(basename(file)));

/** Makes the store beside a design. Never the design's own folder: its drive may be away for a moment. */
export function makeStore(file: string): void {
  const store = join(dirname(file), STORE);
  if (existsSync(store)) return;
  if (!existsSync(dirname(file))) throw new Error(`There is no folder ${dirname(file)}`);
  makeDir(store);
  if (process.platform !== 'win32') return;
  spawn('attrib', ['+h', store], { stdio: 'ignore', windowsHide: true })
    .on('error', error => console.warn(`${store} stays visible:`, error.message))
    .unref();
}

/** Empty for a folder that is not there. */
export function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch (error) {
    if (['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')) return [];
    throw error;
  }
}

/** False when the file stays. */
export function remove(path: string): boolean {
  try {
    rmSync(path, { force: true });
    return true;
  } catch {
    return false;
  }
}
