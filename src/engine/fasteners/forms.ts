// What standard parts are put together from. All stand on the Z axis, between two heights.
import type { Vec3 } from '../../base/vec';
import { polar, TAU } from '../../base/vec2';
import {
  attempt,
  chamfer,
  circleOf,
  cut,
  cylinder,
  edgesOf,
  extrude,
  fillet,
  polygonFace,
} from '../kernel/occt';
import type { KernelShape } from '../kernel/types';

export const UP: Vec3 = [0, 0, 1];

export const rod = (diameter: number, from: number, to: number): KernelShape =>
  cylinder(diameter / 2, to - from, [0, 0, from], UP);

/** With a bore right through what lies between the two heights. */
export const bored = (shape: KernelShape, diameter: number, from: number, to: number): KernelShape =>
  cut(shape, [rod(diameter, from - 0.5, to + 0.5)]);

export const ring = (inside: number, outside: number, from: number, to: number): KernelShape =>
  bored(rod(outside, from, to), inside, from, to);

export function hexPrism(acrossFlats: number, height: number, base = 0): KernelShape {
  const corners = Array.from(
    { length: 6 },
    (_, i): Vec3 => [...polar([0, 0], acrossFlats / Math.sqrt(3), (TAU * i) / 6), base],
  );
  return extrude(polygonFace(corners), [0, 0, height]);
}

const rimAt = (shape: KernelShape, z: number): KernelShape[] =>
  edgesOf(shape).filter(edge => {
    const round = circleOf(edge);
    return round && Math.abs(round.o[2] - z) < 1e-6;
  });

/** A finish that the kernel cannot make is left out: the part is still the right one. */
export const finished = (shape: KernelShape, finish: () => KernelShape): KernelShape =>
  attempt(finish) ?? shape;

export const bevelled = (shape: KernelShape, z: number, distance: number): KernelShape =>
  finished(shape, () =>
    chamfer(
      shape,
      rimAt(shape, z).map(edge => ({ edge, distance })),
    ),
  );

export const rounded = (shape: KernelShape, z: number, radius: number): KernelShape =>
  finished(shape, () => fillet(shape, rimAt(shape, z), radius));
