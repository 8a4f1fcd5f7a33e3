// The designs that the home screen lists: those of the project folder, and those opened or saved lately.
import { holdsText } from '../../base/names';
import type { FileEntry } from '../../../contract/bridge';
import { dataRoot } from '../document/write';
import { readJson, writeStore } from '../shell/store';
import type { HomeState } from './state';

export interface RecentEntry {
  path: string;
  /** Milliseconds since 1970. */
  opened: number;
}
export type HomeFile = FileEntry & { opened?: number };

const KEPT = 40;
/** Searching and sorting within this time do not ask the host again. */
const FRESH_MS = 3000;

export function recentList(): RecentEntry[] {
  const stored = readJson('recent');
  return Array.isArray(stored)
    ? stored.filter(entry => typeof entry?.path === 'string' && Number.isFinite(entry.opened))
    : [];
}

export function rememberFile(path: string): void {
  if (!path) return;
  const others = recentList().filter(entry => entry.path !== path);
  writeStore('recent', JSON.stringify([{ path, opened: Date.now() }, ...others].slice(0, KEPT)));
}

/** A folder or file that cannot be read is left out. */
async function homeFiles(): Promise<HomeFile[]> {
  const host = globalThis.kelderonHost;
  if (!host) return [];
  const listing = await dataRoot()
    .then(root => host.listDir(root!))
    .catch(() => null);
  const files = new Map<string, HomeFile>(listing?.files.map(file => [file.path, file]));
  const recent = recentList().map(async ({ path, opened }) => {
    const file = files.get(path) ?? (await host.fileInfo(path).catch(() => null));
    return file && { ...file, opened };
  });
  for (const file of await Promise.all(recent)) if (file) files.set(file.path, file);
  return [...files.values()];
}

let listing: { at: number; files: Promise<HomeFile[]> } | null = null;

export function forgetListing(): void {
  listing = null;
}

export function listedFiles(): Promise<HomeFile[]> {
  if (listing && Date.now() - listing.at < FRESH_MS) return listing.files;
  const made = { at: Infinity, files: homeFiles().finally(() => (made.at = Date.now())) };
  listing = made;
  return made.files;
}

export const lastUsed = (file: HomeFile): number => file.opened ?? file.mtime;

const ORDERS: Record<HomeState['sort'], (a: HomeFile, b: HomeFile) => number> = {
  opened: (a, b) => lastUsed(b) - lastUsed(a),
  modified: (a, b) => b.mtime - a.mtime,
  name: (a, b) => a.name.localeCompare(b.name),
};

export function chooseFiles(
  files: HomeFile[],
  { q, sort, desc }: Pick<HomeState, 'q' | 'sort' | 'desc'>,
): HomeFile[] {
  const found = files.filter(file => holdsText(file.name, q)).sort(ORDERS[sort]);
  return desc ? found : found.reverse();
}
