// For tests: what every edit must keep true of a cage.
import { expect } from 'vitest';
import { cross, dot } from '../../base/vec';
import { type FormCage, sidesOf } from './cage';

/** Every edge is run once each way. */
export function expectWatertight(cage: FormCage): void {
  const sides = cage.faces.flatMap(sidesOf);
  const forwards = sides.map(String).sort();
  expect(new Set(forwards).size).toBe(sides.length);
  expect(sides.map(([a, b]) => `${b},${a}`).sort()).toEqual(forwards);
}

/** Negative when the faces look inwards. */
export const signedVolume = ({ verts, faces }: FormCage): number =>
  faces
    .flatMap(face => sidesOf(face).map(([a, b]) => dot(verts[face[0]], cross(verts[a], verts[b]))))
    .reduce((sum, v) => sum + v / 6, 0);

export const counts = (cage: FormCage) => [cage.verts.length, cage.faces.length];
export const near = (...p: number[]) => p.map(c => expect.closeTo(c, 9));
