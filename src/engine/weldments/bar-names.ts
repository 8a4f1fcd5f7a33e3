// What the faces of a bar are called. Equal bars are built once, one after the other: by the kernel's numbers alone, what
// was drilled into a bar would be in another one as soon as a line goes or the corners are cut otherwise.
import { dot, type Mat4, m4Move, m4Mul, sub, type Vec3 } from '../../base/vec';
import {
  barFrame,
  facesOf,
  giveOrigins,
  isMaking,
  middleOf,
  nameNew,
  originsOf,
  ownOrigin,
} from '../kernel/occt';
import type { KernelShape } from '../kernel/types';
import type { BuiltMember } from './members';

/** "w.3#6.4" is a face of solid 3, which was the bar or a tool that cut its end. */
const NUMBERED = /\.([^.#]*)(#[^.#]*\.\d+)$/;
const solidsOn = (face: KernelShape): string[] =>
  originsOf(face).flatMap(({ name }) => NUMBERED.exec(name)?.[1] ?? []);

/** `bar` is the one that it stays, whatever becomes of the others. */
export function nameBar(shape: KernelShape, { place, length, drawn }: BuiltMember, bar: string): void {
  nameNew(shape);
  if (!isMaking() || shape.faceted) return;
  const faces = facesOf(shape);
  const called = calledOn(faces, drawn ? solidsOn(facesOf(drawn)[0]) : [], place, bar);
  // Counted from the same point, whichever end of its line has moved.
  const start = -along(place, [0, 0, 0]);
  const frame = barFrame(m4Mul(place, m4Move([0, 0, -start])), [start, start + length]);
  for (const face of faces) {
    const before = originsOf(face);
    const now = before.flatMap(({ name }) => {
      const [, solid, number] = NUMBERED.exec(name) ?? [];
      return solid === undefined ? [] : ownOrigin(called.get(solid) + number, frame);
    });
    // Picks of older designs go by those numbers.
    giveOrigins(face, [...now, ...before.map(origin => ({ ...origin, former: true, loose: true }))]);
  }
}

/** The names of the solids that its faces are of. What cut an end is called after that. */
function calledOn(faces: readonly KernelShape[], drawn: string[], place: Mat4, bar: string) {
  const solids = [...new Set(faces.flatMap(solidsOn))].sort((a, b) => Number(a) - Number(b));
  const own = drawn.find(solid => solids.includes(solid)) ?? solids[0];
  const on = (solid: string) =>
    faces.filter(face => solidsOn(face).includes(solid)).map(face => along(place, middleOf(face)));
  const heights = on(own);
  const half = heights.reduce((sum, at) => sum + at, 0) / heights.length;
  const ends = { a: 0, z: 0 };
  return new Map(
    solids.map(solid => {
      if (solid === own) return [solid, bar];
      const end = on(solid)[0] < half ? 'a' : 'z';
      return [solid, `${bar}${end}${ends[end]++}`];
    }),
  );
}

const along = (m: Mat4, p: Vec3): number => dot(sub(p, [m[3], m[7], m[11]]), [m[2], m[6], m[10]]);
