// Driven positions become part of the model, or are given up.
import { renderDialog } from '../../../app/commands';
import { addCommands } from '../../../app/commands/table';
import { rebuild } from '../../../app/document/rebuild';
import { snapshot } from '../../../app/document/undo';
import { A } from '../../../app/state';
import { counted } from '../../../base/words';
import { toast } from '../../../ui/messages';
import { beginDrive } from './drive-dialog';
import { applyDrive, drivesShown } from './drives';

function capturePosition(): void {
  const driven = Object.entries(drivesShown()).filter(([, { angle, dist }]) => angle || dist);
  if (!driven.length)
    return void toast('Drive a joint first (Assemble › Drive Joints), then capture where it is');
  snapshot();
  for (const [id, { angle, dist }] of driven) {
    const joint = A.features.find(f => f.id === id);
    if (!joint) continue;
    joint.driveAngle = (joint.driveAngle ?? 0) + angle;
    joint.driveDist = (joint.driveDist ?? 0) + dist;
  }
  A.drive = {};
  rebuild();
  renderDialog();
  toast(`Captured the position of ${counted(driven.length, 'joint')}`);
}

function revert(): void {
  if (!Object.keys(A.drive).length) return void toast('Nothing to revert');
  A.drive = {};
  applyDrive();
  renderDialog();
  toast('Back to the captured positions');
}

function switchContact(): void {
  A.contactOn = !A.contactOn;
  if (A.cmd && A.cmdId === 'drive') beginDrive();
  toast(A.contactOn ? 'Contact on — driven parts stop when they touch another component' : 'Contact off');
}

const contact = { run: switchContact, pressed: () => A.contactOn };

addCommands({
  capture: { run: capturePosition },
  revert: { run: revert },
  allcontact: contact,
  contactsets: contact,
});
