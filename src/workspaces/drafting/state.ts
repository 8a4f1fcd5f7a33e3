// The drafting document of the design, and its keys in the design file.
import { tellLoss } from '../../app/document/design-file/losses';
import type { DocumentPart } from '../../app/document/design-file/part';
import { A, addState } from '../../app/state';
import { lostWords } from '../../base/sieve';
import { readDraft } from '../../engine/draft/check';
import type { Draft } from '../../engine/draft/types';

declare module '../../app/state' {
  interface AppState {
    draft: Draft | null;
    /** Of the file that it was opened from. */
    draftName: string | null;
  }
}

addState({ draft: null, draftName: null });

const isBlank = (D: Draft) => !D.ents.length && D.layers.length < 2 && !Object.keys(D.blocks).length;

export const draftParts: Record<string, DocumentPart> = {
  draft: {
    name: '2D drawing',
    write: () => (A.draft && !isBlank(A.draft) ? A.draft : null),
    read(value) {
      const { draft, dropped } = readDraft(value);
      A.draft = draft;
      tellLoss(lostWords(dropped, '2D drawing', 'damaged object'));
    },
  },
  draftName: {
    write: () => A.draftName,
    read(value) {
      A.draftName = typeof value === 'string' ? value : null;
    },
  },
};
