// Readies the bytes of a DWG file for the library's reader. In one that was cut short it would look for
// the rest for ever.

const latin1 = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes);

/** How far the header says that the file reaches, at least. */
function promisedLength(bytes: Uint8Array, version: string): number {
  const view = new DataView(bytes.buffer);
  if (version === 'AC1014' || version === 'AC1015') {
    // Records of section number, place and size.
    const sections = Array.from({ length: Math.min(view.getUint32(0x15, true), 6) }, (_, i) => 0x19 + 9 * i);
    return Math.max(...sections.map(at => view.getUint32(at + 1, true) + view.getUint32(at + 5, true)));
  }
  if (version < 'AC1018' || version === 'AC1021') return 0;
  // This part of the header is masked by a fixed sequence. The map of pages is the last page.
  let seed = 1;
  const header = bytes
    .slice(0x80, 0xec)
    .map(byte => byte ^ ((seed = Math.imul(seed, 0x343fd) + 0x269ec3) >> 16));
  const map = new DataView(header.buffer).getUint32(0x54, true) + 0x100;
  return map + 20 + (map + 20 > bytes.length ? 0 : view.getUint32(map + 8, true));
}

export function wholeDwg(data: Uint8Array): ArrayBuffer {
  const bytes = new Uint8Array(data);
  const version = latin1(bytes.subarray(0, 6));
  if (!/^AC\d/.test(version)) throw new Error('This is no DWG file');
  if (bytes.length < Math.max(0x100, promisedLength(bytes, version)))
    throw new Error('The file is not whole');
  return bytes.buffer;
}
