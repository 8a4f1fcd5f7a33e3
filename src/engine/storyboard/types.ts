// Storyboards as the design file keeps them. Times are seconds, angles degrees, lengths millimetres.
import type { Mat4, Vec3 } from '../../base/vec';
import type { PickFingerprint } from '../kernel/types';

interface Timed {
  id: string;
  name: string;
  bodies: string[];
  start: number;
  end: number;
}

export type WorldAxis = 'x' | 'y' | 'z';

export interface TransformAction extends Timed {
  kind: 'transform';
  t: Vec3;
  axis: WorldAxis;
  angle: number;
  /** Stays where it was recorded, wherever earlier actions have moved the bodies. */
  pivot: Vec3;
  /** Of its bodies, when the pivot last went with them. */
  middle?: Vec3;
}

export interface ViewAction extends Timed {
  kind: 'view';
  pos: Vec3;
  target: Vec3;
  up?: Vec3;
}

export interface CalloutAction extends Timed {
  kind: 'callout';
  /** On the first body in its home place. */
  at: Vec3;
  text: string;
  /** By which its place is found again. */
  seat?: PickFingerprint;
  /** What it was put on is no longer there. */
  lost?: true;
}

export type StoryboardAction =
  | TransformAction
  | ViewAction
  | CalloutAction
  | (Timed & { kind: 'visibility'; visible: boolean })
  | (Timed & { kind: 'restore' });

export interface Storyboard {
  id: string;
  name: string;
  /** In the order in which they were added. */
  actions: StoryboardAction[];
}

export interface StoryboardPose {
  /** By body key. */
  state: Map<string, { m: Mat4; visible: boolean }>;
  /** The view action that began last, and how far it has come. */
  camAct: { a: ViewAction; f: number } | null;
}

/** What a storyboard needs to know of a body in its home place. */
export interface StagedBody {
  key: string;
  comp?: string;
  visible: boolean;
  box: [min: Vec3, max: Vec3];
}
