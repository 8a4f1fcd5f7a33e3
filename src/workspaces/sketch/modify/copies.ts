// The tools that work on the selected curves: copies that are mirrored, turned or moved, and scaling.
import { sub, TAU } from '../../../base/vec2';
import {
  type PointMap,
  rectCorners,
  reflectFn,
  rotateFn,
  scaledEnt,
  type SketchEntity,
  transformEnt,
} from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import { paramVals } from '../edit';
import type { EditedSketch, SketchEditor } from '../sketch-editor';
import { addTool } from '../tools/table';
import { sidesOf } from '../shapes';
import { askNumbers } from './ask-numbers';

const selected = (s: EditedSketch): SketchEntity[] => s.selEnts().flatMap(id => s.E(id) ?? []);

/** Nothing ties the copies of a pattern to the first. */
function addPattern(s: EditedSketch, curves: SketchEntity[], maps: PointMap[]): void {
  addCopies(s, curves, maps);
  if (!maps.length) return;
  toast(
    'Copied. A new size will change one of them alone',
    '',
    8000,
    'For holes that stay alike: make one with Hole on the finished part, and repeat it with Pattern',
  );
}

/** One undo step for all copies. */
function addCopies(s: EditedSketch, curves: SketchEntity[], maps: PointMap[], mirror = false): void {
  s.push();
  s.ents.push(...maps.flatMap(map => copyCurves(curves, map, mirror)));
}

/** An upright rectangle cannot stand at a slant, but its sides can. */
export function partsFor(curves: SketchEntity[], map: PointMap): SketchEntity[] {
  const [dx, dy] = sub(map([1, 0]), map([0, 0]));
  if (Math.abs(dx * dy) < 1e-9) return curves;
  return curves.flatMap((e): SketchEntity[] => {
    if (e.t !== 'rect') return [e];
    const { id: _, a, b, ...more } = e;
    return sidesOf(rectCorners({ a, b })).map(side => ({ ...more, ...side }));
  });
}

/** A copy of a projected curve is drawn like any other: it may move, and takes dimensions. */
export const asDrawn = ({ proj: _proj, include: _include, source: _source, ...e }: SketchEntity) =>
  e as SketchEntity;

/** A text that runs along one of the curves runs along its copy. */
export function copyCurves(curves: SketchEntity[], map: PointMap, mirror = false): SketchEntity[] {
  const parts = partsFor(curves, map);
  const copies = parts.map(e => asDrawn(transformEnt(e, map, mirror)));
  for (const copy of copies) {
    const path = copy.t === 'text' ? parts.findIndex(e => e.id === copy.path) : -1;
    if (path >= 0) copy.path = copies[path].id;
  }
  return copies;
}

/** Solves the sketch, and says so when curves do not stay where they were just put. */
export function settle(s: EditedSketch, curves: SketchEntity[]): void {
  const wanted = curves.map(paramVals);
  s.analyze();
  const held = curves.some((e, i) => paramVals(e).some((v, k) => Math.abs(v - wanted[i][k]) > 1e-3));
  if (held) toast('Dimensions or constraints hold some of these curves');
}

function finish(s: SketchEditor): void {
  s.analyze();
  s.setTool('select');
}

/** What is selected; without anything a word to the user, who then has to select first. */
function needSelected(s: SketchEditor): SketchEntity[] | null {
  const curves = selected(s);
  if (curves.length) return curves;
  toast('Select the curves first');
  s.setTool('select');
  return null;
}

addTool('skmirror', {
  click(s, { curve }) {
    const line = curve && s.E(curve.id);
    const chosen = selected(s);
    const curves = chosen.filter(e => e !== line);
    if (!curves.length) {
      if (line && !chosen.length) {
        s.sel.add(line.id);
        toast('Select more curves (Shift), then use Mirror again');
      } else toast('Select the curves to mirror first');
      return s.setTool('select');
    }
    if (line?.t !== 'line') return toast('Click a straight line to mirror across');
    addCopies(s, curves, [reflectFn(line.a, line.b)], true);
    s.sel.clear();
    finish(s);
    toast(
      'Mirrored. A new size will change one half alone',
      '',
      8000,
      'To tie the halves: Symmetry takes two curves and the mirror line, AutoConstrain joins ends that meet',
    );
  },
});

const MOST_CURVES = 10_000;

function tooMany(curves: number): boolean {
  if (curves > MOST_CURVES) toast(`A pattern can have ${MOST_CURVES} curves at the most — use fewer`, 'err');
  return curves > MOST_CURVES;
}

addTool('skcpat', {
  click(s, { point, at }) {
    const curves = needSelected(s);
    const centre = point?.p ?? at;
    if (!curves || !centre) return;
    askNumbers(s, { Count: 6 }, count => {
      const n = Math.max(2, Math.round(count));
      if (tooMany(n * curves.length)) return;
      const turns = Array.from({ length: n - 1 }, (_, i) => rotateFn(centre, ((i + 1) * TAU) / n));
      addPattern(s, curves, turns);
      finish(s);
    });
  },
});

addTool('skrpat', {
  start(s) {
    const curves = needSelected(s);
    if (!curves) return;
    const defaults = { 'Count X': 3, 'Spacing X': 10, 'Count Y': 1, 'Spacing Y': 10 };
    askNumbers(s, defaults, (countX, stepX, countY, stepY) => {
      if (tooMany(Math.max(1, countX) * Math.max(1, countY) * curves.length)) return;
      const places = (count: number) => Array.from({ length: Math.max(1, Math.round(count)) }, (_, i) => i);
      const moves = places(countX).flatMap(i =>
        places(countY).map(
          (j): PointMap =>
            ([x, y]) => [x + i * stepX, y + j * stepY],
        ),
      );
      addPattern(s, curves, moves.slice(1));
      finish(s);
    });
  },
});

addTool('skscale', {
  start(s) {
    const curves = needSelected(s);
    if (!curves) return;
    askNumbers(s, { Scale: 2 }, factor => {
      if (!(factor > 0)) return toast('Enter a value above 0');
      s.push();
      for (const e of curves) Object.assign(e, scaledEnt(e, factor));
      settle(s, curves);
      s.setTool('select');
    });
  },
});
