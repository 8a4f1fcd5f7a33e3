// The parts packed onto DIN rails, in the smallest enclosure that holds them. Millimetres, from the
// top left corner of the back panel.
import { clamp } from '../../../base/numbers';
import { type ControlProject, type LayoutSheet, sheetsOf } from '../../controls';
import { FIGURES, figure, partFor } from './catalog';
import { FP, type LayoutPart, layoutPart, layoutParts } from './parts';

type Enclosure = readonly [key: string, width: number, height: number];

/** Named by width and height in inches. */
export const ENCLOSURES: readonly Enclosure[] = [
  ['16x12', 406, 305],
  ['20x16', 508, 406],
  ['24x20', 610, 508],
  ['30x24', 762, 610],
  ['36x30', 914, 762],
  ['42x36', 1067, 914],
  ['48x36', 1219, 914],
  ['60x36', 1524, 914],
];

/** Between the enclosure's wall and the back panel. */
export const RIM = 25;
export const DUCT = 40;
export const GAP = 8;
const EDGE = DUCT + GAP;

export const inches = (mm: number): number => Math.round(mm / 25.4);

export interface PlacedPart extends LayoutPart {
  x: number;
  y: number;
  /** Under this the sheet keeps the place that it was dragged to. */
  key: string;
  pn?: string;
  moved?: boolean;
}

export interface LayoutRow {
  items: PlacedPart[];
  used: number;
  h: number;
  y: number;
}

export interface BackplateLayout {
  key: string;
  W: number;
  H: number;
  enclosure: [width: number, height: number];
  rows: LayoutRow[];
  parts: PlacedPart[];
  fits: boolean;
  needH: number;
  /** Length of rail in a row. */
  usable: number;
}

function packed(parts: LayoutPart[], usable: number): LayoutRow[] {
  const rows: LayoutRow[] = [];
  for (const part of parts) {
    if (!rows.length || rows.at(-1)!.used + GAP + part.w > usable)
      rows.push({ items: [], used: -GAP, h: 0, y: 0 });
    const row = rows.at(-1)!;
    row.items.push({ ...part, x: EDGE + row.used + GAP, y: 0, key: part.tag });
    row.used += GAP + part.w;
    row.h = Math.max(row.h, part.h);
  }
  return rows;
}

/** Whole terminals only, so that the rows add up to the strip. */
function strips(terminals: number, usable: number): LayoutRow[] {
  const [pitch] = FP.tb;
  const most = Math.floor(usable / pitch);
  return Array.from({ length: Math.ceil(terminals / most) }, (_, i) => {
    const n = Math.min(most, terminals - i * most);
    return packed([{ ...layoutPart('TB1', 'tb', `${n} terminals`), w: n * pitch }], usable)[0];
  });
}

function tryEnclosure(
  [key, width, height]: Enclosure,
  parts: LayoutPart[],
  terminals: number,
): BackplateLayout {
  const [W, H] = [width - 2 * RIM, height - 2 * RIM];
  const usable = W - 2 * EDGE;
  const inGroup = (group: string) =>
    packed(
      parts.filter(part => part.group === group),
      usable,
    );
  const rows = [...inGroup('power'), ...inGroup('control'), ...strips(terminals, usable)];
  let needH = 0;
  for (const row of rows) {
    row.y = needH + EDGE;
    needH = row.y + row.h + GAP;
    for (const item of row.items) {
      item.y = row.y + (row.h - item.h) / 2;
      if (item.kind === 'tb') item.key = `TB1:${row.y}`;
    }
  }
  const fits = needH <= H && rows.every(row => row.used <= usable + 1e-9);
  return {
    key,
    W,
    H,
    enclosure: [width, height],
    rows,
    parts: rows.flatMap(row => row.items),
    fits,
    needH,
    usable,
  };
}

