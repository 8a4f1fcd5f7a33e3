// Looks for a newer release, keeps a verified download until the user wants the restart, and then has
// it installed.
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { UpdateInfo } from '../../contract/bridge';
import { newer } from '../../contract/versions';
import { version as packageVersion } from '../../package.json';
import { writeOut } from '../fileout';
import { log } from '../log';
import { fetchBuf } from './download';
import { installZip, type Target } from './install';
import {
  checkFile,
  type ListedFile,
  NotVerified,
  parseJson,
  type ReleaseList,
  readManifest,
} from './updatecheck';

export interface UpdaterSettings {
  sources: string[];
  keys: string[];
  /** The program files that run. */
  root: string;
  /** Where downloads wait. */
  downloads: string;
  target: Target;
}

/**
 * Exists only for a zip that passed `checkFile`. `listed` is kept so that the file on disk can be
 * compared again with the signed size and digest just before it is installed.
 */
interface ReadyUpdate {
  version: string;
  notes: string[];
  file: string;
  listed: ListedFile;
}

const QUIET_CHECKS_MS = 600_000;
/**
 * Fifteen minutes, handed to `fetchBuf` for the zip alone; the small files go without it.
 */
const RELEASE_TRY_MS = 15 * 60_000;

export class Updater {
  /**
   * The check under way, shared by all callers that come meanwhile; null when none runs.
   */
  private busy: Promise<void> | null = null;
  private ready: ReadyUpdate | null = null;
  /**
   * Zero lets the first unforced check through, as the clock is far more than ten minutes past it.
   */
  private lastCheck = 0;
  private error = '';
  /**
   * The last line logged about a source, so that repeated checks with the same result do not fill
   * the log.
   */
  private lastSeen = '';

  constructor(private readonly settings: UpdaterSettings) {}

  /** A check that the user asked for is waited for; any other runs behind the answer. */
  async checkUpdate(manual: boolean): Promise<UpdateInfo | null> {
    const check = this.checkRemote(manual);
    if (manual) await check;
    // Read after the wait, so a manual check can already answer with the release it has just
    // downloaded.
    const ready = this.waiting();
    if (ready) return { version: ready.version, notes: ready.notes, downloaded: true };
    const running = this.running();
    return running && { ...running, error: manual ? this.error : '' };
  }

  /** Puts the waiting release in place, if there is one. Answers why that failed, else null. */
  applyUpdate(): string | null {
    const ready = this.waiting();
    if (!ready) return null;
    // Given up before the attempt: if that fails, the next check no longer sees this version as
    // waiting and downloads it anew.
    this.ready = null;
    try {
      // It has lain in a folder that any program may write to.
      const zip = readFileSync(ready.file);
      checkFile({ files: [ready.listed] }, ready.listed.name, zip);
      // The zip is in memory by now, so the file can go whether or not unpacking succeeds.
      rmSync(ready.file);
      log(`update: unpacking ${ready.file} into ${this.settings.target.folder}`);
      installZip(zip, ready.version, this.settings.target);
      return null;
    } catch (error) {
      log('update apply failed', error);
      this.error = (error as Error).message;
      return this.error;
    }
  }

  private running(): { version: string; notes: string[] } | null {
    try {
      const { version, notes } = JSON.parse(readFileSync(join(this.settings.root, 'version.json'), 'utf8'));
      return { version, notes: texts(notes) };
    } catch {
      return null;
    }
  }

  /**
   * The version file is read on each call. If it cannot be read, the version from the package
   * stands in.
   */
  private isNew = (version: string) => newer(version, this.running()?.version ?? packageVersion);
  /**
   * A release stops being offered once the running program is as new, even though `ready` still
   * holds it.
   */
  private waiting = () => (this.ready && this.isNew(this.ready.version) ? this.ready : null);

  private checkRemote(forced: boolean): Promise<void> | null {
    // Answers the running check, if there is one, so a forced call joins it instead of starting a
    // second. Within the quiet time with nothing running, the answer is null.
    if (this.busy || (!forced && Date.now() - this.lastCheck < QUIET_CHECKS_MS)) return this.busy;
    // Set at the start, so a check that fails also counts towards the ten minutes.
    this.lastCheck = Date.now();
    // `askSources` turns a failing source into text. A rejection here would skip this step, leave
    // `busy` set and block every later check.
    this.busy = this.askSources().then(problem => {
      this.error = problem;
      this.busy = null;
    });
    return this.busy;
  }

  /** The problem to tell the user; empty when there is none. */
  private async askSources(): Promise<string> {
    const { sources, keys } = this.settings;
    let problem = 'Updates are not set up for this copy of Kelderon';
    // Without keys the loop has nothing to go through, and the text above is the answer.
    for (const base of keys.length ? sources : []) {
      try {
        // The `await` keeps a rejection inside this `try`; without it the next source would never
        // be asked. Any answer, even a reason not to use the release, ends the search, and if all
        // sources throw, the last message remains.
        return await this.checkSource(base);
      } catch (error) {
        log(`update check failed at ${base}`, error);
        const { message } = error as Error;
        problem =
          error instanceof NotVerified
            ? `The update could not be verified, so it was not installed (${message}).`
            : message;
      }
    }
    return problem;
  }

  /** Throws unless the source can be trusted. Answers what keeps its release from being used, if anything. */
  private async checkSource(base: string): Promise<string> {
    const manifest = await fetchBuf(`${base}manifest.json`, 2);
    const signature = new TextDecoder().decode(await fetchBuf(`${base}manifest.sig`, 2));
    // Nothing in the list is used before its signature has been checked over the raw bytes.
    const list = readManifest(manifest, signature, this.settings.keys);
    const seen = `update: checked ${new URL(base).host}, newest signed version is ${list.version}`;
    if (seen !== this.lastSeen) log(seen);
    this.lastSeen = seen;
    // No problem to report: the release is not newer, or the same version has been downloaded
    // already and need not be fetched again.
    if (!this.isNew(list.version) || list.version === this.ready?.version) return '';

    const described = await fetchBuf(`${base}update.json`);
    checkFile(list, 'update.json', described);
    const release = parseJson(described);
    if (release?.version !== list.version)
      throw new Error('update.json is for a different version than the signed list');
    // An installed copy needs a `setup` entry to go on with, so its absence is reported first; a
    // copy that is not installed is pointed to the full installer either way.
    if (release.needsFullInstall)
      return this.settings.target.installed && !release.setup
        ? 'This release has no installer'
        : 'This update needs the full installer';
    if (!release.appZip) return 'This release has no program-files zip';
    await this.download(base, list, String(release.appZip), texts(release.notes));
    return '';
  }

  private async download(base: string, list: ReleaseList, name: string, notes: string[]): Promise<void> {
    log(`update: downloading ${name} from ${new URL(base).host}`);
    // Each part is encoded by itself so that slashes still separate folders: `new/app:1.zip` is
    // asked for as `new/app%3A1.zip`.
    const zip = await fetchBuf(base + name.split('/').map(encodeURIComponent).join('/'), 3, RELEASE_TRY_MS);
    const listed = checkFile(list, name, zip);
    // Written only after `checkFile` has passed. Slashes become underscores, so a listed path
    // makes no subfolders here.
    const file = writeOut(join(this.settings.downloads, name.replace(/[^\w. -]/g, '_')), zip);
    this.ready = { version: list.version, notes, file, listed };
    log(`update: ${list.version} downloaded and verified, waiting for restart`);
  }
}

/**
 * Anything but an array gives no notes, and entries that are not text are turned into text.
 */
const texts = (notes: unknown): string[] => (Array.isArray(notes) ? notes.map(String) : []);
