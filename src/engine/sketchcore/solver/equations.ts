// Turns constraints into equations: a formula, and the places of its arguments in one list of numbers.
import { TAU } from '../../../base/vec2';
import type { ConstraintKind, SketchConstraint, SketchEntity, SketchPointRef } from '../types';
import { Contacts } from './contacts';
import * as F from './formulas';
import { type DerivedPoint, Numbers } from './numbers';
import { onCurve } from './on-curve';

export interface Equation {
  formula: F.Formula;
  args: number[];
  v: number;
  /** How much it counts while solving. */
  weight: number;
  /** Arguments that have to be worked out first. */
  derived: DerivedPoint[];
  /** Triples: the place of a number that may move, the argument it acts through, the place of its rate. */
  terms: number[];
}

export class Equations {
  readonly list: Equation[] = [];
  readonly numbers: Numbers;
  /** The derivatives that the formula evaluated last left. */
  g = new Float64Array(0);
  private own: SketchConstraint[] | null = null;
  private contacts: Contacts | null = null;

  constructor(ents: SketchEntity[]) {
    this.numbers = new Numbers(ents);
  }

  /** Takes in constraints; the sketch's own come first, before any that only pull. */
  add(cons: SketchConstraint[], weight = 1): void {
    this.own ??= cons;
    for (const c of cons) {
      // Numbers that no equation moves in the end still count as free to move.
      for (const ref of c.refs) this.numbers.find(ref);
      if (!Object.hasOwn(ASKS, c.t)) continue;
      const add: Add = (formula, v, ...args) => this.addEquation(formula, v, weight, args);
      if (c.t !== 'tangent' || !this.addContact(c, add)) ASKS[c.t](this.numbers, c, add);
    }
  }

  /** Curves that touch where they are joined. False when they are not joined. */
  private addContact({ refs: [r0, r1], inner }: SketchConstraint, add: Add): boolean {
    const n = this.numbers;
    const [e0, e1] = [n.find(r0)?.e, n.find(r1)?.e];
    if (!e0 || !e1) return false;
    this.contacts ??= new Contacts(this.own ?? []);
    const at = this.contacts.between(e0, e1);
    const p = at ? n.point(at) : null;
    if (!p) return false;
    if (isRound(e0) && isRound(e1))
      add(inner ? F.sameDirection : F.oppositeDirection, 0, p, centre(n, r0), p, centre(n, r1));
    else if (isRound(e0) && e1.t === 'line') add(F.across, 0, centre(n, r0), p, n.line(r1));
    else if (isRound(e1) && e0.t === 'line') add(F.across, 0, centre(n, r1), p, n.line(r0));
    else return false;
    return true;
  }

  private addEquation(formula: F.Formula, v: number, weight: number, parts: Args[]): void {
    const args: number[] = [];
    for (const part of parts) {
      if (!part) return;
      for (const place of part) args.push(place);
    }
    const terms: number[] = [];
    for (let k = 0; k < args.length; k++) this.numbers.addTerms(args[k], k, terms);
    this.list.push({ formula, args, v, weight, derived: this.numbers.derivedAmong(args), terms });
  }

  /** Call once all constraints are in. */
  seal(): void {
    this.numbers.seal();
    this.g = new Float64Array(this.list.reduce((most, eq) => Math.max(most, eq.args.length), 12));
    // Long lines answer to their directions as stiffly as to their lengths.
    for (const eq of this.list) {
      const perRadian = F.PER_RADIAN.get(eq.formula);
      if (perRadian) eq.weight *= this.shorterLine(eq) / perRadian;
    }
  }

  private shorterLine({ args, derived }: Equation): number {
    const { x } = this.numbers;
    for (const point of derived) this.numbers.refresh(point);
    const [l0, l1] = [0, 4].map(i =>
      Math.hypot(x[args[i + 2]] - x[args[i]], x[args[i + 3]] - x[args[i + 1]]),
    );
    return Math.min(l0, l1) || 1;
  }

  /** The residual of an equation, without its weight. With `derive`, its derivatives are left in `g`. */
  evaluate(eq: Equation, derive = false): number {
    for (const point of eq.derived) this.numbers.refresh(point);
    return eq.formula(this.numbers.x, eq.args, eq.v, this.g, derive);
  }
}

/** Places of arguments, or null when a reference leads nowhere: the equation is then left out. */
type Args = number[] | null;
type Add = (formula: F.Formula, v: number, ...args: Args[]) => void;

const x = (p: Args): Args => p && [p[0]];
const y = (p: Args): Args => p && [p[1]];
const start = (l: Args): Args => l && [l[0], l[1]];
const end = (l: Args): Args => l && [l[2], l[3]];
const centre = (n: Numbers, ref: SketchPointRef): Args => n.point(ref && { e: ref.e, k: 'c' });

const isRound = (e: SketchEntity): boolean => e.t === 'circle' || e.t === 'arc';

function samePlace(add: Add, p: Args, q: Args): void {
  add(F.difference, 0, x(p), x(q));
  add(F.difference, 0, y(p), y(q));
}

