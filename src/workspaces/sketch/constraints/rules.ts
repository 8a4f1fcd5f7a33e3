// Which constraints the picks of a constraint tool make. A tool takes its first picks that fit;
// null while they do not.
import { dist, dot, mul, sub, unit } from '../../../base/vec2';
import {
  getPt,
  lineDir,
  type LineEntity,
  type SketchEntity,
  type SketchPointRef,
} from '../../../engine/sketchcore';
import { type NewConstraint, tie } from '../shapes';
import type { PickItem } from '../types';
import { closedLoop } from './closed-loop';

interface Picked {
  ref: SketchPointRef;
  /** Set when the whole curve was picked, not one of its points. */
  curve?: SketchEntity;
}
type Rule = (picks: Picked[], ents: SketchEntity[]) => NewConstraint[] | null;

const isPoint = (p?: Picked): p is Picked => !!p && !p.curve;
const isCurve = (p?: Picked): p is Picked => !!p?.curve;
const isA =
  (...kinds: SketchEntity['t'][]) =>
  (p?: Picked): p is Picked =>
    !!p?.curve && kinds.includes(p.curve.t);
const isLine = isA('line');
const isRound = isA('circle', 'arc');
const hasCentre = isA('circle', 'arc', 'ellipse', 'polygon');
const hasRadius = isA('circle', 'arc', 'polygon');

const key = (p: Picked, k: string): SketchPointRef => ({ e: p.ref.e, k });

/** Two picks of the same kind give one constraint between them. */
const both =
  (t: NewConstraint['t'], ...tests: ((p?: Picked) => p is Picked)[]): Rule =>
  ([p, q]) =>
    tests.some(test => test(p) && test(q)) ? [tie(t, [p.ref, q.ref])] : null;

/** A point and a curve, picked in either order; the point comes first. */
const pointOn =
  (t: NewConstraint['t'], fits: (p?: Picked) => p is Picked): Rule =>
  ([p, q]) => {
    if (isPoint(p) && fits(q)) return [tie(t, [p.ref, q.ref])];
    return isPoint(q) && fits(p) ? [tie(t, [q.ref, p.ref])] : null;
  };

const RULES: Record<string, Rule> = {
  c_coin: (picks, ents) =>
    both('coincident', isPoint)(picks, ents) ?? pointOn('coincident', isCurve)(picks, ents),
  c_col: both('collinear', isLine),
  c_conc: both('concentric', isRound),
  c_mid: pointOn('midpoint', isLine),
  c_par: both('parallel', isLine),
  c_perp: both('perpendicular', isLine),
  c_eq: both('equal', isLine, isRound),
  c_hv: ([p, q], ents) => {
    if (p?.curve?.t === 'line') return [tie(nearerAxis(lineDir(p.curve)), [p.ref])];
    if (!isPoint(p) || !isPoint(q)) return null;
    return [tie(nearerAxis(sub(getPt(ents, q.ref)!, getPt(ents, p.ref)!)), [p.ref, q.ref])];
  },
  c_tan: ([p, q]) => {
    if (!(isLine(p) && isRound(q)) && !(isRound(p) && (isLine(q) || isRound(q)))) return null;
    return [tie('tangent', [p.ref, q.ref], isInside(p.curve!, q.curve!) ? { inner: true } : {})];
  },
  c_sym: ([p, q, mirror]) => {
    if (!isLine(mirror)) return null;
    const across = (a: SketchPointRef, b: SketchPointRef) => tie('symmetric', [a, b, mirror.ref]);
    if (isPoint(p) && isPoint(q)) return [across(p.ref, q.ref)];
    if (isLine(p) && isLine(q)) {
      const [from, to] = mirrorsBackwards(p, q, mirror) ? ['b', 'a'] : ['a', 'b'];
      return [across(key(p, 'a'), key(q, from)), across(key(p, 'b'), key(q, to))];
    }
    if (!hasCentre(p) || !hasCentre(q)) return null;
    const centres = across(key(p, 'c'), key(q, 'c'));
    return hasRadius(p) && hasRadius(q) ? [centres, tie('equal', [p.ref, q.ref])] : [centres];
  },
  c_poly: ([p], ents) => {
    const loop = p?.curve?.t === 'line' ? closedLoop(ents, p.curve) : null;
    return (
      loop && [
        tie(
          'polygon',
          loop.map(side => ({ e: side.id })),
        ),
      ]
    );
  },
};

const nearerAxis = ([x, y]: number[]) => (Math.abs(x) >= Math.abs(y) ? 'horizontal' : 'vertical');

/** Opposite sides of a rectangle run opposite ways: start on start would squeeze them to nothing. */
function mirrorsBackwards(...lines: Picked[]): boolean {
  const [d, other, axis] = lines.map(({ curve }) => unit(lineDir(curve as LineEntity)));
  return dot(sub(mul(axis, 2 * dot(d, axis)), d), other) < 0;
}

/** One round curve touches the other from inside when the larger one holds its centre. */
export function isInside(e: SketchEntity, other: SketchEntity): boolean {
  if (e.t === 'line' || other.t === 'line') return false;
  return dist(e.c, other.c) < Math.max(e.r, other.r);
}

/** The constraints that the picks make, or null. A curve or point picked again adds nothing. */
export function fromPicks(tool: string, picks: PickItem[], ents: SketchEntity[]): NewConstraint[] | null {
  return RULES[tool](picked(picks, ents), ents);
}

export function picked(picks: PickItem[], ents: SketchEntity[]): Picked[] {
  const seen = new Map<string, Picked>();
  for (const { pt, e } of picks) {
    const ref = pt ?? { e: e! };
    const curve = pt ? undefined : ents.find(other => other.id === e);
    if (pt || curve) seen.set(`${ref.e}|${ref.k}`, { ref, curve });
  }
  return [...seen.values()];
}
