// New projects and sheets, and the ways to pick sheets and devices out of a project.
import { blankSheet } from './blank';
import type {
  ControlProject,
  ControlSheet,
  LadderDevice,
  LadderSheet,
  Motor,
  ProgramSheet,
  SheetKind,
  StSheet,
} from './types';

/** Cells on a line; outputs sit in the last. */
export const COLS = 8;
export const LIGHT_COLORS = { R: 'Red', G: 'Green', A: 'Amber', W: 'White', B: 'Blue' };
export const SELECTOR_POSITIONS = { L: 'Left', C: 'Centre', R: 'Right' };
export const TRANSFORMER = { on: true, tag: 'T1', va: 150, pri: '480', sec: '120' };
export const HEAT_OPTIONS = {
  ambient: 30,
  maxInside: 40,
  material: 'steel',
  mount: 'wall',
  depthIn: 8,
  units: 'F',
};

export const newSheet = (n = 1, start = 100, rows = 20): LadderSheet => ({
  ...blankSheet(`Sheet ${n}`),
  start,
  rows,
  comments: {},
  notes: '',
});

export const newSTSheet = (n = 1): StSheet => ({
  ...blankSheet(`ST ${n}`),
  kind: 'st',
  code: '(* Structured Text. Runs once every scan, top to bottom. *)\n',
});

export const newProject = (name = 'Control panel'): ControlProject => ({
  name,
  style: 'plc',
  railL: 'X1',
  railR: 'X2',
  voltage: '120 VAC',
  drawingNo: '',
  company: '',
  drawnBy: '',
  apart: [],
  sheets: [newSheet(1, 100)],
});

export const cellKey = (r: number, c: number): string => `${r}:${c}`;
export const lineNo = (sheet: { start: number }, r: number): number => sheet.start + r;

export const isLadder = (sheet: ControlSheet): sheet is LadderSheet => !sheet.kind || sheet.kind === 'ladder';
export const isProgram = (sheet: ControlSheet): sheet is ProgramSheet =>
  isLadder(sheet) || sheet.kind === 'st' || sheet.kind === 'fbd' || sheet.kind === 'sfc';

export const ladders = (project: ControlProject): LadderSheet[] => project.sheets.filter(isLadder);
export const programs = (project: ControlProject): ProgramSheet[] => project.sheets.filter(isProgram);
export const sheetsOf = <K extends SheetKind>(project: ControlProject, kind: K) =>
  project.sheets.filter(sheet => sheet.kind === kind) as Extract<ControlSheet, { kind?: K }>[];

export interface PlacedDevice {
  sheet: LadderSheet;
  r: number;
  c: number;
  line: number;
  e: LadderDevice;
}

/** In the order in which they were placed. */
export const devicesOn = (sheet: LadderSheet): PlacedDevice[] =>
  Object.entries(sheet.cells).map(([key, e]) => {
    const r = Number.parseInt(key, 10);
    return { sheet, r, c: Number(key.slice(key.indexOf(':') + 1)), line: lineNo(sheet, r), e };
  });

export const devicesOf = (project: ControlProject): PlacedDevice[] => ladders(project).flatMap(devicesOn);

export const hasTwoStarters = (motor: Pick<Motor, 'kind'>): boolean =>
  motor.kind === 'rev' || motor.kind === 'twospeed';
/** Empty where the circuit has none. */
export const secondStarter = (motor: Motor): string =>
  (!motor.vfd && hasTwoStarters(motor) && motor.starter2) || '';
/** Its high-speed winding has leads of its own. */
export const hasSixLeads = (motor: Motor): boolean => motor.kind === 'twospeed' && !!secondStarter(motor);
/** Each winding needs its own overload relay (NEC 430.32): OL1 guards LOW, OL1H guards HIGH. */
export const highOverload = (motor: Motor): string => (hasSixLeads(motor) && motor.ol ? `${motor.ol}H` : '');

export const motorTags = (project: ControlProject): string[] =>
  sheetsOf(project, 'power')
    .flatMap(sheet => sheet.motors)
    .flatMap(m => [m.tag, m.starter, m.starter2 ?? '', m.ol, m.disc, m.prot === 'none' ? '' : m.fuseTag])
    .filter(Boolean);

/** One above the highest number that follows the prefix; gaps are not used again. */
export function nextTag(project: ControlProject, prefix: string): string {
  let highest = 0;
  for (const tag of [...motorTags(project), ...devicesOf(project).map(({ e }) => e.tag)]) {
    const digits = tag.slice(prefix.length);
    if (tag.startsWith(prefix) && /^\d+$/.test(digits)) highest = Math.max(highest, Number(digits));
  }
  return prefix + (highest + 1);
}

/** Three lines from row `r0`: a sealed-in motor starter and its run light. */
export function sampleStartStop(project: ControlProject, sheet: LadderSheet, r0 = 0): void {
  const put = (r: number, c: number, device: LadderDevice) => (sheet.cells[cellKey(r0 + r, c)] = device);
  const m = nextTag(project, 'M');
  const ol = `OL${m.slice(1)}`;
  const taken = motorTags(project).includes(ol) || devicesOf(project).some(({ e }) => e.tag === ol);
  put(0, 0, { type: 'pbnc', tag: nextTag(project, 'PB'), desc: 'STOP' });
  put(0, 1, { type: 'pbno', tag: nextTag(project, 'PB'), desc: 'START' });
  put(1, 1, { type: 'no', tag: m, desc: 'SEAL-IN' });
  put(0, 3, { type: 'ol', tag: taken ? nextTag(project, 'OL') : ol, desc: 'OVERLOAD' });
  put(0, 7, { type: 'mcoil', tag: m, desc: 'MOTOR STARTER' });
  sheet.links.push({ r: r0, b: 1 }, { r: r0, b: 2 });
  sheet.comments ??= {};
  sheet.comments[r0] =
    `${m} motor start / stop. START pulls in ${m}; the ${m} contact seals it in until STOP is pressed or the overload trips.`;
  sheet.comments[r0 + 2] = `Run light: on while ${m} is pulled in.`;
  put(2, 0, { type: 'no', tag: m, desc: '' });
  put(2, 7, { type: 'light', tag: nextTag(project, 'PL'), desc: 'RUNNING', color: 'G' });
}
