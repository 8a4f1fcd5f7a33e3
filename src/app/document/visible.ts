// The bodies that the user has not hidden: what is exported, inspected and simulated.
import type { BodyRecord } from '../../engine/kernel/types';
import { A } from '../state';

export const visibleBodies = (): BodyRecord[] =>
  A.result.bodies.filter(body => !A.hidden.bodies.has(body.key));
