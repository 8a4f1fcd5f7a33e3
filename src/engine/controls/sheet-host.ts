// What the editors of diagrams and charts ask of the workspace that shows them.
import type { PlcSimState } from './tags/state';
import type { ControlSheet } from './types';

export interface Pointer {
  clientX: number;
  clientY: number;
  pointerId: number;
  timeStamp: number;
}
export interface Key {
  key: string;
  shiftKey?: boolean;
  altKey?: boolean;
  ctrlKey?: boolean;
  metaKey?: boolean;
}

export const ARROWS = new Map<string, [number, number]>([
  ['ArrowLeft', [-1, 0]],
  ['ArrowRight', [1, 0]],
  ['ArrowUp', [0, -1]],
  ['ArrowDown', [0, 1]],
]);

export interface SheetHost {
  /** The sheet on show. */
  readonly sheet: ControlSheet;
  /** Null while the simulator is stopped. */
  readonly sim: { st: PlcSimState } | null;
  readonly el: { style: { cursor: string }; setPointerCapture(id: number): void };
  readonly H: {
    toast(message: string, kind?: 'err'): void;
    /** `problem` says why a text cannot be taken. */
    ask(
      label: string,
      initial: string,
      problem?: (text: string) => string | undefined,
    ): Promise<string | null>;
    editBlock(): void;
    editStep(): void;
  };
  toSheet(e: Pointer): { x: number; y: number };
  /** Takes an undo snapshot. */
  snap(): void;
  render(): void;
  /** Redraws the sheet and the tree. */
  refresh(): void;
  fit(): void;
  stopSim(): void;
  hint(text: string): void;
}

export const DOUBLE_PRESS_MS = 450;

/** Tells the second press on one thing; that press begins no further pair. */
export function doublePresses(): (id: string | null, time: number) => boolean {
  let last: { id: string; time: number } | null = null;
  return (id, time) => {
    const second = last?.id === id && time - last.time < DOUBLE_PRESS_MS;
    last = second || !id ? null : { id, time };
    return second;
  };
}
