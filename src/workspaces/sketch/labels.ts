// The words and signs that lie over the sketch and follow it: values of dimensions, signs of
// constraints, what the tool asks for, and how the pointer snapped.
import { html, render } from 'lit-html';
import { addTo } from '../../base/maps';
import type { Vec2 } from '../../base/vec';
import { add, dist, mid, mul, perp, sub, unit } from '../../base/vec2';
import type { SketchConstraint, SketchEntity, TiedPart } from '../../engine/sketchcore';
import { icon } from '../../ui/icon';
import { editDim } from './dimensions';
import { commitByPress, inlineOpen } from './live';
import { clearOfFields, followUnit } from './live';
import { isDimension } from './dimensions/kinds';
import { dimText } from './display/dim-geometry';
import type { SketchEditor } from './sketch-editor';
import { onHandle, sampled, toPage } from './snap/hits';
import { promptFor } from './tools/prompts';
import { isKind } from './tools/catalogue';

const GLYPHS: Record<string, string> = {
  polygon: 'c_poly',
  horizontal: 'c_hv',
  vertical: 'c_hv',
  parallel: 'c_par',
  perpendicular: 'c_perp',
  collinear: 'c_col',
  equal: 'c_eq',
  tangent: 'c_tan',
  concentric: 'c_conc',
  midpoint: 'c_mid',
  fix: 'c_fix',
  symmetric: 'c_sym',
  offset: 'offset',
  coincident: 'c_coin',
};

interface Label {
  key: string;
  kind: 'dimlabel' | 'skglyph' | 'prompt' | 'snapglyph';
  at: Vec2;
  /** Pixels beside the anchor. */
  dx?: number;
  dy?: number;
  text?: string;
  icon?: string;
  con?: SketchConstraint;
}

const layer = () => globalThis.document?.getElementById('labels') ?? null;
/** What the layer was last drawn for, and for which step of a drag. */
let drawn = '';
let step = 0;
const elements = new Map<string, HTMLElement>();

export function clearLabels(): void {
  layer()?.replaceChildren();
  elements.clear();
  drawn = '';
}

/** Called in every frame; works only after the sketch or the view has changed. */
export function updateLabels(s: SketchEditor): void {
  const box = layer();
  if (!box) return;
  if (s.A.mode !== 'sketch' || !s.plane) {
    if (box.firstChild) clearLabels();
    return;
  }
  const { cam, renderer } = s.v;
  const { clientWidth, clientHeight } = renderer.domElement;
  const view = [...cam.matrixWorld.elements, ...cam.projectionMatrix.elements, clientWidth, clientHeight];
  const now = `${s.drawing.version} ${s.A.units} ${view}`;
  const { moving, steps } = s.drawing;
  if (now !== drawn) {
    followUnit(s);
    box.dataset.tool = s.tool;
    place(s, box, wanted(s), elements.keys());
  } else if (moving && step !== steps) place(s, box, signs(s, moving), keysOf(moving));
  [drawn, step] = [now, steps];
}

export function wanted(s: SketchEditor): Label[] {
  const labels = signs(s, s);
  if (isKind(s.tool, 'create') && s.cur) {
    const { p: at } = s.cur;
    const [x, y] = toPage(s)(at);
    labels.push({
      key: 'PROMPT',
      kind: 'prompt',
      at,
      dx: 26,
      dy: clearOfFields(x + 26, y + 36) - y,
      text: handlePrompt(s) ?? promptFor(s.tool, s.clicks.length),
    });
    const sign = snapSign(s.cur.kind);
    if (sign) labels.push({ key: 'SNAP', kind: 'snapglyph', at, dx: 16, dy: 14, icon: sign });
  }
  return labels;
}

type Part = Pick<TiedPart, 'ents' | 'cons'>;

/** The values of dimensions, and the signs of constraints. */
function signs(s: SketchEditor, part: Part): Label[] {
  const labels: Label[] = [];
  for (const con of part.cons) {
    const at = s.drawing.labels.get(con.id);
    if (at) labels.push({ key: `D${con.id}`, kind: 'dimlabel', at, text: dimText(con), con });
  }
  moveApart(s, labels);
  return s.opt.cons ? [...labels, ...glyphs(s, part)] : labels;
}

/** Pixels that a value takes. */
const LINE = 18;
const LETTER = 7;

/** A value that lies under another could be neither read nor changed. */
function moveApart(s: SketchEditor, labels: Label[]): void {
  const page = toPage(s);
  const taken: { x: number; y: number; w: number }[] = [];
  for (const label of labels) {
    const [x, at] = page(label.at);
    const w = LETTER * (label.text!.length + 1);
    let y = at;
    // From the topmost down, each is passed once. Asking anew until none is in the way might never end, for rounding.
    const near = taken.filter(other => Math.abs(other.x - x) < (other.w + w) / 2);
    for (const other of near.sort((a, b) => a.y - b.y)) if (Math.abs(other.y - y) < LINE) y = other.y + LINE;
    taken.push({ x, y, w });
    label.dy = y - at;
  }
}

function keysOf({ ents, cons }: Part): string[] {
  const ids = new Set(ents.map(e => e.id));
  return cons.flatMap(({ id, refs }) => [
    `D${id}`,
    ...refs.flatMap(({ e }) => (ids.has(e) ? `G${id}${e}` : [])),
  ]);
}

