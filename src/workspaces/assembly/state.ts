import { drivenBeside } from '../../app/params/propagate';
import { A, addState } from '../../app/state';
import type { JointDrives, MotionLink, MotionStudy } from '../../engine/motion/types';

declare module '../../app/state' {
  interface AppState {
    motionLinks: MotionLink[];
    motionStudy: MotionStudy | null;
    /** Moves what is shown, not the model, and is never saved. */
    drive: JointDrives;
    /** The same after limits and motion links. */
    _effDrive: JointDrives;
    /** Driven parts stop where they touch others. */
    contactOn: boolean;
  }
}

addState({ motionLinks: [], motionStudy: null, drive: {}, _effDrive: {}, contactOn: false });
drivenBeside.push(() => A.motionLinks);
