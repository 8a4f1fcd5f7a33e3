// A conic between two points, drawn towards a third. How far it goes there is typed.
import { clamp } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { type ConicEntity, nid } from '../../../engine/sketchcore';
import { inlineOpen, showInline } from '../live';
import { construction, line, ref, snapTies } from '../shapes';
import type { SketchEditor } from '../sketch-editor';
import { awaitClick, finishShape } from './place';
import { addTool } from './table';

/** Makes a parabola. */
const MIDDLE = 0.5;

/**
 * Copies the points, so later changes to the conic do not reach back into the clicks. Rho is kept
 * within 0.01 and 0.99: a typed 1.5 becomes 0.99.
 */
const conic = (a: Vec2, b: Vec2, apex: Vec2, rho: number): ConicEntity => ({
  id: nid(),
  t: 'conic',
  a: [...a],
  b: [...b],
  apex: [...apex],
  rho: clamp(rho, 0.01, 0.99),
});

function askRho(s: SketchEditor, start: number): void {
  showInline(s, {
    labels: ['Rho'],
    values: [start],
    onInput([rho]) {
      // Half-typed text that is no number leaves the last good value in the preview.
      if (Number.isFinite(rho)) s.conicRho = rho;
      s.render();
    },
    onEnter: ([rho]) => finish(s, rho),
  });
}

/**
 * Only the two ends are tied to what was clicked; the apex merely shapes the curve.
 */
function finish(s: SketchEditor, rho: number): void {
  const [a, b, apex] = s.clicks;
  const made = conic(a.p, b.p, apex.p, rho);
  finishShape(s, { ents: [made], cons: [...snapTies(a, ref(made, 'a')), ...snapTies(b, ref(made, 'b'))] });
}

addTool('conic', {
  place(s) {
    if (s.clicks.length < 3) return awaitClick(s);
    // A click beside the open field keeps what was typed into it.
    const start = inlineOpen() ? s.conicRho : MIDDLE;
    // Further clicks while the field is open are dropped, so the third stays the apex.
    s.clicks.length = 3;
    askRho(s, start);
  },
  // Until the apex is clicked the curve is shown as a parabola, afterwards with the current rho.
  preview(s) {
    if (!s.clicks.length || !s.cur) return [];
    const [a, b, apex] = s.clicks.map(({ p }) => p);
    if (apex) return [conic(a, b, apex, s.conicRho)];
    return b ? [construction(line(a, b)), conic(a, b, s.cur.p, MIDDLE)] : [construction(line(a, s.cur.p))];
  },
});
