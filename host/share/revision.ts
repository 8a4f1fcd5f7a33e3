// Which save a design file on disk holds. Asked at every heartbeat, so a large file is not read whole.
import { closeSync, fstatSync, openSync, readFileSync, readSync } from 'node:fs';
import type { DiskRevision } from '../../contract/share';
import { refuseEndless } from '../filein';

/** The stamp stands within so many characters of the start or the end. */
const NEAR = 2048;
const STAMP = /"rev"\s*:\s*(\{[^{}]*\})/;

/** `missing` only where there is no file; one that is held or guarded is `unreadable`. */
export function revOf(file: string): DiskRevision {
  try {
    for (const text of ends(file)) {
      const near = parsed(STAMP.exec(text)?.[1]);
      if (near) return stamp(near);
    }
    return stamp(parsed(readFileSync(file, 'utf8'))?.rev);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? { missing: true } : { unreadable: true };
  }
}

function ends(file: string): string[] {
  refuseEndless(file);
  const handle = openSync(file, 'r');
  try {
    const { size } = fstatSync(handle);
    const bytes = Buffer.alloc(Math.min(size, 4 * NEAR)); // a character takes four bytes at most
    const from = (start: number) =>
      bytes.toString('utf8', 0, readSync(handle, bytes, 0, bytes.length, start));
    return [from(0).slice(0, NEAR), from(size - bytes.length).slice(-NEAR)];
  } finally {
    closeSync(handle);
  }
}

function parsed(text = ''): Record<string, unknown> | null {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Only the fields of a stamp: a file must not be able to call itself missing. */
function stamp(found: unknown): DiskRevision {
  const { id, n, by, at } = Object(found);
  return id
    ? { id: String(id), n: Number(n) || 0, by: typeof by === 'string' ? by : undefined, at: Number(at) || 0 }
    : null;
}
