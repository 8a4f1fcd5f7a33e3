// The rigid-body motions that the constraints leave free.
import { scale, sub, type Vec3 } from '../../../base/vec';
import { addScaled, inner, norm2, scaleBy } from '../solver/vectors';
import { someFacets } from './faces';
import { heldAxes, type OnFaces } from './prepare';
import type { StudyConstraint } from './types';

const MOTIONS = ['Move along', 'Rotate about'].flatMap(kind => [...'XYZ'].map(axis => `${kind} ${axis}`));

export function freeMotions(constraints: OnFaces<StudyConstraint>[]): { count: number; names: string[] } {
  const held = constraints.flatMap(constraint =>
    someFacets(constraint.tris, 400).flatMap(({ corners }) =>
      corners.map(p => ({ p, axes: heldAxes(constraint) })),
    ),
  );
  // Seen from the supports themselves, so that the answer is the same wherever the part stands.
  const middle = [0, 1, 2].map(q => held.reduce((sum, { p }) => sum + p[q], 0) / held.length) as Vec3;
  const reach = held.reduce((most, { p }) => Math.max(most, Math.hypot(...sub(p, middle))), 1e-9);
  const basis: Float64Array[] = [];
  const rest = (row: Float64Array) => {
    for (const other of basis) addScaled(row, -inner(row, other), other);
    return norm2(row);
  };
  for (const { p, axes } of held) {
    const [x, y, z] = scale(sub(p, middle), 1 / reach);
    const rows = [[1, 0, 0, 0, z, -y], [0, 1, 0, -z, 0, x], [0, 0, 1, y, -x, 0]]; // biome-ignore format: a table
    for (const axis of axes) {
      const row = new Float64Array(rows[axis]);
      const left = rest(row);
      if (left > 1e-4 && basis.length < 6) basis.push(scaleBy(row, 1 / left));
    }
  }
  const names = MOTIONS.filter((_, i) => rest(new Float64Array(6).fill(1, i, i + 1)) > 0.3);
  return { count: 6 - basis.length, names };
}
