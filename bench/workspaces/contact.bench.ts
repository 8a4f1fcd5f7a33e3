/*
 * Times a search for contact that never finds any, so the slider goes the whole way from -20 to
 * 20. Each step moves the smaller ring along its axis and asks contactPairs whether the two meshes
 * touch.
 */
import { Mesh, TorusGeometry } from 'three';
import { test } from 'vitest';
import { driveToContact } from '../../src/engine/motion/contact';
import { contactPairs } from '../../src/workspaces/assembly/motion/contact';
import { median, ms, report, timeOf } from '../measure';

test('a slider move of 80 steps with two parts of 50,000 triangles', () => {
  // One ring passes through the other with 1 mm to spare: their boxes overlap at every step.
  const parts = [40, 19].map(radius => ({
    key: `${radius}`,
    comp: `${radius}`,
    mesh: new Mesh(new TorusGeometry(radius, 10, 100, 250)),
  }));
  const touches = ({ dist }: { dist: number }) => {
    parts[1].mesh.position.z = dist;
    // Nothing renders here, so the world matrix has to be brought up to date by hand after the
    // move.
    parts[1].mesh.updateMatrixWorld();
    return contactPairs(parts as Parameters<typeof contactPairs>[0]).size > 0;
  };
  // The very first query, timed alone, is the yardstick for the whole move.
  const trees = timeOf(() => touches({ dist: 0 }));
  const move = median(() => driveToContact({ angle: 0, dist: -20 }, { angle: 0, dist: 20 }, touches), 3);
  report(
    '80 steps of contact (wanted: 500 ms)',
    ms(move),
    `${(move / trees).toFixed(2)} x building both trees`,
  );
});
