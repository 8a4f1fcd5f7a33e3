// Centre marks, centre lines and edge extensions.
import { counted } from '../../../base/words';
import { CENTRE_DASH, COLORS } from '../../../engine/drawing/compose/pen';
import { armsOf, edgeExtension, holePattern } from '../../../engine/drawing/constructions';
import { toast } from '../../../ui/messages';
import type { Clicks, DrawingUI, Tool } from '../board';
import { hitAt, lineAt, marked, rubberBand, snapped, until } from './steps';

function* centreMark(ui: DrawingUI): Clicks {
  const { view, circle } = yield* until({}, ({ q }) => {
    const found = [hitAt(ui, q), ui.pointAt(q, true).snap].find(one => one?.circle);
    return found?.circle ? { view: found.view, circle: found.circle } : 'Click a circle';
  });
  ui.addMark(view, { kind: 'mark', c: circle.c, r: circle.r });
}

function* centreLine(ui: DrawingUI): Clicks {
  const wrong = 'Click a point of a view';
  const { view, at, p } = yield* snapped(ui, wrong);
  const end = yield* snapped(ui, wrong, view, { preview: rubberBand(p, COLORS.center, CENTRE_DASH) });
  ui.addMark(view, { kind: 'centerline', a: at, b: end.at });
}

function* pattern(ui: DrawingUI): Clicks {
  const hole = yield* until({}, ({ q }) => {
    const hit = hitAt(ui, q);
    return hit?.circle ? hit : 'Click one hole of the pattern';
  });
  const mark = holePattern(ui.sheet.geom(hole.view).circles, hole.circle);
  ui.addMark(hole.view, mark);
  const where = mark.bolt ? ' on a bolt circle' : mark.row ? ' on a centre line' : '';
  toast(`${counted(mark.cs.length, 'centre mark')}${where}`);
}

function* extension(ui: DrawingUI): Clicks {
  const edge = (step = {}) => until(step, ({ q }) => lineAt(ui, q) ?? 'Click a straight edge');
  const first = yield* edge();
  toast('Now click the second edge');
  const second = yield* edge({ preview: marked(ui, first) });
  const arms = armsOf(first, second);
  if (first.view !== second.view) toast('Pick both edges in the same view');
  else if (!arms) toast('Those edges are parallel — they never meet');
  else ui.addMark(first.view, edgeExtension(arms)!);
}

export const MARK_TOOLS: Record<string, Tool> = {
  centermark: { hint: 'Click a circle.', run: centreMark },
  centerline: { hint: 'Click two points.', run: centreLine },
  cmpattern: { hint: 'Click one hole of a pattern — all the matching holes get centre marks.', run: pattern },
  edgeext: { hint: 'Click two straight edges — thin lines extend them to where they meet.', run: extension },
};
