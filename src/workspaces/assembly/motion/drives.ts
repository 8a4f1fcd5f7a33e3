// Shows driven components where their joints put them. The model itself stays as it is.
import { refreshOverlay } from '../../../app/display/overlay';
import { setMarks } from '../../../app/inspect/shown';
import { A } from '../../../app/state';
import { drivenPlaces, effectiveDrives, shownDrives } from '../../../engine/motion/drives';
import { AT_REST, mechanismOf } from '../../../engine/motion/joints';
import { camLifts } from '../../../engine/motion/links';
import type { Joint, JointDrives } from '../../../engine/motion/types';
import { type Mat4, m4I, m4Inverse, m4Mul } from '../../../base/vec';
import { toast } from '../../../ui/messages';
import { placeBody } from '../../../viewer';
import '../state';

const mechanism = () => mechanismOf(A.features, A.result.axes, A.motionLinks);

export const movingJoints = (): Joint[] =>
  [...mechanism().joints.values()].filter(({ kind }) => kind !== 'rigid');

/** Joints of one name are told apart by what they join. */
export function jointLabel({ name, comp1, comp2 }: Joint): string {
  if (movingJoints().filter(other => other.name === name).length < 2) return name;
  const { list } = A.result.comps;
  return `${name} (${[comp1, comp2].flatMap(id => list.find(comp => comp.id === id)?.name ?? []).join(' – ')})`;
}
export const ownJoints = (): Joint[] => movingJoints().filter(joint => !joint.copy);

export const NO_JOINT = 'Add a Revolute, Slider or Cylindrical joint first';

let resting = false;

/** A sketch is drawn where the model has its parts: until it is closed they stand there. */
function isSketching(): boolean {
  const now = A.mode === 'sketch' && Object.values(A.drive).some(({ angle, dist }) => angle || dist);
  if (now && !resting) toast('While a sketch is open, driven parts stand at their resting place');
  resting = now;
  return now;
}

export function placeDriven(): void {
  const parts = mechanism();
  A._effDrive = effectiveDrives(parts, A.drive);
  // A flat sheet lies where its bend lines are drawn.
  const isResting = isSketching() || !!A.flatPattern;
  const places = isResting ? new Map<string, Mat4>() : drivenPlaces(parts, A._effDrive);
  for (const body of A.viewer?.bodies ?? []) placeBody(body, 'drive', places.get(body.comp ?? ''));
}

/** Whether a joint moves one component against another, from where they are shown now. */
export function movesApart({ id }: Joint, one = '', two = ''): boolean {
  const parts = mechanism();
  const { angle, dist } = A.drive[id] ?? AT_REST;
  const [still, on, back] = [0, 1, -1].map(step => {
    const set = { ...A.drive, [id]: { angle: angle + step, dist: dist + step } };
    const places = drivenPlaces(parts, effectiveDrives(parts, set));
    return m4Mul(m4Inverse(places.get(one) ?? m4I()), places.get(two) ?? m4I());
  });
  return [on, back].some(place => place.some((v, i) => Math.abs(v - still[i]) > 1e-6));
}

/** What each joint does in the view, those of linkages and motion links included. */
export function drivesShown(): JointDrives {
  const parts = mechanism();
  return shownDrives(parts, effectiveDrives(parts, A.drive));
}

/** Where the driven components are shown, to where the model has them. */
export function placesShown(): Map<string, Mat4> {
  const parts = mechanism();
  return drivenPlaces(parts, effectiveDrives(parts, A.drive));
}

/** Highlights move along; where parts overlapped is no longer true. */
export function applyDrive(): void {
  placeDriven();
  setMarks('interf');
  refreshOverlay();
}

export function camTable(camJoint: string, followerJoint: string): number[] {
  const [cam, follower] = [camJoint, followerJoint].map(id => mechanism().joints.get(id));
  if (!cam?.axis || !follower?.axis) throw new Error('Pick the cam joint and the follower joint');
  const bodies = A.viewer.bodies.filter(body => body.comp === cam.comp2);
  if (!bodies.length) throw new Error('The cam joint has no bodies to follow');
  return camLifts(
    cam.axis,
    follower.axis,
    bodies.map(({ mesh }) => mesh.geometry.attributes.position.array),
  );
}
