// Shows the pose of the selected storyboard in the 3D view.
import { refreshOverlay } from '../../app/display/overlay';
import { setMarks } from '../../app/inspect/shown';
import { A } from '../../app/state';
import { dist, sub, type Vec3 } from '../../base/vec';
import { centreOf } from '../../engine/storyboard/explode';
import { calloutsAt, poseAt } from '../../engine/storyboard/pose';
import type { StagedBody, StoryboardAction, StoryboardPose, ViewAction } from '../../engine/storyboard/types';
import { type DisplayedBody, matrixOf, placeBody, seenAt } from '../../viewer';
import { showCallouts } from './callouts';
import { animBoard } from './state';

export const stagedBodies = (): StagedBody[] =>
  A.viewer.bodies.map(body => {
    const { key, comp, mesh } = body;
    // A storyboard moves the parts from where joints have put them.
    const { min, max } = mesh.geometry.boundingBox!.clone().applyMatrix4(matrixOf(seenAt(body, false)));
    return { key, comp, visible: !A.hidden.bodies.has(key), box: [min.toArray(), max.toArray()] };
  });

export const animCenter = (keys: string[]): Vec3 =>
  centreOf(stagedBodies().filter(body => keys.includes(body.key)));

export const animPoseAt = (actions: StoryboardAction[], time: number): StoryboardPose =>
  poseAt(actions, time, stagedBodies());

/** What an open dialog would add. Each takes the place of a stored action with its id. */
const previews = new WeakMap<object, StoryboardAction[]>();
export const preview = (cmd: object, actions: StoryboardAction[]): void => void previews.set(cmd, actions);

/** At the end of what the open dialog previews, else at the playhead. */
export function poseBodies(): void {
  const board = animBoard();
  if (!board) return;
  const extras = (A.cmd && !A.anim.playing && previews.get(A.cmd)) || [];
  const kept = board.actions.map(action => extras.find(({ id }) => id === action.id) ?? action);
  const actions = [...new Set([...kept, ...extras])];
  const time = extras.at(-1)?.end ?? A.anim.time;
  const { state, camAct } = animPoseAt(actions, time);
  for (const body of A.viewer.bodies) {
    const { m, visible } = state.get(body.key)!;
    placeBody(body, 'pose', m);
    show(body, visible);
  }
  follow(A.anim.playing ? camAct?.a : undefined);
  showCallouts(calloutsAt(actions, time));
}

/** Highlights move along; where parts overlapped is no longer true. */
export function animApply(): void {
  poseBodies();
  setMarks('interf');
  refreshOverlay();
}

export function goHome(): void {
  for (const body of A.viewer.bodies) {
    placeBody(body, 'pose');
    show(body, true);
  }
  showCallouts([]);
}

function show(body: DisplayedBody, wanted: boolean): void {
  const visible = wanted && !A.hidden.bodies.has(body.key);
  if (body.visible === visible) return;
  body.visible = visible;
  A.viewer.applyVS(body);
}

let followed: ViewAction | undefined;

/** The camera glides to a view once in a play; scrubbing leaves it to the user. */
export function follow(view: ViewAction | undefined): void {
  if (view && view !== followed)
    A.viewer.animateTo(
      sub(view.pos, view.target),
      view.up ?? [0, 0, 1],
      view.target,
      dist(view.pos, view.target),
    );
  followed = view;
}
