// Circles that touch lines. The lines are clicked first; the tool shows those that it has.
import type { Vec2 } from '../../../base/vec';
import { type LineEntity, tangentCircle2, tangentCircle3 } from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import { typedSize } from '../live';
import { circle, ref, type Shape, tie } from '../shapes';
import type { Making, SketchEditor } from '../sketch-editor';
import { curveAt, REACH } from '../snap/hits';
import { awaitClick, finishShape, takeBack } from './place';
import { addTool } from './table';
import { typedDiameter } from './typed';

/** The lines clicked so far. */
const linesOf = (s: Making): LineEntity[] =>
  s.clicks.flatMap(({ on }) => {
    const e = on && s.E(on);
    return e && e.t === 'line' ? [e] : [];
  });

/** Takes the newest click for the line that it lies on. False, with a word to the user, when there is none. */
function takeLine(s: SketchEditor): boolean {
  const click = s.clicks[s.clicks.length - 1];
  const id = click.on ?? click.mid ?? click.ref?.e;
  const taken = s.clicks.slice(0, -1).some(({ on }) => on === id);
  if (!id || taken || s.E(id)?.t !== 'line') {
    toast('Click a line');
    takeBack(s);
    return false;
  }
  s.clicks[s.clicks.length - 1] = { ...click, on: id };
  s.making.pick = linesOf(s).map(e => ({ e: e.id }));
  return true;
}

function touching(
  lines: LineEntity[],
  found: { c: Vec2; r: number },
): Shape & { made: ReturnType<typeof circle> } {
  const made = circle(found.c, found.r);
  return { made, ents: [made], cons: lines.map(e => tie('tangent', [ref(made), ref(e)])) };
}

const between = (s: Making, [l1, l2]: LineEntity[], p: Vec2) =>
  tangentCircle2(l1, l2, p, (typedSize(s) ?? 0) / 2);

addTool('circlet', {
  place(s) {
    if (s.clicks.length < 3) {
      if (takeLine(s)) awaitClick(s);
      return;
    }
    const lines = linesOf(s).slice(0, 2);
    const found = between(s, lines, s.clicks[2].p);
    if (!found) return takeBack(s);
    const shape = touching(lines, found);
    shape.cons.push(...typedDiameter(s, shape.made));
    finishShape(s, shape);
  },
  preview(s) {
    const found = s.cur && s.clicks.length === 2 && between(s, linesOf(s), s.cur.p);
    return found ? [circle(found.c, found.r)] : [];
  },
});

addTool('circle3t', {
  place(s) {
    if (!takeLine(s)) return;
    if (s.clicks.length < 3) return awaitClick(s);
    const lines = linesOf(s);
    const found = tangentCircle3(lines, s.clicks[2].p);
    if (found) return finishShape(s, touching(lines, found));
    toast('No circle fits those lines');
    s.pick.pop();
    takeBack(s);
  },
  preview(s) {
    if (!s.cur || !s.mouse || s.clicks.length !== 2) return [];
    const lines = linesOf(s);
    const third = s.E(curveAt(s, s.mouse.x, s.mouse.y, REACH, new Set(lines.map(e => e.id)))?.id ?? '');
    const found = third?.t === 'line' && tangentCircle3([...lines, third], s.cur.p);
    return found ? [circle(found.c, found.r)] : [];
  },
});
