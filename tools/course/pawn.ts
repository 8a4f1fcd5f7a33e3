// A mesh such as one finds on the internet, for the lessons that mend and cut one.
import { stlBytes } from '../../src/engine/meshops';

const AROUND = 64;
/** Radius and height, from the ground up. */
const OUTLINE: [radius: number, z: number][] = [
  ...[[16, 0], [16, 5], [14.5, 7], [13, 8], [11, 10], [9, 13], [7.6, 17], [6.7, 22], [6.2, 27], [6, 32]],
  ...[[10, 34], [10, 36], [6.5, 37.4]],
  ...Array.from({ length: 21 }, (_, i) => {
    const angle = -0.86 + (i * (Math.PI / 2 + 0.86)) / 21;
    return [10 * Math.cos(angle), 45 + 10 * Math.sin(angle)];
  }),
] as [number, number][]; // biome-ignore format: points

/** A chess pawn, as an STL file. In a torn one, a piece of the head is missing. */
export function pawn(torn = false): Uint8Array {
  const pos = OUTLINE.flatMap(([radius, z]) =>
    Array.from({ length: AROUND }, (_, i) => (2 * Math.PI * i) / AROUND).flatMap(angle => [
      radius * Math.cos(angle),
      radius * Math.sin(angle),
      z,
    ]),
  );
  const [foot, top] = [pos.length / 3, pos.length / 3 + 1];
  pos.push(0, 0, 0, 0, 0, 55);
  const triangles = OUTLINE.flatMap((_, row) =>
    Array.from({ length: AROUND }, (_, i): number[][] => {
      const [a, b] = [i, (i + 1) % AROUND].map(k => row * AROUND + k);
      const lid = row === 0 ? [[foot, b, a]] : [];
      if (row === OUTLINE.length - 1) return [[a, b, top]];
      return [...lid, [a, b, b + AROUND], [a, b + AROUND, a + AROUND]];
    }).flat(),
  );
  const isGone = ([corner]: number[]) => Math.hypot(pos[3 * corner] - 5, pos[3 * corner + 1] + 7, pos[3 * corner + 2] - 48) < 2.4; // biome-ignore format: one line
  const left = torn ? triangles.filter(corners => !isGone(corners)) : triangles;
  return stlBytes(Float64Array.from(pos), Uint32Array.from(left.flat()));
}
