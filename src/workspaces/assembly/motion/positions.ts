// Driven positions become part of the model, or are given up.
import { renderDialog } from '../../../app/commands';
import { addCommands } from '../../../app/commands/table';
import { tellingBodyName, tellingName } from '../../../app/document/names';
import { rebuild } from '../../../app/document/rebuild';
import { besideTimeline, snapshot } from '../../../app/document/undo';
import { A } from '../../../app/state';
import { insertFeature, removeFeature } from '../../../app/document/timeline';
import { beforeRemoving } from '../../../app/selection/bodies';
import { captureAsSeen, type Changed, type Design } from '../../../engine/kernel/features/assembly/as-seen';
import { capturedAll } from '../../../engine/motion/capture';
import type { BodyRecord } from '../../../engine/kernel/types';
import type { Pose } from '../../../engine/motion/linkage';
import type { Drive, JointDrives } from '../../../engine/motion/types';
import { m4I } from '../../../base/vec';
import { counted, someInWords } from '../../../base/words';
import { toast } from '../../../ui/messages';
import { beginDrive, sayUnwatched } from './drive-dialog';
import { applyDrive, movingJoints, poseShown, poseWithout } from './drives';
import { mustRest } from './resting';

function capturePosition(): void {
  const driven = drivenJoints(poseShown());
  if (!driven.length)
    return void toast('Drive a joint first (Assemble › Drive Joints), then capture where it is');
  snapshot();
  const changed = captureShown();
  renderDialog();
  toast(`Captured the position of ${counted(driven.length, 'joint')}`);
  sayChanged(changed);
}

const drivenJoints = ({ values }: Pose) =>
  Object.entries(values).filter(([, { angle, dist }]) => angle || dist);

function captureShown(): Changed[] {
  const pose = poseShown();
  A.drive = {};
  return captureAsSeen(design, Object.fromEntries(drivenJoints(pose)), pose.places);
}

/** What was driven by way of a part that is taken out would go back to its resting place. */
function keepOthers(keys: string[]): void {
  if (mustRest()) return;
  const [now, then] = [poseShown(), poseWithout(keys)].map(({ places }) => places);
  const goesBack = ({ key, comp = '' }: BodyRecord) => {
    const [one, two] = [now, then].map(places => places.get(comp) ?? m4I());
    return !keys.includes(key) && one.some((v, i) => Math.abs(v - two[i]) > 1e-6);
  };
  if (!A.result.bodies.some(goesBack)) return;
  const changed = captureShown();
  toast('The driven position is captured, so that the other parts stay where they are');
  sayChanged(changed.filter(({ body }) => !keys.includes(body.key)));
}
beforeRemoving.push(keepOthers);

/** Later features may hang on one part and cut into another. */
function sayChanged(changed: Changed[]): void {
  const namesOf = (all: Changed[]) => someInWords(all.map(({ body }) => tellingBodyName(body)));
  const [others, stays] = [
    changed.filter(({ gone }) => gone.length),
    changed.filter(({ gone }) => !gone.length),
  ];
  const gone = [...new Set(others.flatMap(one => one.gone))].map(tellingName);
  if (gone.length)
    toast(
      `${someInWords(gone)} ${gone.length > 1 ? 'have' : 'has'} gone along with the driven parts, also in ${namesOf(others)}`,
      'err',
    );
  if (stays.length)
    toast(
      `Not as it was shown: ${namesOf(stays)}. What was put at a fixed place after the joint stays there`,
      'err',
    );
}

const design: Design = {
  timeline: () => A.features,
  features: () => A.features.slice(0, A.marker ?? A.features.length),
  result: () => A.result,
  add: f => insertFeature({ id: A.nid('mv'), ...f }),
  drop: removeFeature,
  build: rebuild,
};

// To undo a captured position shows the parts where they were driven to; other steps leave them as they are.
besideTimeline.push({
  take: () => ({ ...A.drive }),
  restore(drive, before) {
    const [then, now] = [before, A.features].map(features => capturedAll(features, A.result.axes));
    const isOther = ([id, { angle, dist }]: [string, Drive]) =>
      then[id] && (then[id].angle !== angle || then[id].dist !== dist);
    if (Object.entries(now).some(isOther)) A.drive = drive as JointDrives;
  },
});

function revert(): void {
  if (!Object.keys(A.drive).length) return void toast('Nothing to revert');
  A.drive = {};
  applyDrive();
  renderDialog();
  toast('Back to the captured positions');
}

function switchContact(): void {
  A.contactOn = !A.contactOn;
  toast(A.contactOn ? 'Contact on — driven parts stop when they touch another component' : 'Contact off');
  if (A.cmd && A.cmdId === 'drive') beginDrive();
  else sayUnwatched(movingJoints());
}

const contact = { run: switchContact, pressed: () => A.contactOn };

addCommands({
  capture: { run: capturePosition },
  revert: { run: revert },
  allcontact: contact,
  contactsets: contact,
});
