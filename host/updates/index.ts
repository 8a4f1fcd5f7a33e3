// The updater of this process: its sources and keys, and where this kind of copy takes an update.
import { join } from 'node:path';
import { isInstalled, isPackaged, projectDir, ROOT } from '../place';
import { userDataDir } from '../shell/system';
import { updateFolder } from './folders';
import { KEYS, SOURCES } from './updatecheck';
import { Updater } from './updater';

/** A copy in a user's hands trusts only what it was built with. */
const trial = (variable: string) => (isPackaged() || projectDir() ? '' : process.env[variable]);

function updateSources(): string[] {
  const tried = trial('KELDERON_UPDATE_URL');
  return (tried ? [tried] : SOURCES)
    .filter(base => /^https?:\/\//.test(base))
    .map(base => base.replace(/\/?$/, '/'));
}

function updateKeys(): string[] {
  const tried = trial('KELDERON_UPDATE_KEYS');
  return tried ? tried.split(',') : KEYS;
}

let made: Updater | undefined;

export const updater = (): Updater =>
  (made ??= new Updater({
    sources: updateSources(),
    keys: updateKeys(),
    root: ROOT,
    downloads: join(userDataDir(), 'updates'),
    target: { folder: isInstalled() ? updateFolder() : ROOT, installed: isInstalled() },
  }));
