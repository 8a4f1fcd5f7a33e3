// A flat sketch on a bent wall: some of its letters may be buried in the wall, hang in the air or end up as closed
// hollows, while the others come out well.
import { calledBody, warn } from '../../evaluation';
import { facesOf, partsOf, reversed, solidsOf, surfaceKey } from '../../occt';
import { offsetPlane } from '../../planes';
import type { BodyRecord, KernelShape, PlaneFrame } from '../../types';
import { areaIn, type Marks, missInPart } from './beside-wall';

interface Pieces {
  shape: KernelShape;
  solids: number;
  hollows: number;
}

const piecesOf = (shape: KernelShape): Pieces => {
  const solids = solidsOf(shape).length;
  return { shape, solids, hollows: partsOf(shape, 'shell').length - solids };
};

export const countPieces = (bodies: readonly BodyRecord[]): Map<string, Pieces> =>
  new Map(bodies.map(({ key, shape }) => [key, piecesOf(shape)]));

/** Warns of those that the user would miss. `before` is from `countPieces`; the solids are those of the drawings. */
export function warnOfLostMarks(
  bodies: readonly BodyRecord[],
  before: Map<string, Pieces>,
  solids: readonly KernelShape[],
  marks: Marks,
): void {
  const { plane, depth, isSunk } = marks;
  let areApart = false;
  for (const body of bodies) {
    const old = before.get(body.key);
    if (!old || body.shape.faceted) continue;
    const now = piecesOf(body.shape);
    const [apart, closed] = [now.solids - old.solids, now.hollows - old.hollows];
    areApart ||= apart > 0;
    if (!isSunk && apart > 0)
      warn(
        `${shapes(apart)} not touch ${calledBody(body)} and would fall off — move the sketch into the wall`,
      );
    if (isSunk && closed > 0)
      warn(
        `${shapes(closed)} not come to the surface of ${calledBody(body)}, but make a closed hollow inside — move the sketch out to the surface`,
      );
  }
  const seen = seenOf(bodies, solids, isSunk);
  const missing = solids.length - seen.length;
  if (!isSunk && arePartlyBuried(bodies, seen, offsetPlane(plane, depth)))
    warn('The wall hides parts of the raised shapes — move the sketch outwards, or make the depth larger');
  // Where nothing at all has changed, the operation has said so.
  if (missing === solids.length) return;
  // Who is told of whole shapes will look at the others too.
  if (!(isSunk ? missing : areApart) && missInPart(...changed(bodies, before), marks))
    warn(
      isSunk
        ? 'Parts of the sunk shapes lie outside the wall and leave no mark — move the sketch into the wall, or make the depth larger'
        : 'Parts of the raised shapes hang in the air beside the wall — move the sketch into the wall',
    );
  if (!missing) return;
  warn(
    isSunk
      ? `${shapes(missing)} not reach the wall — move the sketch into it, or make the depth larger`
      : `${shapes(missing)} not come out of the wall — move the sketch outwards, or make the depth larger`,
  );
}

/** The shapes of the bodies that the marks have changed, before and after. */
function changed(
  bodies: readonly BodyRecord[],
  before: Map<string, Pieces>,
): [walls: KernelShape[], made: KernelShape[]] {
  const made = bodies.map(({ shape }) => shape);
  const walls = [...before.values()].map(({ shape }) => shape);
  return [walls.filter(shape => !made.includes(shape)), made.filter(shape => !walls.includes(shape))];
}

const shapes = (count: number) =>
  count === 1 ? '1 shape of the sketch does' : `${count} shapes of the sketch do`;

/** A wall that bulges may swallow half a letter: then the tops are smaller than they were drawn. */
function arePartlyBuried(
  bodies: readonly BodyRecord[],
  marks: readonly KernelShape[],
  top: PlaneFrame,
): boolean {
  if (bodies.some(({ shape }) => shape.faceted)) return false;
  const tops = (shapes: readonly KernelShape[]) => areaIn(top, shapes.flatMap(facesOf));
  return tops(bodies.map(({ shape }) => shape)) < 0.99 * tops(marks);
}

/** Marks that have left a side of their own. Letters on one line share the planes of their feet. */
function seenOf(
  bodies: readonly BodyRecord[],
  marks: readonly KernelShape[],
  isSunk: boolean,
): KernelShape[] {
  const keys = marks.map(
    mark => new Set(facesOf(mark).map(face => surfaceKey(isSunk ? reversed(face) : face))),
  );
  const uses = new Map<string, number>();
  for (const key of keys.flatMap(own => [...own])) uses.set(key, (uses.get(key) ?? 0) + 1);
  const there = new Set(bodies.flatMap(({ shape }) => (shape.faceted ? [] : facesOf(shape).map(surfaceKey))));
  return marks.filter((_, i) => {
    const sides = [...keys[i]].filter(key => uses.get(key) === 1);
    return !sides.length || sides.some(key => !key || there.has(key));
  });
}
