// Project To Surface, Intersection Curve and Isoparametric Curve: curves on a face of the model, which
// stay in the sketch with their height above its plane.
import { add, cross, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../base/vec';
import {
  attempt,
  distanceTo,
  normalAt,
  parameterRange,
  parametersAt,
  piercings,
  pointAt,
  roughBounds,
  surfacePoint,
} from '../../../engine/kernel/occt';
import { toLocal3 } from '../../../engine/kernel/planes';
import type { KernelShape } from '../../../engine/kernel/types';
import { type Curve3Entity, nid } from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import type { EditedSketch } from '../sketch-editor';
import { addTool } from '../tools/table';
import { addCurves } from './flatten';
import { curveWorldAt, faceAt, type WorldCurve } from './under-click';

/** Adds what is long enough to be seen, and says how many curves that were. */
function addCurve3(s: EditedSketch, runs: Vec3[][]): number {
  const made = runs.flatMap((run): Curve3Entity[] => {
    const pts = run.filter((p, i) => !i || dist(p, run[i - 1]) >= 1e-4).map(p => toLocal3(s.plane!, p));
    const closed = pts.length > 3 && dist(pts[0], pts[pts.length - 1]) < 1e-3;
    return pts.length > 1 ? [{ id: nid(), t: 'curve3', pts, closed }] : [];
  });
  addCurves(s, made);
  return made.length;
}

/** A point for a place on the way from 0 to `steps`, or nothing where there is none. */
type Way = (place: number) => Vec3 | undefined;

/** The pieces of a way that exist, each up to where it ends and not just to the last step before. */
function piecesOf(steps: number, way: Way): Vec3[][] {
  const pieces: Vec3[][] = [];
  let before: Vec3 | undefined;
  for (let i = 0; i <= steps; i++) {
    const p = way(i);
    if (p && !before) pieces.push(i ? [lastOn(way, i, i - 1)] : []);
    if (p) pieces.at(-1)!.push(p);
    else if (before) pieces.at(-1)!.push(lastOn(way, i - 1, i));
    before = p;
  }
  return pieces;
}

function lastOn(way: Way, on: number, off: number): Vec3 {
  let found = way(on)!;
  for (let i = 0; i < 16; i++) {
    const middle = (on + off) / 2;
    const p = way(middle);
    if (p) [on, found] = [middle, p];
    else off = middle;
  }
  return found;
}

const FINE = 128;

/** Carries every line of a curve onto a face. Straight lines bend with the face, so they need points too. */
function carried({ lines }: WorldCurve, onto: () => (w: Vec3) => Vec3 | undefined): Vec3[][] {
  return lines.flatMap(line => {
    const spans = line.length - 1;
    const per = Math.ceil(FINE / spans);
    const carry = onto();
    return piecesOf(spans * per, place => {
      const i = Math.min(Math.floor(place / per), spans - 1);
      return carry(add(line[i], scale(sub(line[i + 1], line[i]), place / per - i)));
    });
  });
}

const ON = 1e-3; // millimetres

const onFace = (face: KernelShape, p: Vec3): boolean => (attempt(() => distanceTo(face, p)) ?? 0) <= ON;

/** The foot of `w` on a face. From beside the face the nearest point is one of its rim, which is none. */
function closestOnFace(face: KernelShape, w: Vec3): Vec3 | undefined {
  const p = attempt(() => surfacePoint(face, w));
  if (!p || !onFace(face, p)) return undefined;
  const up = sub(w, p);
  const isFoot = len(up) <= ON || len(cross(norm(up), normalAt(face, p))) < 0.01;
  return isFoot ? p : undefined;
}

/**
 * Finds where lines along `d` meet a face: the first at the nearest side, those after it on the same
 * side, so that a curve inside a round face does not jump to and fro.
 */
function alongOnFace(face: KernelShape, d: Vec3): (w: Vec3) => Vec3 | undefined {
  const [min, max] = roughBounds(face);
  let height: number | undefined;
  return w => {
    const reach = scale(d, dist(max, min) + dist(w, min) + 1);
    const found = attempt(() => piercings(face, sub(w, reach), add(w, reach))) ?? [];
    const from = height ?? 1e-6; // of two as near, the one along the normal
    const heightOf = (p: Vec3) => dot(sub(p, w), d);
    const away = (p: Vec3) => Math.abs(heightOf(p) - from);
    const best = found.length ? found.reduce((a, b) => (away(b) < away(a) ? b : a)) : undefined;
    height = best && heightOf(best);
    return best;
  };
}

addTool('projsurf', {
  others: true,
  click(s, { x, y }) {
    const under = faceAt(s, x, y);
    const chosen: KernelShape | undefined = s.toolState?.face;
    if (!chosen) {
      if (!under) return toast('First click the face of a body to project onto');
      s.toolState = { face: under.face };
      return toast('Now click the sketch curves to project onto that face (Esc when done)');
    }
    const curve = curveWorldAt(s, x, y);
    if (curve) {
      if (
        !addCurve3(
          s,
          carried(curve, () => w => closestOnFace(chosen, w)),
        )
      )
        toast('That curve does not land on the face');
    } else if (under) {
      s.toolState = { face: under.face };
      toast('Face changed. Click the curves to project.');
    } else toast('Click a sketch curve');
  },
});

addTool('intcurve', {
  others: true,
  click(s, { x, y }) {
    const chosen: WorldCurve | undefined = s.toolState?.curve;
    if (!chosen) {
      const curve = curveWorldAt(s, x, y, false);
      if (!curve) return toast('Click a curve from another sketch (it cannot be in this sketch)');
      s.toolState = { curve };
      return toast('Now click the face it should intersect');
    }
    const under = faceAt(s, x, y);
    if (!under) return toast('Click a face of a body');
    if (
      addCurve3(
        s,
        carried(chosen, () => alongOnFace(under.face, chosen.n)),
      )
    )
      s.toolState = null;
    else toast('The curve does not cross that face');
  },
});

const LINE = 64;

addTool('isocurve', {
  command: 'isocurveSk',
  click(s, { x, y }) {
    const under = faceAt(s, x, y);
    if (!under) return toast('Click a face of a body');
    const { face, point } = under;
    const at = attempt(() => ({ uv: parametersAt(face, point), ...parameterRange(face) }));
    if (!at) return toast('Could not read that surface');
    const { uv, u, v } = at;
    const part = ([from, to]: [number, number], place: number) => from + ((to - from) * place) / LINE;
    const lineOf = (parameters: (place: number) => [number, number]) =>
      piecesOf(LINE, place => {
        const p = attempt(() => pointAt(face, ...parameters(place)));
        return p && onFace(face, p) ? p : undefined;
      });
    const across = addCurve3(
      s,
      lineOf(place => [part(u, place), uv[1]]),
    );
    const along = addCurve3(
      s,
      lineOf(place => [uv[0], part(v, place)]),
    );
    toast(
      across || along
        ? 'Added the U and V curves through that point'
        : 'That face has no curves through there',
    );
  },
});
