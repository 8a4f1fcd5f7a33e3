// The commands of the animation workspace.
import { addCommands, command } from '../../app/commands/table';
import { orSay } from '../../app/document/say';
import { selectedBodies } from '../../app/selection/bodies';
import { lookAt } from '../../app/shell/bars/navbar';
import { A } from '../../app/state';
import { wait } from '../../base/wait';
import { listInWords } from '../../base/words';
import { ask, confirmWindow, toast } from '../../ui/messages';
import { autoExplode, callout, manualExplode, transform } from './dialogs';
import { animPublish, animPublishFrames } from './publish';
import { animBoard } from './state';
import {
  deleteStoryboard,
  newStoryboard,
  putActions,
  renameStoryboard,
  restoreAction,
  timed,
} from './storyboards';

function newBoard(): void {
  newStoryboard();
  toast('New storyboard — actions you add now go into it');
}

/**
 * A cancelled question and a name of nothing but spaces both leave the board as it was.
 */
async function renameBoard(): Promise<void> {
  const board = animBoard();
  const name = board && (await ask('Storyboard name', board.name))?.trim();
  if (board && name) renameStoryboard(board, name);
}

/**
 * The user is asked only when a drawing shows this storyboard; otherwise it goes without a
 * question.
 */
async function deleteBoard(): Promise<void> {
  const board = animBoard();
  if (!board) return;
  // At least one storyboard has to remain, so the last one is refused before anything is asked.
  if (A.anim.storyboards.length < 2) return toast('A design keeps at least one storyboard');
  // Drawings refer to a storyboard by its id, so a renamed board is still found here. The names go
  // into the question.
  const sheets = A.drawings.filter(({ anim }) => anim?.sb === board.id).map(({ name }) => name);
  const question = `${listInWords(sheets)} ${sheets.length > 1 ? 'show' : 'shows'} the parts as ${board.name} has them. Without it they go back together there.`;
  if (!sheets.length || (await confirmWindow('DELETE STORYBOARD', question, 'Delete')))
    deleteStoryboard(board);
}

/**
 * With nothing selected the key list is empty, and that stands for all components, as the message
 * says. setVisible differs: it refuses an empty selection.
 */
function restore(): void {
  const keys = selectedBodies();
  putActions([restoreAction(keys, 1)]);
  toast(`${keys.length ? 'Selected' : 'All'} components return home`);
}

/**
 * Hide and Show share this one action kind and differ in the flag and the name. It lasts half a
 * second.
 */
function setVisible(visible: boolean): void {
  const keys = selectedBodies();
  if (keys.length)
    putActions([{ ...timed(visible ? 'Show' : 'Hide', keys, 0.5), kind: 'visibility', visible }]);
  else toast('Select the components first');
}

/**
 * The position is the target with dir added, so dir reaches from the target to the camera.
 * Everything is stored as plain arrays, and no bodies belong to the action.
 */
function addView(): void {
  const { dir, up, target } = A.viewer.seenFrom();
  const view = {
    ...timed('View', [], 1),
    pos: dir.add(target).toArray(),
    target: target.toArray(),
    up: up.toArray(),
  };
  putActions([{ ...view, kind: 'view' }]);
  toast(`The camera moves to this view at ${view.start.toFixed(1)} s`);
}

/**
 * A name that is missing or empty falls back to 'Storyboard' in the field, and the values go to
 * animPublish as they are when OK is pressed.
 */
const publish = command<{ name: string; fps: number }>({
  defaults: () => ({ name: animBoard()?.name || 'Storyboard', fps: 30 }),
  fields: () => [
    { key: 'name', type: 'text', label: 'File Name' },
    { key: 'fps', type: 'number', label: 'Frame Rate', unit: 'fps', least: 1, zero: 30 },
    {
      key: 'info',
      type: 'info',
      text: 'The storyboard plays once in the viewport while it is recorded to a WebM video (plays in every browser, VLC and video editors).',
    },
  ],
  // The recording shows the viewport, so it waits 50 ms. The promise is not handed back to the
  // dialog; a failure goes through orSay.
  onOk: ({ values }) => void orSay(wait(50).then(() => animPublish(values))), // once the dialog has gone
});

const COMMANDS = {
  anim_renameboard: { run: renameBoard },
  anim_deleteboard: { run: () => void deleteBoard() },
  anim_transform: transform,
  anim_restore: { run: restore },
  anim_autoexplode: autoExplode(
    'comp',
    'Each component moves away from the assembly centre; the scale is a fraction of the assembly size.',
  ),
  anim_autoexplodeall: autoExplode(
    'body',
    'Every body moves away from the assembly centre, including bodies inside the same component.',
  ),
  anim_manualexplode: manualExplode,
  anim_hide: { run: () => setVisible(false) },
  anim_show: { run: () => setVisible(true) },
  anim_callout: callout,
  anim_viewaction: { run: addView },
  anim_lookat: { run: lookAt },
  anim_fit: { run: () => A.viewer.fit() },
  anim_publish: publish,
  anim_publishframes: { run: () => void orSay(animPublishFrames()) },
};

// The command search finds them from everywhere, but only here is there a storyboard to see.
const refusal = () => (A.workspace === 'animation' ? null : 'Switch to the Animation workspace first');
// Spreading the definition and adding the refusal keeps the check in one place, so a command added
// to COMMANDS gets it without further work.
for (const [id, def] of Object.entries(COMMANDS)) addCommands({ [id]: { ...def, refusal } });
// Registered without the refusal, so a new storyboard can be begun from another workspace too.
addCommands({ anim_newboard: { run: newBoard } });
