// The commands for texts, hatches, dimensions and leaders.
import type { Vec2 } from '../../../base/vec';
import { dist, mid, onSegment, polar, sub } from '../../../base/vec2';
import { boundaryAt } from '../../../engine/draft/boundary';
import {
  ang,
  circleLoop,
  ellipsePoly,
  isFullEllipse,
  rectangle,
  straight,
} from '../../../engine/draft/curves';
import { foreignText, measuredLabel } from '../../../engine/draft/dimensions';
import { dimensionOf, HATCHES } from '../../../engine/draft/document';
import { loopMeasure } from '../../../engine/draft/measure';
import { textBox } from '../../../engine/draft/text';
import type {
  Dim,
  DimStyle,
  DraftEntity,
  Line,
  MText,
  Shape,
  Text,
  Vertex,
} from '../../../engine/draft/types';
import { lineLineInf } from '../../../engine/sketchcore';
import type { DraftUI } from '../command-line';
import { need, type Picked } from '../prompts';
import { same } from './draw';

/**
 * Overrides in style win over the drawing's own dimension style, field by field. A scale of 0 or
 * none counts as 1, so h 2.5 gives 2.5 with no scale and 10 with scale 4.
 */
function noteHeight({ D }: DraftUI, style?: Partial<DimStyle>): number {
  const { h, scale } = { ...D.dim, ...style };
  return h * (scale || 1);
}

/** What is typed shows large enough, and shrinks to a dot when it is accepted. */
function addText(ui: DraftUI, made: Text | MText) {
  ui.add(made);
  // This is a hint only: the text is added first at the height given, and view.k turns that height
  // into its size on the screen.
  if (made.h * ui.view.k < 3)
    ui.echo(`The text is ${made.h} high, too small to read here. Select it, type PR, and change its Height`);
}

export async function TEXT(ui: DraftUI) {
  const p = await need(ui.point('TEXT  Specify start point of text'));
  const h = await need(ui.dist('Specify height', { base: p, def: ui.D.textH }));
  // Written as a negation so that NaN stops the command as well as zero and negative heights. It
  // stands before ui.set so that no such height becomes the drawing's default.
  if (!(h > 0)) return;
  ui.set({ textH: h });
  const rot = await need(ui.angle('Specify rotation angle of text', { base: p, def: ui.defaults.textRot }));
  ui.defaults.textRot = rot;
  const s = await ui.editText(p, h);
  // Text of nothing but blanks is not added, but what is kept is s as typed, with its outer
  // spaces.
  if (s?.trim()) addText(ui, { t: 'text', p, h, s, rot, ha: 0, va: 0 });
}

export async function MTEXT(ui: DraftUI) {
  const a = await need(ui.point('MTEXT  Specify first corner of the text box'));
  const b = await need(ui.point('Specify opposite corner', { base: a, rubber: p => [rectangle(a, p)] }));
  // The anchor is the top left corner, since y grows upward: corners (0, 0) and (40, 10) in either
  // order give p (0, 10) and width 40. The height of the box is not kept.
  const p: Vec2 = [Math.min(a[0], b[0]), Math.max(a[1], b[1])];
  const s = await ui.editText(p, ui.D.textH, '', true);
  if (s?.trim()) addText(ui, { t: 'mtext', p, h: ui.D.textH, s, w: Math.abs(b[0] - a[0]), rot: 0, at: 1 });
}

/**
 * dimensionOf also finds a dimension carried by another kind of entity, which a test of e.t alone
 * would miss.
 */
export const hasText = (e: Shape): boolean => ['text', 'mtext', 'leader'].includes(e.t) || !!dimensionOf(e);

