// Which copy of the program files runs: the installed one, or a newer one in the update folder.
import { existsSync } from 'node:fs';
import { newer } from '../contract/versions';
import { isPackaged, projectDir, version } from './place';
import { beforeFolder, holdsProgram, updateFolder } from './updates/folders';

export function programRoot(here: string, updates = updateFolder()): string {
  try {
    if (!isPackaged(here) || projectDir(here)) return here;
    const update = existsSync(updates) ? updates : beforeFolder(updates);
    return holdsProgram(update) && newer(version(update), version(here)) ? update : here;
  } catch {
    return here;
  }
}
