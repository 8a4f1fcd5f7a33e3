// Readies the bytes of a file for the library's readers. In one that was cut short they would look for
// the rest for ever.
import { fromBase64, toBase64 } from '../../base/base64';
import { binaryAsText, isBinaryDxf } from './binary-dxf';
import { escaped } from './codes';

const latin1 = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes);
/** One character for each byte, which no decoder gives: they all move some of the codes from 128 to 159. */
const rawOf = (bytes: Uint8Array) => atob(toBase64(bytes));
const bytesOf = (raw: string) => fromBase64(btoa(raw));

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
function keepBlanks(lines: string[]): void {
  const isChunk = (i: number) => lines[i - 1]?.trim() === '3' && lines[i].length > 200;
  for (let i = 1; i < lines.length; i += 2)
    if (isChunk(i) || isChunk(i - 2)) lines[i] = lines[i].replace(/^ | $/g, '\\U+0020');
}

/** In an elliptic edge of a hatch the reader takes the centre's X for the axis's, so that stands there first. */
function keepEllipseAxes(lines: string[]): void {
  let inHatch = false;
  for (let i = 0; i + 9 < lines.length; i += 2) {
    if (lines[i].trim() === '0') inHatch = lines[i + 1].trim() === 'HATCH';
    if (!inHatch || [0, 1, 2, 4, 6, 8].map(k => lines[i + k].trim()).join() !== '72,3,10,20,11,21') continue;
    const [cx, cy, mx, my] = [3, 5, 7, 9].map(k => lines[i + k]);
    lines.splice(i + 2, 8, '10', mx, '21', my, '10', cx, '20', cy);
  }
}

/** The reader loses the point at which the lines of a multileader meet, so each line gets it as its last. */
function keepLeaderEnds(lines: string[]): void {
  let meeting: string[] = [];
  let inRoot = false;
  for (let i = 0; i + 3 < lines.length; i += 2) {
    const [code, value] = [lines[i].trim(), lines[i + 1].trim()];
    if (code === '302' && value === 'LEADER{') [inRoot, meeting] = [true, []];
    else if (code === '10' && inRoot) meeting = lines.slice(i, i + 4);
    else if (code === '304') inRoot = false;
    else if (code === '303' || code === '0') [inRoot, meeting] = [false, []];
    else if (code === '305' && value === '}') {
      lines.splice(i, 0, ...meeting);
      i += meeting.length;
    }
  }
}

function mended(text: string): string {
  const lines = text.split(/\r?\n/);
  keepBlanks(lines);
  keepEllipseAxes(lines);
  keepLeaderEnds(lines);
  return lines.join('\n');
}

/** The reader follows $DWGCODEPAGE even in a file that is UTF-8; codes mean the same on every page. */
export function wholeDxf(data: Uint8Array | string): Uint8Array {
  const text = typeof data === 'string' ? data : new TextDecoder().decode(data);
  if (!text.slice(-4096).includes('EOF')) throw new Error('The file is not whole');
  if (typeof data !== 'string' && isBinaryDxf(text))
    return wholeDxf(
      bytesOf(binaryAsText(rawOf(data), new DataView(data.buffer, data.byteOffset, data.length))),
    );
  // In a code page: byte for byte.
  if (typeof data !== 'string' && text.includes('\ufffd')) return bytesOf(mended(rawOf(data)));
  return new TextEncoder().encode(escaped(mended(text), /[\u0080-\uffff]/g));
}
