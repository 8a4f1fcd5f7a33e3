// The user guide: a copy in the home folder, opened with the system's own reader.
import { existsSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Guide } from '../contract/bridge';
import type { Handlers } from './bridge';
import { writeOut } from './fileout';
import { BASE, HOME_DIR, ROOT } from './place';
import { openPath, showItem } from './shell/system';

const NAME = 'Kelderon-User-Guide.pdf';

async function openGuide(options: { open?: boolean } | void): Promise<Guide> {
  try {
    const ours = [ROOT, BASE].map(folder => join(folder, 'docs', NAME)).find(existsSync);
    const guide = readFileSync(ours ?? join(ROOT, 'docs', NAME));
    const path = join(HOME_DIR, NAME);
    if (statSync(path, { throwIfNoEntry: false })?.size !== guide.length) writeOut(path, guide);
    if (options?.open === false) return { ok: true, path };
    try {
      await openPath(path);
      return { ok: true, path };
    } catch {
      await showItem(path).catch(() => undefined); // the window says where it lies
      return { ok: true, path, shown: true };
    }
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
}

export const guideHandlers = { openGuide } satisfies Partial<Handlers>;
