// The controls project of the design, and its keys in the design file.
import { tellLoss } from '../../app/document/design-file/losses';
import { type DocumentPart, held } from '../../app/document/design-file/part';
import { addState } from '../../app/state';
import { lostWords } from '../../base/sieve';
import { checkProject } from '../../engine/controls/check';
import type { ControlProject } from '../../engine/controls/types';

/**
 * This only tells the type checker of the two keys; their values come from addState below.
 */
declare module '../../app/state' {
  interface AppState {
    controls: ControlProject | null;
    /** The id of the sheet on show. */
    ctSheet: string | null;
  }
}

addState({ controls: null, ctSheet: null });

/**
 * Reports what was lost on reading: the dropped pieces when a project could be made out, or the
 * whole project when checkProject gives nothing, in which case the design has null.
 */
function soundProject(value: unknown): ControlProject | null {
  const checked = checkProject(value);
  tellLoss(checked ? lostWords(checked.dropped, 'controls project') : 'controls project');
  return checked?.project ?? null;
}

/**
 * For ctSheet any text passes, and anything else becomes null; whether a sheet has that id is not
 * looked up here.
 */
export const controlsParts: Record<string, DocumentPart> = {
  controls: { name: 'controls project', ...held('controls', () => null, soundProject) },
  ctSheet: held(
    'ctSheet',
    () => null,
    id => (typeof id === 'string' ? id : null),
  ),
};
