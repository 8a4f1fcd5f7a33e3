// Storyboards go with the model: labels with their places, turns with their bodies, and cut-off pieces along.
import { followers, cutOff } from '../../app/document/with-the-model/followers';
import { placeSince, tellLost } from '../../app/selection/kept';
import { A } from '../../app/state';
import { add, mid, sub, type Vec3 } from '../../base/vec';
import { bounds } from '../../engine/kernel/occt';
import type { CalloutAction, StoryboardAction, TransformAction } from '../../engine/storyboard/types';

/**
 * These are the stored actions themselves, not copies; the functions below change them in place.
 */
const allActions = (): StoryboardAction[] => A.anim.storyboards.flatMap(({ actions }) => actions);

/**
 * A callout without bodies has nothing to follow and keeps its point. The loss is told once, when
 * a callout that was not lost becomes so.
 */
function followCallout(callout: CalloutAction): void {
  const { at: point, seat, lost, bodies, text } = callout;
  if (!bodies.length) return;
  const now = placeSince(bodies[0], { point, seat, lost });
  if (now.lost && !lost) tellLost(`the callout "${text}"`);
  Object.assign(callout, { at: now.point, seat: now.seat, lost: now.lost });
}

/** A part that was moved or has grown still turns about the same place of its own. */
function followPivot(action: TransformAction): void {
  const boxes = A.result.bodies.flatMap(({ key, shape }) =>
    action.bodies.includes(key) ? [bounds(shape)] : [],
  );
  if (!boxes.length || !action.angle) return;
  // Joins the boxes into one: along x, 0 to 10 and 30 to 40 give 0 to 40, with the middle at 20.
  const [low, high] = [Math.min, Math.max].map(
    (end, i) => [0, 1, 2].map(k => end(...boxes.map(box => box[i][k]))) as Vec3,
  );
  const middle = mid(low, high);
  // The pivot shifts as far as the middle did: from 20 to 25 takes a pivot at 8 to 13. The first
  // time there is no earlier middle, so it is only noted.
  if (action.middle) action.pivot = add(action.pivot, sub(middle, action.middle));
  action.middle = middle;
}

export function followStoryboards(): void {
  for (const action of allActions())
    if (action.kind === 'callout') followCallout(action);
    else if (action.kind === 'transform') followPivot(action);
}
followers.push(followStoryboards);

// The new piece joins the actions of the body it came from, once each. Callouts are left out, as
// they stay with their first body.
cutOff.push((key, from) => {
  for (const { kind, bodies } of allActions())
    if (kind !== 'callout' && bodies.includes(from) && !bodies.includes(key)) bodies.push(key);
});