export async function TEXTEDIT(ui: DraftUI) {
  // A selected entity skips the prompt only if it passes this same filter, so a locked or textless
  // first pick leads to the question instead.
  const filter = (e: DraftEntity) => hasText(e) && ui.editable(e);
  const [first] = ui.selected();
  let e: DraftEntity =
    first && filter(first)
      ? first
      : (
          await need(
            ui.entity('TEXTEDIT  Select text, a dimension or a leader', [] as Shape['t'][], { filter }),
          )
        ).e;
  ui.select([]);
  // Puts shape in place of e and then looks the entity up again by its id. A dimension can pass
  // through here twice, and the second call must hand ui.rep the entity that is in the drawing by
  // then, not the one replaced before.
  const put = (shape: Shape) => {
    ui.rep([e], () => shape);
    e = ui.D.ents.find(({ id }) => id === e.id)!;
  };
  const dim = dimensionOf(e);
  if (dim) {
    // Both are read before put can replace e, because foreignText judges the entity as it stood
    // when it was chosen.
    const [measured, foreign] = [measuredLabel(dim, ui.D), foreignText(e, ui.D)];
    // A number that we would write otherwise keeps its picture until another text is typed.
    if (e !== dim && !foreign) put(dim);
    // The editor opens with the foreign text if there is one, then with the dimension's own text,
    // then with the measured number.
    const start = foreign ?? (dim.txt || measured);
    const txt = (await ui.editText(dim.loc, noteHeight(ui, dim.style), start))?.trim();
    // Leaving the editor without an answer, or with the foreign text untouched, changes nothing
    // more. An empty answer or the measured number itself is stored as no text, so the label goes
    // on following the measurement: with 25 measured, "25" stores undefined and "25 typ" is kept.
    if (txt !== undefined && txt !== foreign) put({ ...dim, txt: txt && txt !== measured ? txt : undefined });
  } else if (e.t === 'leader') {
    const s = await ui.editText(e.pts.at(-1)!, noteHeight(ui), e.s, true);
    // A blank note removes the text but keeps the leader, whose arrow still has a use; null means
    // that the edit was given up.
    if (s !== null) put({ ...e, s: s.trim() || undefined });
  } else if (e.t === 'text' || e.t === 'mtext') {
    // Unlike a leader, a text or mtext with nothing in it has nothing to show, so a blank answer
    // deletes the entity, while null leaves it alone.
    const s = await ui.editText(e.t === 'text' ? e.p : textBox(e)[0], e.h, e.s, e.t === 'mtext');
    if (s?.trim()) put({ ...e, s });
    else if (s !== null) ui.del([e]);
  }
}

/**
 * Answers the closed outlines of a shape, or an empty list that flatMap drops. The last point of
 * the ellipse's polygon is left out because a loop closes by itself. Two vertices are enough for a
 * polyline, as bulged sides between two points can enclose an area.
 */
function loopsOf(e: Shape): Vertex[][] {
  if (e.t === 'circle') return [circleLoop(e)];
  if (e.t === 'ellipse' && isFullEllipse(e)) return [ellipsePoly(e).slice(0, -1).map(straight)];
  return e.t === 'pline' && e.closed && e.pts.length > 1 ? [e.pts] : [];
}

/**
 * With closed shapes selected, all their loops go into one hatch and the command ends. Otherwise
 * each picked point makes a hatch of its own until the prompt gets no answer. Pattern, scale and
 * angle live in ui.defaults, so a change holds for later hatches too.
 */
export async function HATCH(ui: DraftUI) {
  const { defaults: kept } = ui;
  const fill = (loops: Vertex[][]) =>
    ui.add({ t: 'hatch', loops, pat: kept.hatch, sc: kept.hsc, ang: kept.hang });
  const area = (loop: Vertex[]) => Math.abs(loopMeasure(loop).area);
  const chosen = ui.selected().flatMap(loopsOf);
  if (chosen.length) {
    ui.select([]);
    // The largest loop goes first, so areas 4, 100 and 25 become 100, 25, 4. The area is taken
    // without its sign, which would otherwise let a loop's direction decide the order.
    return fill(chosen.sort((a, b) => area(b) - area(a)));
  }
  for (;;) {
    const lines = kept.hatch === 'SOLID' ? '' : `, scale ${kept.hsc}, angle ${kept.hang}°`;
    const text = `HATCH  Pick a point inside a closed area  (pattern ${kept.hatch}${lines})`;
    const answer = await need(ui.point(text, { keywords: ['Pattern', 'Scale', 'Angle'] }));
    if (answer === 'Pattern') kept.hatch = await ui.keyword('Pattern', Object.keys(HATCHES), kept.hatch);
    else if (answer === 'Angle')
      kept.hang = await ui.number('Pattern angle (degrees)', kept.hang, { plain: true });
    else if (answer === 'Scale') {
      const scale = await ui.number('Pattern scale', kept.hsc, { plain: true });
      // A scale of zero or less is ignored, and the prompt comes back showing the old one.
      if (scale > 0) kept.hsc = scale;
    } else {
      const loops = boundaryAt(answer, ui.D, ui.index);
      if (loops) fill(loops);
      else ui.echo('No closed area there — the shapes around the point must meet with no gaps.');
    }
  }
}

