// Files packed into one, as they are: nothing is compressed.
import { strToU8, type Zippable, zipSync } from 'fflate';

/** The earliest day that an archive can name, so that the same files give the same bytes. */
const UNDATED = new Date(1980, 0, 1);

/** A zip archive of named texts or bytes, in their order. */
export function zip2(entries: [name: string, content: string | Uint8Array][], mtime = UNDATED): Uint8Array {
  const files: Zippable = {};
  for (const [name, content] of entries)
    files[name] = typeof content === 'string' ? strToU8(content) : content;
  return zipSync(files, { level: 0, mtime });
}

export function joinBytes(parts: Uint8Array[]): Uint8Array {
  const all = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}
