import type { Vec3 } from '../../../base/vec';
import { applyOp } from '../bodies';
import { boxBetween } from '../occt';
import { planeFromNormal, toWorld } from '../planes';
import { feature } from './registry';

/** `w` x `d` x `h` (or `size`), centred on `at` and standing on it; `dir` is one of the world's axes. */
feature('box', (f, bodies) => {
  const [w, d, h] = [f.w, f.d, f.h].map((given, i) => Number(given ?? f.size?.[i]));
  const up: Vec3 = f.dir ?? [0, 0, 1];
  const base = planeFromNormal(f.at ?? [0, 0, 0], up);
  const solid = boxBetween(toWorld(base, [-w / 2, -d / 2]), toWorld(base, [w / 2, d / 2, h]));
  applyOp(bodies, solid, f.op ?? 'new', f.id);
});