// ---------- dimensions

/** Of a plan's length, its text is this part: the scale that a sheet of paper would give it. */
const READABLE = 60;

/** In a plan of a house, texts for the sizes of a gasket are dots. */
function tellTiny(ui: DraftUI, length: number) {
  const height = noteHeight(ui);
  // Silent while the length is under 360 text heights; with height 2.5 the hint starts at 900.
  if (length < 6 * READABLE * height) return;
  const wanted = length / READABLE / ui.D.dim.h;
  const power = 10 ** Math.floor(Math.log10(wanted));
  // Picks the largest round step of 10, 5, 2 or 1 times the power of ten that is at most a quarter
  // above the wanted scale. For length 9000 and h 2.5, wanted is 60 and power 10: 100 is over the
  // limit of 75, so 50 is advised. The step 1 fits in any case, as power is not above wanted.
  const scale = power * [10, 5, 2, 1].find(step => step * power <= 1.25 * wanted)!;
  ui.echo(`Its text is ${height} high, too small to read. Type D and give ${scale} as the Overall scale`);
}

async function place(ui: DraftUI, text: string, at: (loc: Vec2) => Dim) {
  // One builder makes both the preview and the final dimension, so what is shown under the pointer
  // is what gets added.
  const made = at(await need(ui.point(text, { rubber: p => [at(p)] })));
  ui.add(made);
  ui.echo(`${made.k === 'ang' ? 'Angle' : 'Dimension'} = ${measuredLabel(made, ui.D)}`);
  if (made.k === 'lin' || made.k === 'ali') tellTiny(ui, dist(made.p1, made.p2));
}

async function between(ui: DraftUI, name: string, at: (p1: Vec2, p2: Vec2, loc: Vec2) => Dim) {
  const p1 = await need(ui.point(`${name}  Specify first point to measure from`));
  const p2 = await need(ui.pointFrom('Specify second point', p1));
  // Two equal points have no length to measure, so the command ends without asking for a place.
  if (!same(p1, p2)) await place(ui, 'Specify where the dimension line goes', loc => at(p1, p2, loc));
}

/** Horizontal above or below the points, vertical beside them. */
export const DIMLINEAR = (ui: DraftUI) =>
  between(ui, 'DIMLINEAR', (p1, p2, loc) => {
    const [[dx, dy], [outX, outY]] = [sub(p2, p1).map(Math.abs), sub(loc, mid(p1, p2)).map(Math.abs)];
    // Compares how far loc lies from the middle, in proportion to the spread of the points. For
    // (0, 0) and (40, 10), loc (20, 30) gives 25 × 40 against 0 × 10 and is horizontal; loc (60,
    // 5) gives 0 against 400 and is vertical. The first two tests keep points that are level or
    // upright from getting a dimension of zero.
    const horizontal = dx >= 1e-9 && (dy < 1e-9 || outY * dx >= outX * dy);
    return { t: 'dim', k: 'lin', p1, p2, loc, ang: horizontal ? 0 : Math.PI / 2 };
  });

export const DIMALIGNED = (ui: DraftUI) =>
  between(ui, 'DIMALIGNED', (p1, p2, loc) => ({ t: 'dim', k: 'ali', p1, p2, loc }));

