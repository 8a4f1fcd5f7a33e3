// The commands that change the shape of single objects, take them apart or join them.
import { showNumber } from '../../../base/units';
import { type Corner, type CornerSize, chamfer, fillet, plineCorner } from '../../../engine/draft/corners';
import { nearestPiece } from '../../../engine/draft/curves';
import { extend, trim } from '../../../engine/draft/cut';
import { offset } from '../../../engine/draft/offset';
import { chainUp, explode, join, sidesOf } from '../../../engine/draft/pieces';
import type { DraftEntity, Line, Shape } from '../../../engine/draft/types';
import type { DraftUI } from '../command-line';
import { need, type Picked } from '../prompts';

/**
 * An empty list of kinds, for picks where the kind of entity does not matter.
 */
const ANY: Shape['t'][] = [];
/**
 * The kinds that may act as a cutting or bounding edge. This is wider than what can itself be
 * trimmed or extended: an ellipse or a spline can cut a line, but is not offered as the object to
 * cut.
 */
const isEdge = ({ t }: Shape) => ['line', 'arc', 'circle', 'pline', 'ellipse', 'spline'].includes(t);

export async function OFFSET(ui: DraftUI) {
  const d = await need(ui.dist('OFFSET  Specify offset distance', { def: ui.defaults.offset }));
  // Written as a negation so that NaN is turned away along with zero and negative distances. Only
  // a usable distance becomes the default of the next OFFSET.
  if (!(d > 0)) return;
  ui.defaults.offset = d;
  ui.select([]);
  for (;;) {
    const { e } = await need(
      ui.entity('Select object to offset (Enter to finish)', ['line', 'circle', 'arc', 'pline', 'ellipse']),
    );
    // The preview calls the same function with the same distance as the final click, so what
    // follows the pointer is what will be added. Null means that no such offset exists on that
    // side, and the loop goes on to the next pick.
    const made = offset(
      e,
      d,
      await need(ui.point('Click the side to offset to', { rubber: p => [offset(e, d, p)] })),
    );
    if (made) ui.add(made);
    else ui.echo('That object cannot be offset that far to that side.');
  }
}

export async function TRIM(ui: DraftUI) {
  ui.select([]);
  const text = 'TRIM  Click the part of an object to cut away (Enter to finish)';
  for (;;) {
    const { e, p } = await need(ui.entity(text, ['line', 'arc', 'circle', 'pline'], { filter: ui.editable }));
    const [x0, y0, x1, y1] = ui.boxOf(e);
    // Only objects near the picked one can cross it. The box is widened by a hair on all sides so
    // that an edge which just touches it is not lost to rounding.
    const near = ui.index.meeting([x0 - 1e-6, y0 - 1e-6, x1 + 1e-6, y1 + 1e-6]);
    const left = trim(e, p, near.filter(isEdge), ui.D);
    // A missing or empty result means that nothing crosses there, and the object is left whole.
    // The pieces left of a polyline are chained up again, so that it does not fall apart into
    // single lines and arcs.
    if (left?.length) ui.split([[e, e.t === 'pline' ? chainUp(left, e) : left]]);
    else ui.echo('Nothing crosses that object there. (Use ERASE to remove a whole object.)');
  }
}

export async function EXTEND(ui: DraftUI) {
  ui.select([]);
  const text = 'EXTEND  Click near the end of a line or arc to lengthen (Enter to finish)';
  for (;;) {
    const { e, p } = await need(ui.entity(text, ['line', 'arc'], { filter: ui.editable }));
    // The pick point tells which end is meant. The search box is infinite because, unlike in TRIM,
    // the edge to be reached may lie at any distance from the object.
    const longer = extend(
      e,
      p,
      ui.index.meeting([-Infinity, -Infinity, Infinity, Infinity]).filter(isEdge),
      ui.D,
    );
    if (longer) ui.rep([e], () => longer);
    else ui.echo('That end does not reach anything.');
  }
}

// ---------- corners

interface CornerTool {
  name: string;
  keyword: string;
  note(): string;
  size(): CornerSize;
  settings(): Promise<void>;
  make(first: Picked<Line>, second: Picked<Line>): Corner | null;
  refusal(): string;
}

/** The straight side at a pick, and how to put its changed self into the drawing. */
function sideAt(ui: DraftUI, { e, p }: Picked) {
  const sides: Shape[] = e.t === 'pline' ? sidesOf(e) : [e];
  // Arcs of a polyline are passed over, so the nearest straight side is taken even when the click
  // was closer to an arc. With no straight side at all, the function answers undefined.
  const side = nearestPiece(
    sides.filter(one => one.t === 'line'),
    p,
  );
  // A line is replaced in place. A polyline is broken into its sides with the one changed side
  // swapped in, so one of four sides becomes four separate pieces. The swap compares by identity
  // and needs the very object found in `sides`.
  const put = (changed: Line) =>
    e.t === 'line'
      ? ui.rep([e], () => changed)
      : ui.split([[e, sides.map(one => (one === side ? changed : one))]]);
  return side && { e: side, p, put };
}

/**
 * Asks for two sides and puts a corner between them. Typing the keyword changes the settings and
 * asks for the first line again. A finished corner or a refusal by `make` ends the command, while
 * unsuitable picks start the round again.
 */
