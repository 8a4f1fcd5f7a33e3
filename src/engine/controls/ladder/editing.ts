// Changes of a ladder sheet that keep what the circuit means, and the tags that new devices are given.
import { COLS, cellKey, devicesOf, devicesOn, lineNo, nextTag } from '../project';
import type { ControlProject, LadderDevice, LadderSheet, Link } from '../types';
import { defaultsFor, typeOf } from './instructions';
import { wiringOf } from './wiring';

export const writesItsTag = ({ type }: LadderDevice): boolean => !!(typeOf(type).coil || typeOf(type).drive);

/** The coil that a new contact most likely belongs to. `recent` is the tag of the one placed last. */
export function lastCoil(project: ControlProject, recent: string, ...prefixes: string[]): string | undefined {
  if (prefixes.some(prefix => recent.startsWith(prefix))) return recent;
  const numbered = new RegExp(`^(${prefixes.join('|')})\\d+$`);
  return devicesOf(project).findLast(({ e }) => writesItsTag(e) && numbered.test(e.tag))?.e.tag;
}

export function defaultTag(project: ControlProject, type: string, recent = ''): string {
  const T = typeOf(type);
  const last = (...prefixes: string[]) => lastCoil(project, recent, ...prefixes);
  const next = () => nextTag(project, T.tag!);
  if (type === 'ffu' || type === 'lfu' || type === 'ctd') return last(T.tag!) ?? next();
  if (type === 'otu') return devicesOf(project).findLast(({ e }) => e.type === 'otl')?.e.tag ?? 'B1';
  if (type === 'res') return last('TR', 'CT') ?? 'TR1';
  if (type === 'ol') return /^M\d+$/.test(last('M') ?? '') ? `OL${last('M')!.slice(1)}` : next();
  if (T.contact) return T.timed ? (last('TR') ?? 'TR1') : (last('CR', 'M') ?? 'CR1');
  return T.tag ? next() : '';
}

export const newDevice = (project: ControlProject, type: string, recent = ''): LadderDevice => ({
  type,
  tag: defaultTag(project, type, recent),
  desc: '',
  ...(type === 'light' && { color: 'R' }),
  ...defaultsFor(type),
});

/** Outputs go to the last column; null for an input that was aimed there. */
export const columnFor = (type: string, c: number): number | null =>
  typeOf(type).kind === 'out' ? COLS - 1 : c < COLS - 1 ? c : null;

/**
 * Two inputs or two outputs change places. Each keeps its place in the order of the cells, by which addresses,
 * markers and the door are given out.
 */
export function moveDevice(sheet: LadderSheet, from: string, to: string): void {
  const { [from]: moved, [to]: other } = sheet.cells;
  const swaps = other && typeOf(other.type).kind === typeOf(moved.type).kind;
  sheet.cells = Object.fromEntries(
    Object.entries(sheet.cells).flatMap(([key, e]): [string, LadderDevice][] => {
      if (key === from) return [[to, e]];
      if (key === to) return swaps ? [[from, e]] : [];
      return [[key, e]];
    }),
  );
}

export const hasLink = (sheet: LadderSheet, { r, b }: Link): boolean =>
  sheet.links.some(link => link.r === r && link.b === b);

export function toggleLink(sheet: LadderSheet, { r, b }: Link): void {
  if (hasLink(sheet, { r, b })) sheet.links = sheet.links.filter(link => link.r !== r || link.b !== b);
  else sheet.links.push({ r, b });
}

function shiftLines(sheet: LadderSheet, from: number, by: 1 | -1): void {
  const to = (r: number) => (r < from ? r : r + by);
  sheet.cells = Object.fromEntries(devicesOn(sheet).map(({ r, c, e }) => [cellKey(to(r), c), e]));
  sheet.comments = Object.fromEntries(
    Object.entries(sheet.comments ?? {}).map(([r, text]) => [to(Number(r)), text]),
  );
  sheet.links = sheet.links.map(({ r, b }) => ({ r: to(r), b }));
}

/** Why no line can be inserted above line `r`. */
export function refuseInsert(sheet: LadderSheet, r: number): string | undefined {
  // An empty line between two branch wires is itself a wire, and would bridge the contacts between them.
  if (sheet.links.some(link => link.r === r - 1))
    return `Line ${lineNo(sheet, r)} is a branch of the rung above it. Insert the line above or below the whole rung.`;
  const last = sheet.rows - 1;
  if (wiringOf(sheet).spans[last] || sheet.comments?.[last])
    return `Line ${lineNo(sheet, last)} would be pushed off the sheet. Clear it, or add lines in Drawing Properties.`;
}

export const insertLine = (sheet: LadderSheet, r: number): void => shiftLines(sheet, r, 1);

export function deleteLine(sheet: LadderSheet, r: number): void {
  // A wire from above that ended on this line would otherwise end on the next rung.
  sheet.links = sheet.links.filter(
    link => link.r !== r && (link.r !== r - 1 || hasLink(sheet, { r, b: link.b })),
  );
  for (let c = 0; c < COLS; c++) delete sheet.cells[cellKey(r, c)];
  delete sheet.comments?.[r];
  shiftLines(sheet, r + 1, -1);
}

/** The first of `count` free lines with a free one above them; −1 when there are none. */
export function freeLines(sheet: LadderSheet, count: number): number {
  const { spans } = wiringOf(sheet);
  for (let r = 0; r + count <= sheet.rows; r++)
    if (!spans.slice(Math.max(0, r - 1), r + count).some(Boolean)) return r;
  return -1;
}
