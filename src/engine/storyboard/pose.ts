// Where a storyboard has put every body at a time. Scrubbing, playing and publishing all ask here.
import { clamp, toDegrees } from '../../base/numbers';
import { len, type Mat4, m4I, m4Move, m4Mul, m4Rot, scale, type Vec3 } from '../../base/vec';
import type {
  CalloutAction,
  StagedBody,
  Storyboard,
  StoryboardAction,
  StoryboardPose,
  TransformAction,
} from './types';

export const animDuration = (board: Pick<Storyboard, 'actions'> | null): number =>
  Math.max(1, ...(board?.actions ?? []).map(action => action.end));

const inOrder = <T extends StoryboardAction>(actions: T[]) => [...actions].sort((a, b) => a.start - b.start);

/** Smoothstep of the share of its time that an action has had. */
function eased({ start, end }: StoryboardAction, time: number): number {
  const f = clamp((time - start) / Math.max(1e-6, end - start), 0, 1);
  return f * f * (3 - 2 * f);
}

export function poseAt(
  actions: StoryboardAction[],
  time: number,
  bodies: Pick<StagedBody, 'key' | 'visible'>[],
): StoryboardPose {
  const state = new Map(bodies.map(({ key, visible }) => [key, { m: m4I(), visible }]));
  const pose: StoryboardPose = { state, camAct: null };
  for (const action of inOrder(actions)) {
    const f = eased(action, time);
    if (f <= 0) continue;
    if (action.kind === 'view') pose.camAct = { a: action, f };
    for (const body of action.bodies.flatMap(key => state.get(key) ?? [])) {
      if (action.kind === 'transform') body.m = m4Mul(moveOf(action, f), body.m);
      else if (action.kind === 'restore') body.m = partOf(body.m, 1 - f);
      else if (action.kind === 'visibility') body.visible = action.visible;
    }
  }
  return pose;
}

export const calloutsAt = (actions: StoryboardAction[], time: number): CalloutAction[] =>
  inOrder(actions.filter(a => a.kind === 'callout')).filter(a => a.start <= time && time <= a.end);

function moveOf({ t, axis, angle, pivot }: TransformAction, f: number): Mat4 {
  const about: Vec3 = axis === 'x' ? [1, 0, 0] : axis === 'y' ? [0, 1, 0] : [0, 0, 1];
  return m4Mul(m4Move(scale(t, f)), m4Rot(angle * f, pivot, about));
}

/** A share of a placement: of its move, and of its turn by the shortest way. */
function partOf(m: Mat4, share: number): Mat4 {
  const [w, ...axis] = quaternionOf(m);
  const angle = 2 * toDegrees(Math.atan2(len(axis), Math.abs(w))) * (w < 0 ? -1 : 1);
  const turn = len(axis) ? m4Rot(angle * share, [0, 0, 0], axis) : m4I();
  return m4Mul(m4Move(scale([m[3], m[7], m[11]], share)), turn);
}

/** Up to its length. Of the four ways to read it off a matrix, the one with the largest lead is exact. */
function quaternionOf(m: Mat4): [w: number, ...Vec3] {
  const ways: [number, ...Vec3][] = [
    [1 + m[0] + m[5] + m[10], m[9] - m[6], m[2] - m[8], m[4] - m[1]],
    [m[9] - m[6], 1 + m[0] - m[5] - m[10], m[1] + m[4], m[2] + m[8]],
    [m[2] - m[8], m[1] + m[4], 1 - m[0] + m[5] - m[10], m[6] + m[9]],
    [m[4] - m[1], m[2] + m[8], m[6] + m[9], 1 - m[0] - m[5] + m[10]],
  ];
  const leads = ways.map((way, i) => way[i]);
  return ways[leads.indexOf(Math.max(...leads))];
}