async function twoLines(ui: DraftUI, tool: CornerTool): Promise<void> {
  ui.select([]);
  for (;;) {
    const text = `${tool.name}  Select first line  (${tool.note()})`;
    const first = await need(
      ui.entity(text, ['line', 'pline'], { keywords: [tool.keyword], filter: ui.editable }),
    );
    if (typeof first === 'string') {
      await tool.settings();
      continue;
    }
    // The same line cannot be picked twice, but the same polyline can, since two of its own sides
    // may meet in the corner.
    const filter = (e: DraftEntity) => ui.editable(e) && (e !== first.e || e.t === 'pline');
    const second = await need(ui.entity('Select second line', ['line', 'pline'], { filter }));
    // Two sides of one polyline are handled inside it, so it stays one object. Here a string is
    // the reason why it failed, and anything else is the new polyline.
    if (first.e === second.e && first.e.t === 'pline') {
      const result = plineCorner(first.e, first.p, second.p, tool.size());
      if (typeof result !== 'string') return ui.rep([first.e], () => result);
      ui.echo(result);
      continue;
    }
    const [a, b] = [sideAt(ui, first), sideAt(ui, second)];
    if (a && b) {
      // The corner is worked out in full before either side is put back, so a refusal leaves both
      // objects untouched.
      const corner = tool.make(a, b);
      if (!corner) return ui.echo(tool.refusal());
      a.put(corner.a);
      b.put(corner.b);
      if (corner.add) ui.add(corner.add);
      return;
    }
    ui.echo('Pick straight sides.');
  }
}

export function FILLET(ui: DraftUI) {
  const { defaults: kept } = ui;
  return twoLines(ui, {
    name: 'FILLET',
    keyword: 'Radius',
    note: () => `radius ${showNumber(kept.fillet, 4)}`,
    size: () => kept.fillet,
    async settings() {
      // `kept` is the defaults object itself, so the radius outlives this command. Without an
      // answer the old radius stays.
      kept.fillet = (await ui.dist('Specify fillet radius', { def: kept.fillet })) ?? kept.fillet;
    },
    make: (a, b) => fillet(a.e, b.e, kept.fillet, a.p, b.p),
    refusal: () =>
      kept.fillet > 0
        ? 'The radius is too big for those lines (or they are parallel).'
        : 'Those lines are parallel.',
  });
}

export function CHAMFER(ui: DraftUI) {
  const { defaults: kept } = ui;
  return twoLines(ui, {
    name: 'CHAMFER',
    keyword: 'Distance',
    note: () => `distances ${showNumber(kept.cham1, 4)}, ${showNumber(kept.cham2, 4)}`,
    size: () => [kept.cham1, kept.cham2],
    async settings() {
      kept.cham1 = (await ui.dist('First chamfer distance', { def: kept.cham1 })) ?? kept.cham1;
      // The second prompt offers the first distance just given: after typing 5, accepting the
      // offer gives 5 and 5.
      kept.cham2 = (await ui.dist('Second chamfer distance', { def: kept.cham1 })) ?? kept.cham2;
    },
    make: (a, b) => chamfer(a.e, b.e, kept.cham1, kept.cham2, a.p, b.p),
    refusal: () => 'The distances are too big for those lines (or they are parallel).',
  });
}

// ---------- apart and together

export async function EXPLODE(ui: DraftUI) {
  const broken = (await ui.selection('EXPLODE  Select objects'))
    .map((e): [DraftEntity, Shape[]] => [e, explode(e, ui.D)])
    .filter(([e, pieces]) => pieces[0] !== e);
  ui.split(broken);
  ui.select([]);
  ui.echo(
    broken.length
      ? `${broken.length} exploded`
      : 'Nothing there can be exploded (polylines, blocks, dimensions, hatches and multi-line text can).',
  );
}

export async function JOIN(ui: DraftUI) {
  const chosen = await ui.selection('JOIN  Select the lines, arcs and polylines to join');
  // Closed polylines have no free ends, so they are left out together with the kinds that cannot
  // be joined. The count below looks only at what remains.
  const ents = chosen.filter(e => e.t === 'line' || e.t === 'arc' || (e.t === 'pline' && !e.closed));
  if (ents.length < 2)
    return ui.echo('Select two or more lines, arcs or open polylines that touch end to end.');
  const joined = join(ents);
  // The originals are deleted only after the chain has been found, so a failed join changes
  // nothing.
  if (!joined) return ui.echo('Those objects do not form one chain — their ends have to touch.');
  ui.del(ents);
  ui.add(joined);
  ui.select([]);
}

export async function MATCHPROP(ui: DraftUI) {
  const text = 'MATCHPROP  Select the object to copy the layer, colour and line type from';
  // An entity without a layer of its own counts as being on layer 0. Colour and line type may be
  // undefined, and they are copied as such: a red target loses its own colour when the source has
  // none.
  const { layer = '0', color, lt } = (await need(ui.entity(text, ANY))).e;
  ui.select([]);
  // The loop has no exit of its own. It ends when `need` breaks off the command because there was
  // no pick.
  for (;;) {
    const { e } = await need(
      ui.entity('Select an object to change (Enter to finish)', ANY, { filter: ui.editable }),
    );
    ui.rep([e], () => ({ ...e, layer, color, lt }));
  }
}
