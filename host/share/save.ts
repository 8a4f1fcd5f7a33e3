// A save into a folder that others save into too: check, write, keep. Nobody's save replaces one that
// they have not seen; it goes beside the design as a copy.
import { existsSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { DiskRevision, Person, SaveAnswer } from '../../contract/share';
import { writeOut } from '../fileout';
import { safe } from './folder';
import { keep } from './history';
import { revOf } from './revision';

interface SaveOptions {
  force?: boolean;
  /** A folder to recommend where this one refuses. */
  fallback?: string;
}

class Clash extends Error {
  constructor(readonly theirs: DiskRevision) {
    super('The design was saved by somebody else meanwhile');
  }
}

/** A synchronising service holds a file for a moment while it replaces it. */
const RETRY = { times: 4, ms: 50 };
const MOST_COPIES = 499;

/** `base` is the revision that the saver began with, null for none; undefined compares nothing. */
export function save(
  file: string,
  text: string,
  who: Partial<Person>,
  base: string | null | undefined,
  { force = false, fallback }: SaveOptions = {},
): SaveAnswer {
  const data = Buffer.from(text);
  const check = () => {
    if (base === undefined || force) return;
    const theirs = settledRevision(file);
    if (clashes(theirs, base)) throw new Clash(theirs);
  };
  try {
    check();
    // And again at the last moment: another computer may save while the bytes go to the drive.
    const path = writeOut(file, data, fallback, check);
    return { ok: true, path, version: keepIfPossible(path, data, who) };
  } catch (error) {
    if (!(error instanceof Clash)) throw error;
    const path = writeOut(copyName(file, who), data, fallback);
    keepIfPossible(path, data, who);
    return { ok: true, conflict: true, path, theirs: error.theirs };
  }
}

/** Waits without giving way: no other request may come between the check and the write. */
function settledRevision(file: string): DiskRevision {
  let rev = revOf(file);
  for (let i = 0; i < RETRY.times && rev?.unreadable; i++) {
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, RETRY.ms);
    rev = revOf(file);
  }
  return rev;
}

function clashes(theirs: DiskRevision, base: string | null): boolean {
  if (!theirs) return !!base;
  return !theirs.missing && (!!theirs.unreadable || theirs.id !== base);
}

/** The design is safe on disk by now; a history that takes no more does not undo that. */
function keepIfPossible(file: string, data: Buffer, who: Partial<Person>): string | null {
  try {
    return keep(file, data, who.name);
  } catch (error) {
    console.warn(`The save of ${file} is not in its history:`, (error as Error).message);
    return null;
  }
}

function copyName(file: string, who: Partial<Person>): string {
  const design = basename(file).replace(/\.kelderon$/i, '');
  const first = safe(who.name?.trim().split(/\s+/)[0] || 'my');
  const named = (n: number) =>
    join(dirname(file), `${design} (${first}'s copy${n > 1 ? ` ${n}` : ''}).kelderon`);
  for (let n = 1; n <= MOST_COPIES; n++) if (!existsSync(named(n))) return named(n);
  return named(Date.now());
}
