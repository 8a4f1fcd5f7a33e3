// Files packed into one, as they are: nothing is compressed.

const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let c = byte;
  for (let bit = 0; bit < 8; bit++) c = c & 1 ? (c >>> 1) ^ 0xedb88320 : c >>> 1;
  return c;
});

export function crc32(bytes: Uint8Array): number {
  let c = 0xffffffff;
  for (let i = 0; i < bytes.length; i++) c = CRC_TABLE[(c ^ bytes[i]) & 0xff] ^ (c >>> 8);
  return ~c >>> 0;
}

/** Fields of a zip record, each with its size in bytes. */
function zipRecord(...fields: [value: number, size: 2 | 4][]): Uint8Array {
  const view = new DataView(new ArrayBuffer(fields.reduce((sum, [, size]) => sum + size, 0)));
  let at = 0;
  for (const [value, size] of fields) {
    if (size === 4) view.setUint32(at, value, true);
    else view.setUint16(at, value, true);
    at += size;
  }
  return new Uint8Array(view.buffer);
}

/** A zip archive of named texts or bytes, in their order. */
export function zip2(entries: [name: string, content: string | Uint8Array][]): Uint8Array {
  const encode = new TextEncoder();
  const files: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;
  for (const [title, content] of entries) {
    const name = encode.encode(title);
    const data = typeof content === 'string' ? encode.encode(content) : content;
    // Version 2.0, no flags, stored, no date, then what both headers tell of the file.
    const about: [number, 2 | 4][] = [
      [20, 2], [0, 2], [0, 2], [0, 2], [0, 2], [crc32(data), 4], [data.length, 4], [data.length, 4], [name.length, 2], [0, 2],
    ]; // biome-ignore format: in the order of the file
    files.push(zipRecord([0x04034b50, 4], ...about), name, data);
    const place: [number, 2 | 4][] = [[0, 2], [0, 2], [0, 2], [0, 4], [offset, 4]]; // biome-ignore format: short
    directory.push(zipRecord([0x02014b50, 4], [20, 2], ...about, ...place), name);
    offset += 30 + name.length + data.length;
  }
  const size = directory.reduce((sum, part) => sum + part.length, 0);
  const count = entries.length;
  const end = zipRecord(
    [0x06054b50, 4],
    [0, 2],
    [0, 2],
    [count, 2],
    [count, 2],
    [size, 4],
    [offset, 4],
    [0, 2],
  );
  return joinBytes([...files, ...directory, end]);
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
