// A cantilever hook standing on a face: a beam with a barb that ramps back to its top.
import { orZero, sizeOr } from '../../evaluation';
import { toRadians } from '../../../../base/numbers';
import { add, cross, scale, type Vec2, type Vec3 } from '../../../../base/vec';
import { applyOp } from '../../bodies';
import { extrude, polygonFace } from '../../occt';
import { planeY, toWorld } from '../../planes';
import { footing } from '../picked';
import { feature } from '../registry';
import { grounded } from './foot';

declare module '../../types' {
  interface FeatureFields {
    snapfit: {
      p: Vec3;
      n?: Vec3;
      angle?: number;
      length?: number;
      thick?: number;
      width?: number;
      hookDepth?: number;
      hookLength?: number;
    };
  }
}

// Builds the hook as a side profile in a plane standing on the face, extrudes it across its width,
// then hands it to `grounded` with a foot outline before it is applied to the targets from
// `footing`.
feature('snapfit', (f, bodies) => {
  if (!f.p) throw new Error('Pick where the hook goes');
  const length = sizeOr(f.length, 10, 'length');
  const thick = sizeOr(f.thick, 1.5, 'thickness');
  const width = sizeOr(f.width, 6, 'width');
  const barb = sizeOr(f.hookDepth, 1, 'catch depth');
  // The ramp takes at most 60% of the length, so some straight beam stays below the barb: a length
  // of 3 cuts the default 2.5 to 1.8.
  const ramp = Math.min(0.6 * length, sizeOr(f.hookLength, 2.5, 'ramp height'));
  if (!(length > ramp && Math.min(ramp, thick, width, barb) > 0)) throw new Error('Check the snap-fit sizes');

  const { p: o, x: along, n: up, targets, ground } = footing(bodies, f, 'hook');
  const base = { o, x: along, n: up };
  const angle = toRadians(orZero(f.angle, 'angle'));
  const x = add(scale(base.x, Math.cos(angle)), scale(planeY(base), Math.sin(angle)));
  const n = cross(x, base.n);
  // Starting half a width back centres the hook on the picked point across its width. Its
  // thickness is not centred: it grows from the point along x, the way the barb faces.
  const side = { o: add(base.o, scale(n, -width / 2)), x, n };
  // With the default sizes the catch juts from 1.5 to 2.5 at height 7.5, then slopes back to 1.5
  // at 10.
  const outline: Vec2[] = [
    [0, 0],
    [thick, 0],
    [thick, length - ramp],
    [thick + barb, length - ramp],
    [thick, length],
    [0, length],
  ];
  const hook = extrude(polygonFace(outline.map(p => toWorld(side, p))), scale(n, width));
  const [a, b] = [[0, 0], [thick, 0]].map(([u, v]) => toWorld(side, [u, v])); // biome-ignore format: a pair
  const foot = () => polygonFace([a, b, add(b, scale(n, width)), add(a, scale(n, width))]);
  applyOp(bodies, grounded(hook, foot, up, ground), f.op ?? 'join', f.id, { targets });
});
