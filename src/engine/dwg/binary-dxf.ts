// Binary DXF as the text form, so that one way of reading, with its repairs, serves both.

const SENTINEL = 22;

type Reader = [bytes: number, read: (view: DataView, at: number) => number | bigint];
// biome-ignore format: a table
const NUMBERS: [Reader, codes: [number, number][]][] = [
  [[8, (view, at) => view.getFloat64(at, true)], [[10, 59], [110, 149], [210, 239], [460, 469], [1010, 1059]]],
  [[2, (view, at) => view.getInt16(at, true)], [[60, 79], [170, 179], [270, 289], [370, 389], [400, 409], [1060, 1070]]],
  [[4, (view, at) => view.getInt32(at, true)], [[90, 99], [420, 429], [440, 459], [1071, 1071]]],
  [[8, (view, at) => view.getBigInt64(at, true)], [[160, 169]]],
  [[1, (view, at) => view.getUint8(at)], [[290, 299]]],
];

export const isBinaryDxf = (text: string): boolean => text.slice(0, SENTINEL).includes('Binary DXF\r\n\x1a');

/** One character for each byte, in and out. */
export function binaryAsText(raw: string, view: DataView): string {
  const lines: unknown[] = [];
  // Up to release 12 a group code is one byte, with 255 before the larger ones.
  const short = raw[SENTINEL + 1] !== '\0';
  for (let at = SENTINEL; at < raw.length && lines.at(-1) !== 'EOF'; ) {
    let code = short ? view.getUint8(at++) : 255;
    if (code === 255) [code, at] = [view.getUint16(at, true), at + 2];
    const number = NUMBERS.find(([, codes]) => codes.some(([low, high]) => code >= low && code <= high))?.[0];
    if (number) {
      lines.push(code, number[1](view, at));
      at += number[0];
    } else if ((code >= 310 && code <= 319) || code === 1004) {
      const chunk = raw.slice(at + 1, (at += 1 + view.getUint8(at)));
      lines.push(code, [...chunk].map(byte => byte.charCodeAt(0).toString(16).padStart(2, '0')).join(''));
    } else {
      const end = raw.indexOf('\0', at);
      if (end < 0) break;
      lines.push(code, raw.slice(at, end).replace(/[\r\n]/g, ' '));
      at = end + 1;
    }
  }
  return `${lines.join('\n')}\n`;
}