/** What each kind of constraint asks for. */
const ASKS: Record<ConstraintKind, (n: Numbers, c: SketchConstraint, add: Add) => void> = {
  coincident(n, { refs: [r0, r1] }, add) {
    if (r1?.k !== undefined || r1?.e === 'O') samePlace(add, n.point(r0), n.point(r1));
    else if (r1) onEntity(n, n.point(r0), r1, add);
  },
  horizontal(n, { refs: [r0, r1] }, add) {
    if (r1) add(F.difference, 0, y(n.point(r0)), y(n.point(r1)));
    else add(F.difference, 0, y(start(n.line(r0))), y(end(n.line(r0))));
  },
  vertical(n, { refs: [r0, r1] }, add) {
    if (r1) add(F.difference, 0, x(n.point(r0)), x(n.point(r1)));
    else add(F.difference, 0, x(start(n.line(r0))), x(end(n.line(r0))));
  },
  parallel: (n, { refs: [r0, r1] }, add) => add(F.parallel, 0, n.line(r0), n.line(r1)),
  perpendicular: (n, { refs: [r0, r1] }, add) => add(F.perpendicular, 0, n.line(r0), n.line(r1)),
  collinear(n, { refs: [r0, r1] }, add) {
    add(F.fromLine, 0, start(n.line(r1)), n.line(r0));
    add(F.fromLine, 0, end(n.line(r1)), n.line(r0));
  },
  equal(n, { refs: [r0, r1] }, add) {
    const [l0, l1] = [n.line(r0), n.line(r1)];
    if (l0 && l1) add(F.lengthDifference, 0, l0, l1);
    else if (l0) add(F.distanceLess, 0, l0, n.radius(r1));
    else if (l1) add(F.lessDistance, 0, l1, n.radius(r0));
    else add(F.difference, 0, n.radius(r0), n.radius(r1));
  },
  tangent(n, { refs: [r0, r1], inner }, add) {
    const line = n.line(r0) ?? n.line(r1);
    const round = n.line(r0) ? r1 : r0;
    if (line) add(F.touchesLine, 0, centre(n, round), line, n.radius(round));
    else {
      const touch = inner ? F.touchInside : F.touchOutside;
      add(touch, 0, centre(n, r0), centre(n, r1), n.radius(r0), n.radius(r1));
    }
  },
  polygon: regularPolygon,
  keepr: (n, { refs: [r0], r }, add) => add(F.value, r ?? NaN, n.radius(r0)),
  concentric: (n, { refs: [r0, r1] }, add) => samePlace(add, centre(n, r0), centre(n, r1)),
  midpoint(n, { refs: [r0, r1] }, add) {
    samePlace(add, n.point(r0), n.line(r1) && n.point({ e: r1.e, k: 'm' }));
  },
  fix(n, { refs: [r0], at, vals }, add) {
    const held = at ? n.point(r0) : n.whole(r0);
    (at ?? vals)?.forEach((v, i) => {
      if (held && i < held.length) add(F.value, v, [held[i]]);
    });
  },
  symmetric(n, { refs: [r0, r1, r2] }, add) {
    add(F.middleFromLine, 0, n.point(r0), n.point(r1), n.line(r2));
    add(F.across, 0, n.point(r0), n.point(r1), n.line(r2));
  },
  len: (n, { refs: [r0], v }, add) => add(F.distance, v ?? NaN, n.line(r0)),
  dist(n, { refs: [r0, r1], mode, v }, add) {
    const [p, q] = [n.point(r0), n.point(r1)];
    if (mode === 'h') add(F.gap, v ?? NaN, x(p), x(q));
    else if (mode === 'v') add(F.gap, v ?? NaN, y(p), y(q));
    else add(F.distance, v ?? NaN, p, q);
  },
  pldist: (n, { refs: [r0, r1], v }, add) => add(F.besideLine, v ?? NaN, n.point(r0), n.line(r1)),
  diam: (n, { refs: [r0], v }, add) => add(F.twice, v ?? NaN, n.radius(r0)),
  rad: (n, { refs: [r0], v }, add) => add(F.value, v ?? NaN, n.radius(r0)),
  angle(n, { refs: [r0, r1], v, sup }, add) {
    add(sup ? F.supplement : F.angle, ((v ?? NaN) * Math.PI) / 180, n.line(r0), n.line(r1));
  },
};

function onEntity(n: Numbers, p: Args, ref: SketchPointRef, add: Add): void {
  const e = n.find(ref)?.e;
  const numbers = n.whole(ref);
  if (!e || !numbers) return;
  if (e.t === 'point') samePlace(add, p, numbers);
  else if (e.t === 'line') add(F.fromLine, 0, p, numbers);
  else if (isRound(e)) add(F.distanceLess, 0, p, numbers.slice(0, 3));
  else if (e.t === 'ellipse') add(F.onEllipse, Math.min(e.rx, e.ry), p, numbers);
  else add(onCurve(e), 0, p, numbers);
}

/** Equal sides and equal turns. One turn follows from the others, two more from the loop being closed. */
function regularPolygon(n: Numbers, c: SketchConstraint, add: Add): void {
  const sides = c.refs.map(ref => n.line(ref));
  if (sides.length < 3 || sides.includes(null)) return;
  const loop = alongLoop(n, sides as number[][]);
  for (let i = 1; i < loop.length; i++) add(F.lengthDifference, 0, loop[i], loop[0]);
  for (let i = 0; i + 3 < loop.length; i++)
    add(F.corner, Math.cos(TAU / loop.length), loop[i], loop[i + 1], loop[0]);
}

/** The sides of a loop, each running towards the next. */
function alongLoop(n: Numbers, sides: number[][]): number[][] {
  const [ax, ay, bx, by] = sides[0].map(place => n.valueAt(place));
  const tol = 0.001 * (1 + Math.hypot(bx - ax, by - ay));
  const meets = (place: number, side: number[]) =>
    [0, 2].some(
      i =>
        Math.abs(n.valueAt(side[i]) - n.valueAt(place)) +
          Math.abs(n.valueAt(side[i + 1]) - n.valueAt(place + 1)) <
        tol,
    );
  return sides.map((side, i) => {
    const next = sides[(i + 1) % sides.length];
    return meets(side[2], next) || !meets(side[0], next) ? side : [side[2], side[3], side[0], side[1]];
  });
}
