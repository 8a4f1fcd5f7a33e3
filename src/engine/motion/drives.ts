// From the drives that were set to the place of every component that they move.
import type { Mat4 } from '../../base/vec';
import { clampDrive, movingWith, placementOf } from './joints';
import { closeLoops } from './linkage';
import { linkValue } from './links';
import type { JointDrives, Mechanism } from './types';

/** The drives after limits and motion links. A link's result replaces a direct drive. */
export function effectiveDrives({ joints, links }: Mechanism, set: JointDrives): JointDrives {
  const drives = new Map(Object.entries(set).map(([id, drive]) => [id, clampDrive(joints.get(id), drive)]));
  for (const link of links) {
    const driver = drives.get(link.j1);
    if (driver) drives.set(link.j2, clampDrive(joints.get(link.j2), linkValue(link, driver)));
  }
  return Object.fromEntries(drives);
}

/** By component. Of two drives that move one component the later holds, unless they are part of a linkage. */
export function drivenPlaces(mechanism: Mechanism, drives: JointDrives): Map<string, Mat4> {
  const places = new Map<string, Mat4>();
  for (const [id, drive] of Object.entries(drives)) {
    const joint = mechanism.joints.get(id);
    if (!joint?.axis || joint.kind === 'rigid') continue;
    const place = placementOf(joint.axis, drive);
    for (const comp of movingWith(joint.comp1, joint.comp2, mechanism.rigid)) places.set(comp, place);
  }
  return new Map([...places, ...closeLoops(mechanism, drives)]);
}
