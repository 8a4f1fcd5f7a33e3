// What a user finds in the home folder from the first start on.
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { makeDir } from './fileout';
import { log } from './log';
import { HOME_DIR, projectDir, ROOT } from './place';

const GUIDE = 'AUTOMATION.md';
/** Paths that the guide gives as examples; a copy on this machine names the real ones. */
const EXAMPLE_PROGRAM = 'C:\\Kelderon\\App\\Kelderon.exe';
const EXAMPLE_HOME = 'C:\\Kelderon';

export function seedHome() {
  try {
    makeDir(HOME_DIR);
    for (const name of [GUIDE, 'README.md']) {
      const from = join(ROOT, name);
      const to = join(HOME_DIR, name);
      if (existsSync(to) || !existsSync(from)) continue;
      let text = readFileSync(from, 'utf8');
      if (!projectDir())
        text = text.replaceAll(EXAMPLE_PROGRAM, runningProgram()).replaceAll(EXAMPLE_HOME, HOME_DIR);
      writeFileSync(to, text);
    }
    for (const name of ['Parts', 'Exports']) makeDir(join(HOME_DIR, name));
  } catch (error) {
    log('could not set up', HOME_DIR, error);
  }
}

const runningProgram = () => `${process.execPath} ${join(ROOT, 'main.js')}`;

/** The folder of the user's designs; the home folder where it cannot be made. */
export function projectRoot(): string {
  try {
    return makeDir(join(HOME_DIR, 'Parts'));
  } catch {
    return HOME_DIR;
  }
}
