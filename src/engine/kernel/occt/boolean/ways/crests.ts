// Where two rings that would lie flat on one plate cross, they touch each other in points of that plate, and the kernel may
// lose the curve there. With the circles along which they lie on it as edges, it comes to a corner instead.
import { cross, dist, dot, len, sub } from '../../../../../base/vec';
import { TAU } from '../../../../../base/vec2';
import type { KernelShape } from '../../../types';
import { circle } from '../../build';
import { areAllOf } from '../run/limits';
import { bboxOverlap } from '../../measure';
import { splitBy } from '../run/operate';
import { KernelFailure } from '../../runtime';
import { crestsOf, facesOf, parameterRange, type RoundAxis, surfaceType, unpack } from '../../shape';

interface Crest extends RoundAxis {
  ring: KernelShape;
}

const SAME = 1e-5;
const known = new WeakMap<KernelShape, readonly Crest[]>();

/** Those circles of all rings of a solid, unless they are edges already, as on a rounded rim. */
function crestsIn(shape: KernelShape): readonly Crest[] {
  let found = known.get(shape);
  if (found) return found;
  const rings = shape.faceted ? [] : facesOf(shape).filter(face => surfaceType(face) === 'TORUS');
  found = rings.flatMap(ring =>
    crestsOf(ring).flatMap((crest, i) => (goesOver(ring, i) ? { ...crest, ring } : [])),
  );
  known.set(shape, found);
  return found;
}

/** Whether a ring has something on both sides of its lower or upper crest. */
function goesOver(ring: KernelShape, i: number): boolean {
  const [from, to] = parameterRange(ring).v;
  const after = ((((i - 0.5) * Math.PI - from) % TAU) + TAU) % TAU;
  return to - from > TAU - SAME || (after > SAME && after < to - from - SAME);
}

function doMeet(a: Crest, b: Crest): boolean {
  const apart = dist(a.o, b.o);
  return (
    apart > SAME &&
    apart > Math.abs(a.r - b.r) - SAME &&
    apart < a.r + b.r + SAME &&
    Math.abs(dot(sub(b.o, a.o), a.d)) < SAME &&
    len(cross(a.d, b.d)) < SAME &&
    bboxOverlap(a.ring, b.ring)
  );
}

/** The crests of each solid that cross or touch those of another. */
const meetingCrests = (inputs: readonly KernelShape[]): Crest[][] => {
  const all = inputs.map(crestsIn);
  return all.map((own, i) => {
    const others = all.toSpliced(i, 1).flat();
    return own.filter(crest => others.some(other => doMeet(crest, other)));
  });
};

export const haveMeetingCrests = (inputs: readonly KernelShape[]): boolean =>
  meetingCrests(inputs).some(crests => crests.length);

/** The same solids with those crests as edges. */
export const partedAtCrests = (inputs: readonly KernelShape[]): KernelShape[] =>
  meetingCrests(inputs).map((crests, i) => {
    // A ring may come in several pieces.
    const isNew = (a: Crest, k: number) => !crests.slice(0, k).some(b => isOne(a, b));
    const lines = crests.filter(isNew).map(({ o, d, r }) => circle(o, d, r));
    if (!lines.length) return inputs[i];
    const parted = unpack(splitBy(inputs[i], lines));
    // Where an outline touches itself, as it does after a bar and a ring of one height were cut, a new line may spoil its face.
    if (!areAllOf([parted], inputs[i])) throw new KernelFailure('a face was spoilt');
    return parted;
  });

const isOne = (a: Crest, b: Crest): boolean => dist(a.o, b.o) + Math.abs(a.r - b.r) < SAME;
