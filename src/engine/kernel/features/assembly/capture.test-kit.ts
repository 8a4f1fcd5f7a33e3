// For tests: joints of a design are driven and captured, as the window does it.
import type { Mat4 } from '../../../../base/vec';
import { drivenPlaces, effectiveDrives, shownDrives } from '../../../motion/drives';
import { mechanismOf } from '../../../motion/joints';
import type { JointDrives } from '../../../motion/types';
import type { KeptDesign } from '../../picks/kept-design.test-kit';
import type { FeatureRecord } from '../../types';
import { captureAsSeen } from './as-seen';

export interface Driven {
  drives: JointDrives;
  /** By component. */
  places: Map<string, Mat4>;
}

export function drive({ features, result }: KeptDesign, set: JointDrives): Driven {
  const parts = mechanismOf(features, result.axes, []);
  const drives = effectiveDrives(parts, set);
  return { drives: shownDrives(parts, drives), places: drivenPlaces(parts, drives) };
}

/** Names the bodies that are not as they were seen. */
export function capture(design: KeptDesign, { drives, places }: Driven): string[] {
  const features = () => design.features;
  return captureAsSeen(
    {
      ...{ features, timeline: features, result: () => design.result, build: () => void design.build() },
      add: f => void features().push({ id: `back${Math.random()}`, ...f } as FeatureRecord),
      drop: id => void (design.features = features().filter(f => f.id !== id)),
    },
    drives,
    places,
  );
}
