// The commands that move, copy and remove what is selected.
import { boxOf } from '../../../base/box2';
import { roundTo, toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { dist, sub } from '../../../base/vec2';
import { ang, rectangle } from '../../../engine/draft/curves';
import { stretch } from '../../../engine/draft/grips';
import { type Matrix, mirrorM, moveM, rotM, scaleM } from '../../../engine/draft/matrix';
import { sizeOf } from '../../../engine/draft/strokes';
import type { DraftEntity } from '../../../engine/draft/types';
import type { DraftUI } from '../command-line';
import { need } from '../prompts';
import { same } from './draw';

const MOST_COPIES = 10_000;
const PLAIN = { plain: true };

/**
 * The objects come before the base point, as the previews of the callers need both.
 */
async function withBase(ui: DraftUI, name: string) {
  const ents = await ui.selection(`${name}  Select objects`);
  return { ents, base: await need(ui.point('Specify base point')) };
}

/**
 * With copy true the originals stay and transformed copies are added; otherwise the originals
 * themselves change. The selection is cleared in both cases.
 */
function apply(ui: DraftUI, ents: DraftEntity[], M: Matrix, copy = false) {
  ui.move(ents, M, copy);
  ui.select([]);
}

export async function ERASE(ui: DraftUI) {
  const ents = await ui.selection('ERASE  Select objects');
  ui.del(ents);
  ui.select([]);
  ui.echo(`${ents.length} erased`);
}

async function shift(ui: DraftUI, text: string, ents: DraftEntity[], base: Vec2) {
  // The same function feeds the preview and the result. It measures from base: base (10, 5) and
  // point (14, 5) move by (4, 0).
  const to = (p: Vec2) => moveM(sub(p, base));
  return to(await need(ui.point(text, { base, rubber: ui.ghost(ents, to) })));
}

export async function MOVE(ui: DraftUI) {
  const { ents, base } = await withBase(ui, 'MOVE');
  apply(ui, ents, await shift(ui, 'Specify second point', ents, base));
}

export async function COPY(ui: DraftUI) {
  const { ents, base } = await withBase(ui, 'COPY');
  // This loop has no exit of its own: need ends the command when the prompt gets no answer. Each
  // copy is made from the original objects and the first base point, so distances do not add up
  // from copy to copy.
  for (let text = 'Specify second point'; ; text = 'Specify next point (Enter to finish)')
    apply(ui, ents, await shift(ui, text, ents, base), true);
}

export async function ROTATE(ui: DraftUI) {
  const { ents, base } = await withBase(ui, 'ROTATE');
  const text = 'Specify rotation angle';
  const options = { base, rubber: ui.ghost(ents, p => rotM(base, ang(base, p))) };
  const answer = await need(ui.angle(text, { ...options, keywords: ['Copy'], def: ui.defaults.rot }));
  // Choosing Copy asks for the angle again, this time without the keyword or a default. Either way
  // the angle is remembered, and the next line reads it from there.
  ui.defaults.rot = answer === 'Copy' ? await need(ui.angle(text, options)) : answer;
  apply(ui, ents, rotM(base, ui.defaults.rot), answer === 'Copy');
}

export async function SCALE(ui: DraftUI) {
  const { ents, base } = await withBase(ui, 'SCALE');
  // Half the longer side of the objects' extents counts as factor 1 for a picked point. Objects 40
  // by 10 give 20, so a point 30 from the base means 1.5. The lower limit avoids a division by
  // zero when the selection is a single point.
  const reference = Math.max(1e-9, Math.max(...sizeOf(ui.extents(ents))) / 2);
  const factorAt = (p: Vec2) => dist(base, p) / reference;
  const text = 'Specify scale factor';
  // The preview holds the factor at 1e-6 or more, since a pointer resting on the base point would
  // otherwise scale everything to nothing.
  const options = {
    base,
    plain: true,
    rubber: ui.ghost(ents, p => scaleM(base, Math.max(1e-6, factorAt(p)))),
  };
  const answer = await need(
    ui.pointOrNumber(text, { ...options, keywords: ['Copy'], def: ui.defaults.scale, showDef: false }),
  );
  const given = answer === 'Copy' ? await need(ui.pointOrNumber(text, options)) : answer;
  // A picked point is turned into a factor by its distance, while a typed number is the factor
  // itself. The test below stops zero, negative numbers and NaN before the default is overwritten.
  const factor = Array.isArray(given) ? factorAt(given) : given;
  if (!(factor > 0)) return ui.echo('The scale factor must be more than 0.');
  ui.defaults.scale = factor;
  apply(ui, ents, scaleM(base, factor), answer === 'Copy');
}

export async function MIRROR(ui: DraftUI) {
  const ents = await ui.selection('MIRROR  Select objects');
  const a = await need(ui.point('Specify first point of mirror line'));
  // While the pointer is on the first point the line has no direction, so there is no matrix and
  // no preview.
  const rubber = ui.ghost(ents, p => (dist(a, p) > 1e-9 ? mirrorM(a, p) : null));
  const b = await need(ui.point('Specify second point of mirror line', { base: a, rubber }));
  if (same(a, b)) return;
  // The question is about erasing and the argument about copying, so the answer is turned round:
  // No keeps the sources and adds mirrored copies.
  apply(ui, ents, mirrorM(a, b), (await ui.keyword('Erase source objects?', ['Yes', 'No'], 'No')) === 'No');
}

async function polarPlaces(ui: DraftUI): Promise<Matrix[]> {
  const c = await need(ui.point('Specify center point of array'));
  const items = Math.round(await ui.number('Number of items (counting the original)', 6, PLAIN));
  const fill = await ui.number('Angle to fill (degrees)', 360, PLAIN);
  if (items > MOST_COPIES) {
    ui.echo(`At most ${MOST_COPIES} items.`);
    return [];
  }
  // Around a full turn the last item must not land on the first, so 6 items over 360° stand 60°
  // apart. Over a part of a turn both ends are filled: 4 items over 90° stand 30° apart. The outer
  // Math.abs lets -360 count as a full turn too.
  const step = toRadians(fill) / (Math.abs(Math.abs(fill) - 360) < 1e-9 ? items : items - 1);
  return Array.from({ length: items }, (_, i) => rotM(c, i * step));
}

async function gridPlaces(ui: DraftUI, ents: DraftEntity[]): Promise<Matrix[]> {
  const rows = Math.round(await ui.number('Number of rows', 2, PLAIN));
  const columns = Math.round(await ui.number('Number of columns', 3, PLAIN));
  if (rows < 1 || columns < 1 || rows * columns > MOST_COPIES) {
    ui.echo(`Rows × columns must be 1 to ${MOST_COPIES}.`);
    return [];
  }
  // The suggested spacing is one and a half times the objects' size, so 20 by 8 offers 30 and 12.
  // A size of zero, as with a single point, falls back to 10.
  const [wide, high] = sizeOf(ui.extents(ents)).map(size => roundTo(1.5 * size, 3) || 10);
  // With a single row or column there is no distance to ask for, and 0 leaves that direction
  // still.
  const dy = rows > 1 ? await ui.number('Distance between rows', high) : 0;
  const dx = columns > 1 ? await ui.number('Distance between columns', wide) : 0;
  // Places run along each row first: with 3 columns, i = 4 is column 1 of row 1, counted from 0.
  // Entry 0 is no move at all.
  return Array.from({ length: rows * columns }, (_, i) =>
    moveM([(i % columns) * dx, Math.floor(i / columns) * dy]),
  );
}

export async function ARRAY(ui: DraftUI) {
  const ents = await ui.selection('ARRAY  Select objects');
  const type = await ui.keyword('Array type', ['Rectangular', 'Polar'], 'Rectangular');
  const places = await (type === 'Polar' ? polarPlaces(ui) : gridPlaces(ui, ents));
  // The first place is where the originals already stand, so it is skipped; otherwise they would
  // be doubled. An empty list means the numbers were refused, and the selection is then kept for
  // another try.
  for (const M of places.slice(1)) ui.move(ents, M, true);
  if (places.length) ui.select([]);
}

export async function STRETCH(ui: DraftUI) {
  ui.select([]);
  const a = await need(ui.point('STRETCH  First corner of a box around the points to move'));
  const box = boxOf([a, await need(ui.point('Opposite corner', { rubber: p => [rectangle(a, p)] }))]);
  const ents = ui.index.meeting(box).filter(ui.editable);
  if (!ents.length) return ui.echo('Nothing in that box.');
  const base = await need(ui.point('Specify base point'));
  // Takes the pointer first and the entity second, so that one function serves both the preview
  // and the final replacement. The box stays as first drawn, and stretch uses it to tell which
  // points follow.
  const pulled = (p: Vec2) => (e: DraftEntity) => stretch(e, box, sub(p, base), ui.D);
  const to = await need(
    ui.point('Specify second point', { base, rubber: p => ents.slice(0, 200).map(pulled(p)) }),
  );
  ui.rep(ents, pulled(to));
}
