import { addState } from '../state';

declare module '../state' {
  interface AppState {
    /** The id under which the open command stands in the table. */
    cmdId: string | null;
    /** Decimals of lengths in dialogs. */
    precision: number | undefined;
    /** Hides a sketch once a feature was made from it; on unless false. */
    autoHideSketch: boolean | undefined;
  }
}

addState({ cmdId: null });
