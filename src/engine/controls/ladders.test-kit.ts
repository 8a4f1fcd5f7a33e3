// Ladder sheets written as text, and a simulator to run them in.
import {
  type ControlProject,
  type ControlSheet,
  defaultsFor,
  getBit,
  getNum,
  type LadderDevice,
  type LadderSheet,
  newProject,
  newSheet,
  newSimState,
  newSTSheet,
  simulate,
} from '.';

/** Cells are "row:column" to "type TAG" or a device; links are "row:boundary". */
export function ladder(
  cells: Record<string, string | Partial<LadderDevice>>,
  links = '',
  more: Partial<LadderSheet> = {},
): LadderSheet {
  const sheet = { ...newSheet(), ...more };
  for (const [key, cell] of Object.entries(cells)) {
    const given =
      typeof cell === 'string' ? { type: cell.split(' ')[0], tag: cell.split(' ')[1] ?? '' } : cell;
    sheet.cells[key] = { type: '', tag: '', ...defaultsFor(given.type!), ...given };
  }
  sheet.links = links
    .split(' ')
    .filter(Boolean)
    .map(link => ({ r: Number(link.split(':')[0]), b: Number(link.split(':')[1]) }));
  return sheet;
}

export const text = (code: string) => ({ ...newSTSheet(), code });
export const projectOf = (...sheets: ControlSheet[]): ControlProject => ({ ...newProject(), sheets });

export function running(project: ControlProject) {
  const st = newSimState();
  const scan = (inputs: Record<string, boolean | number> = {}) => {
    for (const [name, value] of Object.entries(inputs)) st.inputs.set(name, value);
    return simulate(project, st, 50);
  };
  /** What `tag` reads after each scan, with `input` as the digits say. */
  const trace = (input: string, digits: string, tag: string) =>
    [...digits].map(digit => scan({ [input]: digit === '1' }) && getNum(st, tag)).join('');
  return { st, scan, trace, bit: (tag: string) => getBit(st, tag), num: (tag: string) => getNum(st, tag) };
}
