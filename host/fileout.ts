// The one writer of user files. It makes the folder first, never leaves a half-written file in place
// of a whole one, and says in plain words why something could not be written.
import {
  accessSync,
  closeSync,
  constants,
  existsSync,
  fchmodSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { hostname } from 'node:os';
import { dirname, join, resolve } from 'node:path';

export const TOO_LONG = 'The name is too long. Use a shorter one.';
const isLength = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENAMETOOLONG';

/** Whether the system has no room for a name in a path. Nothing can lie there. */
export function isTooLong(path: string): boolean {
  try {
    statSync(path, { throwIfNoEntry: false });
    return false;
  } catch (error) {
    return isLength(error);
  }
}

export const isFolder = (path: string) =>
  !isTooLong(path) && (statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false);

/**
 * Makes a folder and its missing parents, one level at a time: on a guarded drive the system's own
 * recursive call may never return.
 */
export function makeDir(folder: string): string {
  const missing: string[] = [];
  for (let path = resolve(folder); missing.length < 64; path = dirname(path)) {
    if (existsSync(path)) {
      if (!isFolder(path)) throw new Error(`${path} is a file, not a folder`);
      break;
    }
    missing.push(path);
    if (dirname(path) === path) break;
  }
  for (const path of missing.reverse()) {
    try {
      mkdirSync(path);
    } catch (error) {
      if (isLength(error)) throw new Error(TOO_LONG);
      if (!isFolder(path)) throw error;
    }
  }
  return folder;
}

/**
 * Writes a whole file and answers where it lies; `safe` is a folder to recommend where this one refuses.
 * `lastLook` runs just before the old file is replaced, and keeps it by throwing.
 */
export function writeOut(
  file: string,
  data: string | Uint8Array,
  safe?: string,
  lastLook?: () => void,
): string {
  // Only a shell takes it for the user's own folder. Here it would be a new one, called "~", beside the program.
  if (/^~[\\/]/.test(file)) throw new Error(`Write the full path in place of the ~ in ${file}.`);
  try {
    makeDir(dirname(resolve(file)));
    replaceFile(existsSync(file) ? realpathSync(file) : file, data, lastLook);
  } catch (error) {
    throw explain(error as NodeJS.ErrnoException, file, safe);
  }
  return resolve(file);
}

/** A full drive or a crash in the middle leaves the old file as it was. */
function replaceFile(file: string, data: string | Uint8Array, lastLook?: () => void) {
  const old = statSync(file, { throwIfNoEntry: false });
  if (old?.isDirectory()) throw Object.assign(new Error(`${file} is a folder`), { code: 'EISDIR' });
  // A pipe takes data only while somebody reads it, and the host would wait for that with all its windows.
  if (old?.isFIFO() || old?.isSocket()) throw new Error(`${file} is a pipe, not a file`);
  // A device takes data, but must not become a file.
  if (old && !old.isFile()) return writeFileSync(file, data);
  // Renaming would pass over the write protection of the old file.
  if (old) accessSync(file, constants.W_OK);
  const beside = join(dirname(resolve(file)), `.kelderon-${MACHINE}-${process.pid}.tmp`);
  removeLeftovers(dirname(beside));
  try {
    const handle = openSync(beside, 'w', old?.mode);
    try {
      if (old) keepRights(handle, old.mode);
      writeFileSync(handle, data);
      fsyncSync(handle);
    } finally {
      closeSync(handle);
    }
    lastLook?.();
    renameSync(beside, file);
  } catch (error) {
    rmSync(beside, { force: true });
    throw error;
  }
}

const MACHINE = hostname().replace(/\W/g, '');
const LONGEST_SAVE_MS = 60_000;

/** Files of saves that were killed half-way. In a shared folder another machine may be writing its own. */
function removeLeftovers(folder: string) {
  try {
    for (const name of readdirSync(folder)) {
      const [, machine, pid] = /^\.kelderon-(?:(\w*)-)?(\d+)\.tmp$/.exec(name) ?? [];
      if (!pid) continue;
      const path = join(folder, name);
      const old = Date.now() - statSync(path).mtimeMs > LONGEST_SAVE_MS;
      if (old || ((machine ?? MACHINE) === MACHINE && !isRunning(Number(pid)))) rmSync(path);
    }
  } catch {
    // Tidying up never costs a save.
  }
}

/** Colleagues who could write to the old file can write to the new one. */
function keepRights(handle: number, mode: number) {
  try {
    fchmodSync(handle, mode);
  } catch {
    // Some drives know no rights; the file is as good without them.
  }
}

/** The reason in words that a person can act on; the system's own error where there are none. */
export function explain(
  error: NodeJS.ErrnoException,
  file: string,
  safe?: string,
  windows = process.platform === 'win32',
): Error {
  const { code } = error;
  const folder = dirname(resolve(file));
  const tip = safe ? ` Or save somewhere Kelderon can always write, such as ${safe}.` : '';
  let reason: string;
  if (code === 'ENOSPC') reason = `The drive is full, so ${file} could not be written.`;
  else if (code === 'EBUSY') reason = `${file} is open in another program. Close it there and try again.`;
  else if (code === 'ENAMETOOLONG') reason = TOO_LONG;
  else if (code === 'EISDIR' || /[\\/]$/.test(file)) reason = `${file} is a folder, not a file name.`;
  else if (!['ENOENT', 'EPERM', 'EACCES', 'EROFS', 'UNKNOWN'].includes(code ?? '')) return error;
  else if (!windows)
    reason = isFolder(folder)
      ? `Kelderon may not write to ${folder}. Check the rights of the folder, or whether its drive is read-only.${tip}`
      : `The folder ${folder} could not be reached or made. Check the path, and whether its drive is connected.${tip}`;
  else if (isFolder(folder))
    reason =
      `Windows blocked Kelderon from writing to ${folder}. The folder is there, so this is usually Windows Security ` +
      '"Controlled folder access" (Ransomware protection), or a read-only folder. Allow Kelderon in Windows Security > ' +
      `Virus & threat protection > Ransomware protection > Allow an app.${tip}`;
  else
    reason =
      `The folder ${folder} could not be reached or made. Check the drive letter and the path (a network or mapped ` +
      `drive may be disconnected), or Windows may be blocking Kelderon there.${tip}`;
  return Object.assign(new Error(`${reason} (${windows ? 'Windows' : 'The system'} said: ${code})`), {
    code,
    blocked: true,
  });
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
