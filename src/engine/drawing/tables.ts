// The rows of the parts list, the hole table and the bend table, and where balloons go.
import { csvCell } from '../../base/csv';
import { addTo } from '../../base/maps';
import type { Vec2 } from '../../base/vec';
import { add, mid } from '../../base/vec2';
import type { RecognizedHole } from '../cam/types';
import type { FlatBend } from './flat';
import { fmt2, unitFactor } from './measure';
import { letterAt, newId, SCALES, scaleValue } from './record';
import type { Sheet } from './sheet';
import type { Drawing, DrawingNote, DrawingView } from './types';
import { baseView } from './views';

export interface PartsRow {
  item: number;
  name: string;
  qty: number;
  material: string;
  desc: string;
}

export function partsCSV(rows: PartsRow[]): string {
  const lines = rows.map(({ item, name, qty, material, desc }) =>
    [item, name, qty, material, desc].map(csvCell).join(),
  );
  return ['Item,Part Name,Qty,Material,Description', ...lines, ''].join('\r\n');
}

export function partsList({ sheet }: Drawing, rows: PartsRow[]): DrawingNote {
  const lines = rows.map(({ item, name, qty, material }) => [item, name, qty, material].join('  '));
  const text = ['ITEM  PART  QTY  MATERIAL', ...lines].join('\n');
  return { id: newId(), kind: 'text', x: sheet.w - 190, y: sheet.h - 30, text, size: 3 };
}

type TableUnit = 'mm' | 'in';

/** Measured from `corner`; holes of one size and depth share a letter. */
export function holeRows(holes: RecognizedHole[], corner: Vec2, unit: TableUnit): string[][] {
  const shown = (mm: number) => fmt2(mm * unitFactor(unit), unit === 'in' ? 4 : 2);
  const depth = ({ top, bottom }: RecognizedHole) => top - bottom;
  const by = (a: number, b: number) => (Math.abs(a - b) < 5e-4 ? 0 : a - b);
  const groups = new Map<string, RecognizedHole[]>();
  for (const hole of holes.toSorted((a, b) => by(b.dia, a.dia) || depth(b) - depth(a)))
    addTo(groups, `${hole.dia.toFixed(3)}|${hole.through ? 'T' : depth(hole).toFixed(2)}`, hole);
  const rows = [...groups.values()].flatMap((group, g) =>
    group
      .sort((a, b) => by(a.x, b.x) || a.y - b.y)
      .map((hole, i) => [
        `${letterAt(g)}${i + 1}`,
        shown(hole.x - corner[0]),
        shown(hole.y - corner[1]),
        `Ø${shown(hole.dia)}`,
        hole.through ? 'THRU' : shown(depth(hole)),
      ]),
  );
  return [['Hole', ...['X', 'Y', 'Size', 'Depth'].map(name => `${name} (${unit})`)], ...rows];
}

export function bendRows(bends: FlatBend[], unit: TableUnit): string[][] {
  const shown = (mm: number) => fmt2(mm * unitFactor(unit), 3);
  return [
    ['Bend', 'Direction', 'Angle', `Inner radius (${unit})`, `Bend allowance (${unit})`],
    ...bends.map(({ up, angle, R, allowance }, i) => [
      `${i + 1}`,
      up ? 'UP' : 'DOWN',
      `${angle.toFixed(1)}°`,
      shown(R),
      allowance ? shown(allowance) : '',
    ]),
  ];
}

export const bendLabels = (sheet: Sheet, v: DrawingView): DrawingNote[] =>
  (sheet.geom(v).bendLines ?? []).map(({ a, b, up, angle, R }, i) => {
    const [x, y] = add(sheet.toSheet(v, mid(a, b)), [2, 2]);
    const text = `B${i + 1} ${up ? 'UP' : 'DOWN'} ${Math.round(angle)}° R${fmt2(R * unitFactor(sheet.d.units))}`;
    return { id: newId(), kind: 'text', view: v.id, x, y, size: 2.5, text };
  });

export function renumberBalloons({ notes }: Drawing): void {
  const balloons = notes.filter(note => note.kind === 'balloon').sort((a, b) => a.x - b.x || b.y - a.y);
  for (const [i, balloon] of balloons.entries()) balloon.n = i + 1;
}

/** Gives the drawing an isometric view, at the largest scale that leaves room around it. */
export function addExplodedView(sheet: Sheet): DrawingView {
  const { d } = sheet;
  const { w, h } = d.sheet;
  const view = {
    ...baseView(sheet, { dir: 'iso', style: 'visible', x: 0.42 * w, y: 0.55 * h }),
    label: 'EXPLODED VIEW',
  };
  const [x0, y0, x1, y1] = sheet.geom(view).bbox;
  d.scale =
    SCALES.find(scale => scaleValue(scale) * Math.max((x1 - x0) / w, (y1 - y0) / h) <= 0.62) ?? '1:100';
  d.views.push(view);
  return view;
}

const PITCH = 10;
/** Clear of the title block. */
const LOWEST = 58;

/** In columns beside the view, each balloon as near to the height of its part as the one above lets it. */
export function balloonsFor(sheet: Sheet, v: DrawingView): DrawingNote[] {
  const parts = sheet
    .bodies(v)
    .map(({ key, item }) => ({ key, item, p: sheet.partAt(v, key)! }))
    .sort((a, b) => b.p[1] - a.p[1]);
  const top = sheet.d.sheet.h - 16;
  const columns = Math.ceil(parts.length / (Math.floor((top - LOWEST) / PITCH) + 1));
  return Array.from({ length: columns }, (_, column) => {
    const x = sheet.viewBounds(v).x1 + 14 + 12 * column;
    let y = top + PITCH;
    return parts
      .filter((_, i) => i % columns === column)
      .map(({ key, item, p }, i, all): DrawingNote => {
        y = Math.min(y - PITCH, Math.max(p[1], LOWEST + PITCH * (all.length - 1 - i)));
        return {
          id: newId(),
          kind: 'balloon',
          view: v.id,
          at: sheet.fromSheet(v, p),
          body: key,
          x,
          y,
          n: item,
          r: 4,
        };
      });
  }).flat();
}
