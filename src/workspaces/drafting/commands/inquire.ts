// The commands that measure, show and set, and draw nothing.
import { boxOf } from '../../../base/box2';
import { roundTo, toDegrees } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { dist, normAng, sub } from '../../../base/vec2';
import { ang, polygon, rectangle } from '../../../engine/draft/curves';
import { dimPrims } from '../../../engine/draft/dimensions';
import { UNITS as UNIT_CODES } from '../../../engine/draft/document';
import { measure } from '../../../engine/draft/measure';
import { sizeOf } from '../../../engine/draft/strokes';
import type { Draft, DraftUnit, Shape } from '../../../engine/draft/types';
import type { DraftUI } from '../command-line';
import { need } from '../prompts';

/** Never "-0.0000". */
export const fixed = (value: number, decimals = 4): string => roundTo(value, decimals).toFixed(decimals);
/**
 * The remainder is taken after rounding, because rounding can push an angle just short of a full
 * turn up to 360: at two decimals 359.999° becomes 360 and then 0.00°.
 */
export const bearing = (from: Vec2, to: Vec2, decimals: number): string =>
  `${fixed(roundTo(toDegrees(normAng(ang(from, to))), decimals) % 360, decimals)}°`;

function tell(ui: DraftUI, message: string) {
  ui.echo(message);
  ui.hooks.toast(message);
}

export async function DIST(ui: DraftUI) {
  const a = await need(ui.point('DIST  Specify first point'));
  const b = await need(ui.pointFrom('Specify second point', a));
  const [dx, dy] = sub(b, a);
  tell(
    ui,
    `Distance = ${fixed(dist(a, b))},  angle = ${bearing(a, b, 2)},  ΔX = ${fixed(dx)},  ΔY = ${fixed(dy)}`,
  );
}

/**
 * Collects corners until Enter. It pushes into the array it was given, which must already hold the
 * first corner, as `base` and the preview build on it. Fewer than three corners enclose nothing,
 * so the answer is then null.
 */
async function corners(ui: DraftUI, pts: Vec2[]): Promise<Shape | null> {
  for (;;) {
    const next = await ui.point('Next corner (Enter when done)', {
      base: pts.at(-1),
      rubber: p => [polygon([...pts, p])],
    });
    if (!next) return pts.length > 2 ? polygon(pts) : null;
    pts.push(next);
  }
}

export async function AREA(ui: DraftUI) {
  ui.select([]);
  const answer = await need(ui.entityOrPoint('AREA  Select a closed shape, or click points around the area'));
  // A clicked point arrives as an array and starts a polygon that is only measured, not added to
  // the drawing. A picked entity is measured as it stands.
  const { area, length } = measure(
    Array.isArray(answer) ? await need(corners(ui, [answer])) : answer.e,
    ui.D,
  );
  tell(
    ui,
    area === null
      ? `Length = ${fixed(length)}  (the shape is not closed, so it has no area)`
      : `Area = ${fixed(area)},  perimeter = ${fixed(length)}`,
  );
}

function detail(e: Shape, D: Draft): string {
  const at = (p: Vec2) => p.map(value => fixed(value, 3)).join();
  if (e.t === 'circle') return `radius ${fixed(e.r)}`;
  if (e.t === 'line') return `from ${at(e.a)} to ${at(e.b)}`;
  if (e.t === 'text' || e.t === 'mtext') return `"${e.s.replaceAll('\n', ' / ')}" height ${e.h}`;
  if (e.t === 'insert') return `block ${e.name}`;
  return e.t === 'dim' ? dimPrims(e, D).label : '';
}

export async function LIST(ui: DraftUI) {
  const ents = await ui.selection('LIST  Select objects');
  // At most 40 objects get a row: with 45 selected, the hook receives 40 rows and the number 5. A
  // zero length is left blank but a zero area is printed, because only null means that a shape has
  // no area.
  const rows = ents.slice(0, 40).map(e => {
    const { length, area } = measure(e, ui.D);
    return [
      e.t.toUpperCase(),
      e.layer || '0',
      detail(e, ui.D),
      length ? fixed(length) : '',
      area === null ? '' : fixed(area),
    ];
  });
  ui.hooks.list(rows, ents.length - rows.length);
  ui.select([]);
}

export async function ZOOM(ui: DraftUI) {
  const a = await ui.point('ZOOM  Click one corner of a window, or', {
    keywords: ['Extents', 'All'],
    def: 'Extents',
  });
  // Only a clicked point is an array, so both keywords and a plain Enter end here with the whole
  // drawing in view.
  if (!Array.isArray(a)) return ui.zoomExtents();
  const box = boxOf([a, await need(ui.point('Opposite corner', { rubber: p => [rectangle(a, p)] }))]);
  // A window without width or height, as from two clicks on one spot, has no usable scale, so the
  // view stays as it was.
  if (Math.min(...sizeOf(box)) >= 1e-9) ui.fit(box, 1);
}

export const PAN = (ui: DraftUI) =>
  ui.echo('Hold the mouse wheel (or Alt + left button) and drag to pan. Roll the wheel to zoom.');

function step(ui: DraftUI, way: 'undo' | 'redo') {
  if (!ui[way]()) return ui.echo(`Nothing to ${way}`);
  // The step may have removed or replaced what was selected, so the selection is emptied before
  // the change is announced.
  ui.select([]);
  ui.hooks.changed();
}

export const UNDO = (ui: DraftUI) => step(ui, 'undo');
export const REDO = (ui: DraftUI) => step(ui, 'redo');

export async function UNITS(ui: DraftUI) {
  // Only the setting is handed over. No coordinate is converted here, so 100 stays 100 in the new
  // unit.
  ui.set({
    units: await ui.keyword('UNITS  Drawing units', Object.keys(UNIT_CODES) as DraftUnit[], ui.D.units),
  });
}

export async function LTSCALE(ui: DraftUI) {
  const ltscale = await ui.number('LTSCALE  Line type scale', ui.D.ltscale || 1, { plain: true });
  // Zero or a negative number leaves the old scale in place without a word.
  if (ltscale > 0) ui.set({ ltscale });
}

export async function PROPERTIES(ui: DraftUI) {
  if (!ui.selected().length)
    ui.select([(await need(ui.entity('PROPERTIES  Select an object', [] as Shape['t'][]))).e]);
  ui.hooks.properties(ui.selected());
}
