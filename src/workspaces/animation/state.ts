// The storyboards of the design, and where the playhead stands.
import { tellLoss } from '../../app/document/design-file/losses';
import type { DocumentPart } from '../../app/document/design-file/part';
import { A, addState } from '../../app/state';
import { lostWords } from '../../base/sieve';
import { readStoryboards } from '../../engine/storyboard/read';
import type { Storyboard } from '../../engine/storyboard/types';

export interface AnimationState {
  storyboards: Storyboard[];
  sel: string | null;
  /** In seconds. */
  time: number;
  playing: boolean;
}

declare module '../../app/state' {
  interface AppState {
    anim: AnimationState;
  }
}

addState({ anim: { storyboards: [], sel: null, time: 0, playing: false } });

export const animBoard = (): Storyboard | null =>
  A.anim.storyboards.find(board => board.id === A.anim.sel) ?? null;

export const animPart: DocumentPart = {
  name: 'storyboards',
  write: () => ({ storyboards: A.anim.storyboards, sel: A.anim.sel }),
  read(part?: Partial<AnimationState>) {
    const { storyboards, dropped } = readStoryboards(part?.storyboards);
    A.anim = { storyboards, sel: part?.sel ?? null, time: 0, playing: false };
    tellLoss(lostWords(dropped, 'storyboards', 'damaged action'));
  },
};
