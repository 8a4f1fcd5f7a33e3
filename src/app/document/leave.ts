// Nothing that was made goes without a question. Scripts and the automation API are not asked.
import { choose } from '../../ui/messages';
import { saveDoc, savesDone } from './design-file/save';
import { finishCommand } from './hooks';
import { orSay } from './say';
import { designUnsaved } from './design-file/unsaved';
import { savedHere } from './design-file/unsaved-windows';

/** Workspaces that keep changes outside the design add a question here. */
export const unsavedWork: (() => boolean)[] = [];

const outside = () => unsavedWork.some(changed => changed());

export const hasUnsavedWork = (): boolean => designUnsaved() || outside();

/** True when the open design may go. `question` says what is about to happen. */
export async function mayLeave(
  question: string,
  [save, discard] = ['Save first', 'Discard changes'],
): Promise<boolean> {
  finishCommand();
  if (hasUnsavedWork()) await savesDone();
  if (!hasUnsavedWork()) return true;
  const text = `${question} Unsaved changes to the current design will be lost.`;
  const answer = await choose('UNSAVED CHANGES', text, save, discard, 'Cancel');
  if (answer === discard) await savedHere();
  if (answer !== save) return answer === discard;
  if (!(await orSay(saveDoc(false, null, true)))) return false;
  return outside() ? mayLeave(question, [save, discard]) : true;
}

let agreed = false;

/** Loads the page anew, after the user has agreed to lose the design. */
export function reloadPage(): void {
  agreed = true;
  location.reload();
}

/** Unsaved work holds the window open. The host takes the browser's question away, and has ours asked. */
export function guardWindow(): void {
  addEventListener('beforeunload', event => {
    finishCommand();
    if (!agreed && hasUnsavedWork()) event.preventDefault();
  });
  const host = globalThis.kelderonHost;
  host?.onCloseWanted(async () => {
    if (!(await mayLeave('Close this window?'))) return;
    agreed = true;
    host.closeWindow();
  });
}
