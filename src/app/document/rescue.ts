// A page that hangs for good is loaded anew by the host, which takes the design out of it first.
import type { Rescued, WaitingDesign } from '../../../contract/bridge';
import { toast } from '../../ui/messages';
import { A } from '../state';
import { keepCopy } from './design-file/recovery';
import { designUnsaved } from './design-file/unsaved';
import { savedHere } from './design-file/unsaved-windows';
import { loadDoc, withoutThumb } from './file';
import { markChanged } from './title';

declare global {
  /** Called by the host, when the page runs nothing else any more. */
  var kelderonRescue: (() => WaitingDesign | null) | undefined;
}

/** `isUp`: whether the page had got through its start. */
export function offerRescue(isUp: () => boolean): void {
  globalThis.kelderonRescue = () => {
    const unsaved = designUnsaved();
    savedHere(); // nothing is lost with this page
    if (!unsaved && !A.path) return null;
    // Without its picture: drawing may be what hangs.
    const text = JSON.stringify(withoutThumb());
    return { path: A.path, text, rescued: { name: A.docName, unsaved, hungOnOpening: !isUp() } };
  };
}

export async function openRescued(
  { path, text }: WaitingDesign,
  { name, unsaved, hungOnOpening }: Rescued,
): Promise<void> {
  if (unsaved || hungOnOpening) await keepCopy(name, () => text);
  if (hungOnOpening) {
    const where = 'It is kept in File › Recover Documents.';
    return toast(`“${name}” is not opened again, because Kelderon hung while opening it. ${where}`, 'err');
  }
  loadDoc(text, path);
  if (!path) A.docName = name;
  if (unsaved) markChanged();
  toast(
    'Kelderon hung, and its window was loaded anew. Your design is as it was; the steps to undo are gone.',
  );
}