function candidates(encKey: string, sheet?: LayoutSheet): readonly Enclosure[] {
  if (encKey === 'auto') return ENCLOSURES;
  if (encKey !== 'custom' || !sheet)
    return [ENCLOSURES.find(([key]) => key === encKey) ?? ENCLOSURES.at(-1)!];
  const [w, h] = [Math.max(200, sheet.encW || 610), Math.max(200, sheet.encH || 508)];
  return [[`${inches(w)}x${inches(h)} (custom)`, w, h]];
}

function sized(project: ControlProject, part: LayoutPart): LayoutPart & { pn?: string } {
  const chosen = partFor(project, part.tag);
  const [w, h] = [figure(chosen?.w, FIGURES.w), figure(chosen?.h, FIGURES.h)];
  return w && h ? { ...part, w, h, pn: chosen!.pn } : part;
}

const onPanel = ({ W, H }: BackplateLayout, { w, h }: LayoutPart, x: number, y: number) => ({
  x: clamp(x, 0, W - w),
  y: clamp(y, 0, H - h),
});

export function arrangeLayout(
  project: ControlProject,
  encKey = 'auto',
  sheet?: LayoutSheet,
): BackplateLayout {
  const { parts, terminals } = layoutParts(project);
  const real = parts.map(part => sized(project, part));
  const trials = candidates(encKey || 'auto', sheet).map(enclosure =>
    tryEnclosure(enclosure, real, terminals),
  );
  const layout = trials.find(trial => trial.fits) ?? trials.at(-1)!;
  const places = new Map(Object.entries(sheet?.place ?? {}));
  for (const part of layout.parts) {
    const place = places.get(part.key);
    // The enclosure may have become smaller since the part was put there.
    if (place) Object.assign(part, onPanel(layout, part, place.x, place.y), { moved: true });
  }
  return layout;
}

/** By touching rails and rounding; more is a part under another. */
const TOUCH = 0.5;

/** Parts that lie on each other, as one does that was dragged before another came to the panel. */
export function piledParts({ parts }: BackplateLayout): [PlacedPart, PlacedPart][] {
  const meet = (a: PlacedPart, b: PlacedPart) =>
    Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x) > TOUCH &&
    Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y) > TOUCH;
  return parts.flatMap((a, i) =>
    parts.slice(i + 1).flatMap((b): [PlacedPart, PlacedPart][] => (meet(a, b) ? [[a, b]] : [])),
  );
}

export const piledText = (pairs: [PlacedPart, PlacedPart][]): string =>
  `${pairs.map(([a, b]) => `${a.tag} and ${b.tag}`).join(', ')} lie on each other: drag one aside`;

/** For the check of the drawings. */
export const layoutIssues = (project: ControlProject): { msg: string; sheet: string }[] =>
  sheetsOf(project, 'layout').flatMap(sheet => {
    const piled = piledParts(arrangeLayout(project, sheet.enc, sheet));
    return piled.length ? [{ msg: `${sheet.name}: ${piledText(piled)}`, sheet: sheet.id }] : [];
  });

/** The one that is drawn last, where several lie on each other. */
export const partAt = (layout: BackplateLayout, x: number, y: number): PlacedPart | undefined =>
  layout.parts.findLast(part => x >= part.x && x <= part.x + part.w && y >= part.y && y <= part.y + part.h);

/** Where a part lands whose corner is dragged to (x, y): on a rail that is near, else on a grid of 5 mm. */
export function dropPlace(
  layout: BackplateLayout,
  part: LayoutPart,
  x: number,
  y: number,
): { x: number; y: number } {
  const onGrid = (mm: number) => Math.round(mm / 5) * 5;
  const nearest = layout.rows
    .map(row => row.y + (row.h - part.h) / 2)
    .reduce((best, top) => (Math.abs(top - y) < Math.abs(best - y) ? top : best));
  return onPanel(layout, part, onGrid(x), Math.abs(nearest - y) < 60 ? nearest : onGrid(y));
}
