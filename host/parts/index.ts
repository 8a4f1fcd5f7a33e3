// The one window for suppliers' sites, and the way of their downloads to the first design window.
import { lstatSync, mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type PartDownload, SITES, type Site, siteOf } from '../../contract/parts';
import { log } from '../log';
import { openSiteWindow, type SiteWindow, type SiteWindowOptions } from '../shell/site-window';
import { downloadsDir } from '../shell/system';
import { takeDownload } from './downloads';

export interface PartsOptions
  extends Pick<SiteWindowOptions, 'program' | 'headless' | 'profile' | 'inspectable'> {
  send(part: PartDownload): void;
  sites?: Site[];
  downloadsDir?: string;
}

const MODELS =
  'STEP, STL and OBJ downloads (also inside .zip files) are inserted automatically; other files go to your Downloads folder.';
const LIBRARIES =
  'KiCad downloads (.kicad_sym, .kicad_mod, also inside .zip files) are added to your parts in Place Component.';

/** The folder for temporary files is everybody's: one that somebody else has put there is not used. */
function partsDir(): string {
  const folder = join(tmpdir(), 'kelderon-parts');
  // With recursive set, a folder that exists is no error and keeps its owner and mode, hence the
  // look at it afterwards.
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // lstat does not follow a link, so a link to a directory does not pass for one.
  const found = lstatSync(folder);
  // Windows has no getuid; the owner is then compared with itself and passes.
  return found.isDirectory() && found.uid === (process.getuid?.() ?? found.uid)
    ? folder
    : mkdtempSync(`${folder}-`);
}

export function partsWindow({ send, sites = SITES, ...options }: PartsOptions) {
  // The promise is kept and not the window, so that two calls of open in quick succession share
  // one window.
  let opened: Promise<SiteWindow> | null = null;

  async function create(): Promise<SiteWindow> {
    const folders = { partsDir: partsDir(), downloadsDir: options.downloadsDir ?? downloadsDir() };
    const window = await openSiteWindow({
      ...options,
      sites: sites.map(site => ({ ...site, tip: `${site.tip}  ${site.eda ? LIBRARIES : MODELS}` })),
      arrivals: folders.partsDir,
      onDownload: download => void takeDownload(download, { ...folders, send, say: window.say }),
    });
    // Once the user has closed the window, the next open makes a new one.
    void window.ended.then(() => (opened = null));
    return window;
  }

  return {
    async open(site?: string): Promise<true> {
      opened ??= create().catch(error => {
        // Forgotten, or every later open would get the same failure; this caller still receives
        // the error.
        opened = null;
        log('parts window failed', error);
        throw error;
      });
      await (await opened).show(siteOf(site, sites));
      return true;
    },
    async close(): Promise<void> {
      // A window still being opened is awaited and then closed. One that failed, or was never
      // asked for, needs nothing.
      await (await opened?.catch(() => null))?.close();
    },
  };
}
