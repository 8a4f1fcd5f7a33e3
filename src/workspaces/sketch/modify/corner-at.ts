import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import type { LineEntity, SketchEntity } from '../../../engine/sketchcore';
import type { EditedSketch, SeenSketch } from '../sketch-editor';
import { toPage } from '../snap/hits';

export type Corner = [LineEntity, LineEntity];

/** Pixels from a click to the corner that it means. */
const REACH = 40;
/** Ends nearer than this, in millimetres, meet. */
const MEET = 1e-5;
export const meet = (p: Vec2, q: Vec2): boolean => dist(p, q) < MEET;

const isDrawnLine = (e?: SketchEntity): e is LineEntity => e?.t === 'line' && !e.cons;

/** The two lines of the nearest corner; with none near, the only two selected lines. */
export function cornerAt(s: SeenSketch & Pick<EditedSketch, 'selEnts'>, x: number, y: number): Corner | null {
  const page = toPage(s);
  const lines = s.ents.filter(isDrawnLine);
  let best: Corner | null = null;
  let least = REACH;
  lines.forEach((line, i) => {
    for (const end of [line.a, line.b]) {
      const at = page(end);
      const d = Math.hypot(at[0] - x, at[1] - y);
      const other = d < least && lines.slice(i + 1).find(({ a, b }) => meet(a, end) || meet(b, end));
      if (!other) continue;
      best = [line, other];
      least = d;
    }
  });
  if (best) return best;
  const chosen = s
    .selEnts()
    .map(id => s.E(id))
    .filter(isDrawnLine);
  return chosen.length === 2 ? [chosen[0], chosen[1]] : null;
}
