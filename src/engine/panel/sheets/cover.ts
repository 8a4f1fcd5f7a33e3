// The cover of a set of drawings: its particulars, the index of sheets, and the revisions.
import { type ControlProject, type ControlSheet, type CoverSheet, isLadder } from '../../controls';
import { BOLD, END, MIDDLE, sizeWithin, text } from '../lettering';
import { line, stroked } from '../../../base/svg';
import { framed, type Inks, inksOf, SHEET_W } from './frame';

const KINDS = new Map(
  Object.entries({
    power: 'Power — motor circuits',
    io: 'PLC I/O',
    layout: 'Panel layout',
    cover: 'Cover sheet',
    st: 'Structured Text',
    fbd: 'Function block diagram',
    sfc: 'Sequential function chart',
    hmi: 'Operator screen',
    machine: 'Virtual machine',
  }),
);

function described(sheet: ControlSheet): string {
  if (!isLadder(sheet)) return KINDS.get(sheet.kind) ?? '';
  return `Ladder — ${sheet.routine ? 'subroutine' : `lines ${sheet.start}–${sheet.start + sheet.rows - 1}`}`;
}

/** Letters up to Z, then the count. */
export function nextRevision({ revisions = [] }: ControlProject): string {
  const last = revisions.at(-1)?.rev;
  if (last === undefined) return 'A';
  return /^[A-Y]$/.test(last) ? String.fromCharCode(last.charCodeAt(0) + 1) : String(revisions.length + 1);
}

/** It grows where a list would run off the paper or under the title block. */
export const coverHeight = ({ sheets, revisions = [] }: ControlProject): number =>
  Math.max(620, 300 + 16 * sheets.length, 384 + 16 * revisions.length);

function particulars(project: ControlProject, { ink, soft }: Inks): string[] {
  return Object.entries({
    Company: project.company,
    'Drawing no.': project.drawingNo,
    'Drawn by': project.drawnBy,
    'Control voltage': project.voltage,
    'Current revision': project.revisions?.at(-1)?.rev,
  }).map(
    ([name, value], i) =>
      text(60, 150 + 18 * i, name, 11, soft) + text(190, 150 + 18 * i, value || '—', 11, ink, BOLD),
  );
}

const listHead = (title: string, x: number, ink: string) =>
  text(x, 270, title, 12, ink, BOLD) + line(x, 276, x + 306, 276, stroked(ink));

function index({ sheets }: ControlProject, { ink, soft }: Inks): string[] {
  const lines = sheets.flatMap((sheet, i) => {
    const y = 294 + 16 * i;
    return [
      text(60, y, i + 1, 10, ink, BOLD),
      text(84, y, sheet.name, sizeWithin(170, sheet.name, 10), ink),
      text(SHEET_W / 2 - 20, y, described(sheet), 9, soft, END),
    ];
  });
  return [listHead('SHEET INDEX', 60, ink), ...lines];
}

function revisionList({ revisions }: ControlProject, { ink, soft }: Inks): string[] {
  const x = SHEET_W / 2 + 20;
  const row = (y: number, [rev, date, desc, by]: string[], size: number, fill: string) =>
    text(x, y, rev, size, fill, BOLD) +
    text(x + 34, y, date, size, fill) +
    text(x + 104, y, desc, sizeWithin(156, desc, size), fill) +
    text(x + 306, y, by, sizeWithin(42, by, size), fill, END);
  const rows = revisions?.length
    ? revisions.map(({ rev, date, desc, by }) => [rev, date, desc.slice(0, 34), by])
    : [['—', '', 'No revisions yet (Revisions… adds one)', '']];
  return [
    listHead('REVISIONS', x, ink),
    row(292, ['REV', 'DATE', 'DESCRIPTION', 'BY'], 9, soft),
    ...rows.map((cells, i) => row(310 + 16 * i, cells, 9.5, ink)),
  ];
}

export function coverSVG(project: ControlProject, sheet: CoverSheet, print = false): string {
  const inks = inksOf(print);
  return framed(
    project,
    sheet,
    coverHeight(project),
    inks,
    text(
      SHEET_W / 2,
      80,
      project.name,
      sizeWithin(SHEET_W - 60, project.name, 26, true),
      inks.ink,
      BOLD,
      MIDDLE,
    ),
    text(SHEET_W / 2, 104, 'ELECTRICAL CONTROL DRAWINGS', 13, inks.soft, MIDDLE),
    particulars(project, inks),
    index(project, inks),
    revisionList(project, inks),
  );
}