function handlePrompt(s: SketchEditor): string | undefined {
  if (s.mouse && onHandle(s, s.mouse.x, s.mouse.y))
    return s.arcMode ? 'Switch to a line' : 'Switch to a tangent arc';
}

const snapSign = (kind: string): string | undefined =>
  ({ h: 'c_hv', v: 'c_hv', point: 'c_coin', on: 'c_coin', mid: 'c_mid' })[kind];

const MOST = 4; // signs on one curve
const STEP = 17; // pixels from sign to sign

function glyphs(s: SketchEditor, { ents, cons }: Part): Label[] {
  const of = new Map<string, SketchConstraint[]>();
  for (const con of cons) {
    if (con.t === 'coincident' || isDimension(con)) continue;
    // An offset marks its copies, which come before their sources.
    const marked = con.refs.filter((_, i) => con.t !== 'offset' || i % 2 === 0);
    for (const id of new Set(marked.map(ref => ref.e))) addTo(of, id, con);
  }
  const px = s.v.pixelSize();
  return ents.flatMap(e => {
    const shown = (of.get(e.id) ?? []).filter(con => !e.cons || con.t === 'tangent').slice(0, MOST);
    if (!shown.length || (lengthOf(e) < shown.length * STEP * px && !isChosen(s, e, shown))) return [];
    const at = beside(e, 14 * px);
    return shown.map(
      (con, i): Label => ({
        key: `G${con.id}${e.id}`,
        kind: 'skglyph',
        at,
        dx: (i - (shown.length - 1) / 2) * STEP,
        icon: GLYPHS[con.t] ?? 'c_coin',
        con,
      }),
    );
  });
}

/** Signs that are longer than their curve would bury a small shape. They come with zooming in or a click on it. */
const isChosen = (s: SketchEditor, e: SketchEntity, shown: SketchConstraint[]): boolean =>
  s.sel.has(e.id) || shown.some(con => s.sel.has(`C:${con.id}`));

function lengthOf(e: SketchEntity): number {
  const pts = e.t === 'line' ? [e.a, e.b] : sampled(e);
  return pts.reduce((sum, p, i) => (i ? sum + dist(pts[i - 1], p) : 0), 0);
}

/** Next to the middle of a curve. */
function beside(e: SketchEntity, off: number): Vec2 {
  if (e.t === 'line') return add(mid(e.a, e.b), mul(perp(unit(sub(e.b, e.a))), off));
  const pts = sampled(e);
  return add(pts[pts.length >> 1], mul([0.7, 0.7], off));
}

// ---------- into the page

const places = new WeakMap<HTMLElement, string>();

/** Shows these labels in place of those with the keys `before`. */
function place(s: SketchEditor, box: HTMLElement, labels: Label[], before: Iterable<string>): void {
  const old = new Set(before);
  const page = toPage(s);
  const { left, top } = box.getBoundingClientRect();
  for (const label of labels) {
    let element = elements.get(label.key);
    if (!element) elements.set(label.key, (element = box.appendChild(made(s, label))));
    old.delete(label.key);
    show(element, label);
    const selected = !!label.con && s.sel.has(`C:${label.con.id}`);
    if (selected !== (element.ariaSelected === 'true')) element.ariaSelected = String(selected);
    const [x, y] = page(label.at);
    const to = `translate(${(x - left + (label.dx ?? 0)).toFixed(1)}px, ${(y - top + (label.dy ?? 0)).toFixed(1)}px)`;
    // Most labels stay while the pointer moves; writing to them all the same would lay out the page anew.
    if (places.get(element) !== to) element.style.transform = to;
    places.set(element, to);
  }
  for (const key of old) {
    elements.get(key)?.remove();
    elements.delete(key);
  }
}

function made(s: SketchEditor, { key, kind, con }: Label): HTMLElement {
  const element = document.createElement('span');
  element.className = kind;
  element.dataset.key = key;
  if (!con) return element;
  letThrough(element, s.v.renderer.domElement);
  if (kind === 'skglyph') element.title = con.t;
  else
    element.addEventListener('dblclick', () => {
      // As a press in the view does, this takes the size that was typed for another one.
      if (commitByPress() && inlineOpen()) return;
      const dim = s.cons.find(c => c.id === con.id); // undo puts other records in
      if (dim) editDim(s, dim);
    });
  element.addEventListener('click', event => {
    event.stopPropagation();
    if (!event.shiftKey) s.sel.clear();
    s.sel.add(`C:${con.id}`);
    s.render();
  });
  return element;
}

/** The wheel and the other buttons are meant for the view behind. */
function letThrough(element: HTMLElement, view: HTMLElement): void {
  element.addEventListener('wheel', event => view.dispatchEvent(new WheelEvent(event.type, event)), {
    passive: true,
  });
  element.addEventListener('pointerdown', event => {
    if (event.button) view.dispatchEvent(new PointerEvent(event.type, event));
  });
}

function show(element: HTMLElement, { text, icon: id, kind }: Label): void {
  if (text !== undefined) {
    if (element.textContent !== text) element.textContent = text;
  } else if (element.dataset.icon !== id) {
    element.dataset.icon = id;
    render(html`${icon(id!, kind === 'snapglyph' ? 14 : 15)}`, element);
  }
}
