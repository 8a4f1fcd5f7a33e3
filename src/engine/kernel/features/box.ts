import type { Vec3 } from '../../../base/vec';
import { applyOp } from '../bodies';
import { boxBetween } from '../occt';
import { feature } from './registry';

/** `w` x `d` x `h` (or `size`), centred on `at` and standing on it. */
feature('box', (f, bodies) => {
  const [w, d, h] = [f.w, f.d, f.h].map((given, i) => Number(given ?? f.size?.[i]));
  const [x, y, z]: Vec3 = f.at ?? [0, 0, 0];
  const solid = boxBetween([x - w / 2, y - d / 2, z], [x + w / 2, y + d / 2, z + h]);
  applyOp(bodies, solid, f.op ?? 'new', f.id);
});
