// Every save of a design, kept byte for byte under its time and the name of who saved.
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { type HistoryVersion, KEEP } from '../../contract/share';
import { writeOut } from '../fileout';
import { historyFolder, makeStore, namesIn, remove, safe } from './folder';

const KEEP_MIN = 3;
const KEEP_BYTES = 300 * 1024 * 1024;
const KEPT_NAME = /^((\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)-(\d{3}Z)__(.+))\.kelderon$/i;

type Kept = HistoryVersion & { path: string };

/** Newest first. */
export function versions(file: string): Kept[] {
  const folder = historyFolder(file);
  return namesIn(folder)
    .flatMap(name => describe(folder, name) ?? [])
    .sort((a, b) => b.at - a.at || (a.id < b.id ? 1 : -1));
}

function describe(folder: string, name: string): Kept | null {
  const [, id, hour, minute, second, rest, by] = KEPT_NAME.exec(name) ?? [];
  const at = Date.parse(`${hour}:${minute}:${second}.${rest}`);
  if (Number.isNaN(at)) return null;
  const path = join(folder, name);
  try {
    return { id, by, at, size: statSync(path).size, path };
  } catch {
    return null; // pruned meanwhile by another computer
  }
}

/** The id is only looked up, never made part of a path. */
export function readVersion(file: string, id: string): string {
  const version = versions(file).find(one => one.id === id);
  if (!version) throw new Error('That version is no longer in the history');
  return readFileSync(version.path, 'utf8');
}

/** Answers the id of the kept copy. */
export function keep(file: string, data: Buffer, by: string | undefined): string {
  const [newest] = versions(file);
  if (newest?.size === data.length && data.equals(readFileSync(newest.path))) return newest.id;
  // Clocks differ from one computer to the next; the order of the saves must hold all the same.
  const at = Math.max(Date.now(), (newest?.at ?? 0) + 1);
  const id = `${new Date(at).toISOString().replace(/[:.]/g, '-')}__${safe(by)}`;
  makeStore(file);
  writeOut(join(historyFolder(file), `${id}.kelderon`), data);
  prune(file);
  return id;
}

function prune(file: string): void {
  let total = 0;
  for (const [i, { size, path }] of versions(file).entries()) {
    total += size;
    if (i >= KEEP_MIN && (i >= KEEP || total > KEEP_BYTES)) remove(path);
  }
}
