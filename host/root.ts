// Which copy of the program files runs: the installed one, or a newer one in the update folder.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { isPackaged, projectDir, version } from './place';
import { userDataDir } from './shell/system';

export function newerVersion(a: string, b: string): boolean {
  const [left, right] = [a, b].map(v => [0, 1, 2].map(i => Number.parseInt(v.split('.')[i], 10) || 0));
  const at = left.findIndex((part, i) => part !== right[i]);
  return at >= 0 && left[at] > right[at];
}

export function programRoot(here: string, update = join(userDataDir(), 'app-update')): string {
  try {
    if (!isPackaged(here) || projectDir(here)) return here;
    const whole = ['main.js', 'page'].every(name => existsSync(join(update, name)));
    return whole && newerVersion(version(update), version(here)) ? update : here;
  } catch {
    return here;
  }
}
