// The small picture inside each design file, kept for as long as the file stays the same.
import type { Stats } from 'node:fs';
import { open, readFile } from 'node:fs/promises';

/** The program writes the picture last, so that of a large design only the end is read. */
const END = 130_000;
const LAST_FIELD = /\n "thumb": "([^"\\]+)"\n\}\s*$/;

const kept = new Map<string, { mtime: number; size: number; thumb: string | null }>();

export async function thumbOf(path: string, { mtimeMs: mtime, size }: Stats): Promise<string | null> {
  const known = kept.get(path);
  if (known?.mtime === mtime && known.size === size) return known.thumb;
  let thumb: string | null = null;
  try {
    thumb = LAST_FIELD.exec(await endOf(path, size))?.[1] ?? JSON.parse(await readFile(path, 'utf8'))?.thumb;
  } catch {
    // Damaged, or not ours to read: listed without a picture.
  }
  thumb = (typeof thumb === 'string' && thumb) || null;
  kept.set(path, { mtime, size, thumb });
  return thumb;
}

async function endOf(path: string, size: number): Promise<string> {
  const file = await open(path);
  try {
    const end = Buffer.alloc(Math.min(size, END));
    await file.read(end, 0, end.length, size - end.length);
    return end.toString('latin1');
  } finally {
    await file.close();
  }
}
