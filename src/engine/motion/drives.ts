// From the drives that were set to the place of every component that they move.
import type { Mat4 } from '../../base/vec';
import { clampDrive } from './joints';
import { assemble } from './linkage';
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

/** By component. */
export const drivenPlaces = (mechanism: Mechanism, drives: JointDrives): Map<string, Mat4> =>
  assemble(mechanism, drives).places;

/** What every joint has to do for the parts to stand as the drives put them, linkages included. */
export const shownDrives = (mechanism: Mechanism, drives: JointDrives): JointDrives =>
  assemble(mechanism, drives).values;
