import { type Mat4, m4I, m4Mul } from '../../../base/vec';
import { moved } from '../occt';
import type { BodyRecord } from '../types';

/** Moves a body as a whole, and notes the way for what shows it by itself. */
export function carry(body: BodyRecord, m: Mat4): void {
  body.shape = moved(body.shape, m);
  body.carried = m4Mul(m, body.carried ?? m4I());
}
