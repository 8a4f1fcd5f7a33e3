// Readies the bytes of a file for the library's readers. In one that was cut short they would look for
// the rest for ever.
import { escaped } from './codes';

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

/** The reader trims each line, and so joins two words where a long text is cut into groups between them. */
function keepBlanks(text: string): string {
  const lines = text.split(/\r?\n/);
  const isChunk = (i: number) => lines[i - 1]?.trim() === '3' && lines[i].length > 200;
  for (let i = 1; i < lines.length; i += 2)
    if (isChunk(i) || isChunk(i - 2)) lines[i] = lines[i].replace(/^ | $/g, '\\U+0020');
  return lines.join('\n');
}

/** The reader follows $DWGCODEPAGE even in a file that is UTF-8; codes mean the same on every page. */
export function wholeDxf(data: Uint8Array | string): Uint8Array {
  const text = typeof data === 'string' ? data : new TextDecoder().decode(data);
  if (!text.slice(-4096).includes('EOF')) throw new Error('The file is not whole');
  const binaryOrCodePage = text.includes('Binary DXF\r\n\x1a') || text.includes('\ufffd');
  if (typeof data !== 'string' && binaryOrCodePage) return data;
  return new TextEncoder().encode(escaped(keepBlanks(text), /[\u0080-\uffff]/g));
}
