// The link folder of this copy of the program.
import { join, resolve } from 'node:path';
import { errFile, readErrorEntries } from '../errorlog';
import { log } from '../log';
import { HOME_DIR, projectDir, version } from '../place';
import { askRenderer, freshCapture } from '../relay';
import { startLink } from './folder';

export const linkDir = (): string => resolve(process.env.KELDERON_LINK || join(HOME_DIR, 'Link'));

function readableVersion(): string {
  try {
    return version();
  } catch {
    return '';
  }
}

export function startFileLink(): void {
  try {
    startLink({
      dir: linkDir(),
      askRenderer: (...call) => askRenderer(...call).catch(error => ({ error: String(error) })),
      capture: freshCapture,
      version: readableVersion(),
      home: HOME_DIR,
      portable: !!projectDir(),
      exe: resolve(process.argv[1]),
      errorLog: errFile(),
      errors: readErrorEntries,
      log(line) {
        console.log(line);
        log(line);
      },
    });
    log('file link started');
  } catch (error) {
    console.error('Kelderon file link failed to start:', (error as Error).message);
    log('FILE LINK FAILED', error);
  }
}
