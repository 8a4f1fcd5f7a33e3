// The tools that tie curves and points together. Each collects picks until the first of them fit.
import { toast } from '../../../ui/messages';
import type { EditedSketch } from '../sketch-editor';
import { addTool } from '../tools/table';
import type { PickItem } from '../types';
import { addConstraints } from './add';
import { type FlowTarget, flowInto } from './curvature';
import { toggleFix } from './fix';
import { fromPicks, picked } from './rules';

type Take = (s: EditedSketch, picks: PickItem[]) => boolean;

const take =
  (tool: string): Take =>
  (s, picks) => {
    const wanted = fromPicks(tool, picks, s.ents);
    if (wanted) addConstraints(s, wanted);
    return !!wanted;
  };

const TAKES: Record<string, Take> = {
  ...Object.fromEntries(
    ['c_coin', 'c_col', 'c_conc', 'c_mid', 'c_par', 'c_perp', 'c_hv', 'c_eq'].map(id => [id, take(id)]),
  ),
  c_tan(s, picks) {
    const kinds = picked(picks, s.ents).flatMap(({ curve }) => curve?.t ?? []);
    if (!kinds.slice(0, 2).some(t => !['line', 'circle', 'arc'].includes(t))) return take('c_tan')(s, picks);
    toast('Only lines, circles and arcs can be made tangent');
    return true;
  },
  c_sym(s, picks) {
    const third = picked(picks, s.ents)[2];
    if (!third || third.curve?.t === 'line') return take('c_sym')(s, picks);
    toast('The third pick must be a line');
    return true;
  },
  c_poly(s, picks) {
    const done = take('c_poly')(s, picks);
    if (!done && picked(picks, s.ents)[0]?.curve?.t === 'line')
      toast('Pick a side of a closed shape made of straight lines');
    return done;
  },
  c_fix(s, picks) {
    const [first] = picked(picks, s.ents);
    if (first) toggleFix(s, first.ref);
    return !!first;
  },
  c_curv(s, picks) {
    const curves = picked(picks, s.ents)
      .slice(0, 2)
      .map(({ curve }) => curve);
    const spline = curves.find(e => e?.t === 'spline');
    const into = curves.find((e): e is FlowTarget => e?.t === 'line' || e?.t === 'circle' || e?.t === 'arc');
    if (spline?.t !== 'spline' || spline.pts.length < 3 || !into) return false;
    flowInto(s, spline, into);
    return true;
  },
};

for (const [id, fits] of Object.entries(TAKES)) addTool(id, { take: fits });
