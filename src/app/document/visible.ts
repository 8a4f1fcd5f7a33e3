// The bodies that the user has not hidden: what is exported, inspected, drawn and simulated.
import type { BodyRecord } from '../../engine/kernel/types';
import { A } from '../state';

export const visibleBodies = (): BodyRecord[] =>
  A.result.bodies.filter(body => !A.hidden.bodies.has(body.key));

/** What a new view leaves out: none where nothing would be left. */
export function hiddenBodies(): string[] {
  const { bodies } = A.result;
  const hidden = bodies.map(({ key }) => key).filter(key => A.hidden.bodies.has(key));
  return hidden.length < bodies.length ? hidden : [];
}
