// The one reader of files that a user, a script or another program names.
import { readFileSync, statSync } from 'node:fs';

const REASONS: Record<string, string> = {
  ENOENT: 'there is no such file',
  ENOTDIR: 'there is no such file',
  EISDIR: 'it is a folder',
  EACCES: 'Kelderon may not read it',
  EPERM: 'Kelderon may not read it',
};

/** A pipe may never answer, and a device never end; the host would wait with all its windows. */
export function refuseEndless(path: string): void {
  const stats = statSync(path);
  if (!stats.isFile() && !stats.isDirectory()) throw new Error('it is a pipe or a device, not a file');
}

/** Says in plain words, with the name of the file, why it cannot be read. */
export function readIn(path: string, verb = 'open'): Buffer {
  try {
    refuseEndless(path);
    return readFileSync(path);
  } catch (cause) {
    const { code = '', message } = cause as NodeJS.ErrnoException;
    const reason = Object.hasOwn(REASONS, code) ? `${REASONS[code]} (${code})` : message;
    throw Object.assign(new Error(`Could not ${verb} ${path}: ${reason}`, { cause }), { code });
  }
}

export const readTextIn = (path: string, verb?: string): string => readIn(path, verb).toString('utf8');