async function radial(ui: DraftUI, name: string, k: 'rad' | 'dia') {
  ui.select([]);
  const { c, r } = (await need(ui.entity(`${name}  Select a circle or arc`, ['circle', 'arc']))).e;
  // p1 is the point of the circle that faces the text: with center (0, 0), radius 5 and loc (0,
  // 12) it is (0, 5). It is worked out anew for each pointer position.
  await place(ui, 'Specify where the text goes', loc => ({
    t: 'dim',
    k,
    c,
    p1: polar(c, r, ang(c, loc)),
    loc,
  }));
}

export const DIMRADIUS = (ui: DraftUI) => radial(ui, 'DIMRADIUS', 'rad');
export const DIMDIAMETER = (ui: DraftUI) => radial(ui, 'DIMDIAMETER', 'dia');

export async function DIMANGULAR(ui: DraftUI) {
  ui.select([]);
  const first = await need(ui.entity('DIMANGULAR  Select the first line', ['line']));
  // The first line is filtered out, because a line has no crossing with itself from which to
  // measure an angle.
  const second = await need(ui.entity('Select the second line', ['line'], { filter: e => e !== first.e }));
  const c = lineLineInf(first.e.a, first.e.b, second.e.a, second.e.b);
  if (!c) return ui.echo('Those lines are parallel.');
  // Two crossing lines form several angles, and the place of each pick tells which side of the
  // crossing c is meant. A pick on c itself gives no direction, so the end farther from c is
  // taken.
  const onRay = ({ e: { a, b }, p }: Picked<Line>) => {
    const near = onSegment(p, a, b);
    return dist(near, c) > 1e-9 ? near : dist(a, c) > dist(b, c) ? a : b;
  };
  const [p1, p2] = [onRay(first), onRay(second)];
  await place(ui, 'Specify where the dimension arc goes', loc => ({ t: 'dim', k: 'ang', c, p1, p2, loc }));
}

export async function LEADER(ui: DraftUI) {
  const pts = [await need(ui.point('LEADER  Specify where the arrow points'))];
  // Up to two more points are asked for. These prompts go without need, so that Enter ends the
  // list and leads on to the note instead of ending the command.
  for (const text of ['Specify next point', 'Specify next point (Enter to type the note)']) {
    const next = await ui.point(text, { base: pts.at(-1), rubber: p => [{ t: 'leader', pts: [...pts, p] }] });
    if (!next) break;
    pts.push(next);
  }
  if (pts.length < 2) return;
  const s = await ui.editText(pts.at(-1)!, noteHeight(ui), '', true);
  // A blank or abandoned note adds no s at all, and the leader is drawn without text.
  ui.add({ t: 'leader', pts, ...(s?.trim() && { s }) });
}

export async function DIMSTYLE(ui: DraftUI) {
  const old = ui.D.dim;
  // An answer that is not above zero keeps the value given as def.
  const positive = async (text: string, def: number, plain = false) => {
    const value = await ui.number(text, def, { plain });
    return value > 0 ? value : def;
  };
  const h = await positive('DIMSTYLE  Text height', old.h);
  const arrow = await positive('Arrow size', old.arrow);
  const places = Math.round(await ui.number('Decimal places', old.dec, { plain: true }));
  const scale = await positive('Overall scale (bigger for big drawings)', old.scale || 1, true);
  // Decimal places are rounded and must lie in 0 to 8: 2.6 becomes 3, while 9 or -1 keeps the old
  // number.
  const dec = places >= 0 && places <= 8 ? places : old.dec;
  // The style is written once, after the last question, so breaking off earlier changes nothing.
  // ext, off and gap follow the text height, replacing what they were: h 3 gives 1.5, 0.75 and
  // 0.75.
  ui.set({ dim: { ...old, h, arrow, dec, scale, ext: h / 2, off: h / 4, gap: h / 4 } });
  ui.echo('Dimension style updated — every dimension redraws with it.');
}
