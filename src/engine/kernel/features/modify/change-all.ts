import { existingBody } from '../../bodies';
import type { BodyRecord, KernelShape } from '../../types';

/** Changes all bodies that have picked faces, or none where one cannot be changed. */
export function changeAll(
  bodies: BodyRecord[],
  picked: Map<BodyRecord, KernelShape[]>,
  change: (body: BodyRecord, faces: KernelShape[]) => KernelShape,
): void {
  const changed = [...picked].map(([body, faces]) => ({ key: body.key, shape: change(body, faces) }));
  for (const { key, shape } of changed) existingBody(bodies, key).shape = shape;
}
