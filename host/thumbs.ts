// The small picture inside each design file. Reading it costs parsing the whole file, so it is kept
// for as long as the file stays the same.
import type { Stats } from 'node:fs';
import { readFile } from 'node:fs/promises';

const kept = new Map<string, { mtime: number; size: number; thumb: string | null }>();

export async function thumbOf(path: string, { mtimeMs: mtime, size }: Stats): Promise<string | null> {
  const known = kept.get(path);
  if (known?.mtime === mtime && known.size === size) return known.thumb;
  let thumb: string | null;
  try {
    const found = JSON.parse(await readFile(path, 'utf8'))?.thumb;
    thumb = (typeof found === 'string' && found) || null;
  } catch {
    thumb = null;
  }
  kept.set(path, { mtime, size, thumb });
  return thumb;
}
