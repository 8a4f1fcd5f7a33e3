import { hook } from './hook';

/** One run of a script. All that it changes is one step of each history. */
export interface ScriptRun {
  /** For one that is stopped. */
  takeBack: (() => unknown)[];
}

/** The one whose call is at work. Filled by whoever runs scripts. */
export const scriptRun = hook((): ScriptRun | undefined => undefined);

/** How an editor's document is kept for later and put back. */
export interface Undoable<T> {
  take(): T;
  restore(state: T): void;
  /** The oldest steps go when there are more. */
  limit: number;
}

/** Undo and redo by snapshots. The two lists may be an editor's own; they are changed in place. */
export class UndoStack<T> {
  /** What a script changed last. */
  private scripted?: { run: ScriptRun; step: T };

  constructor(
    private readonly document: Undoable<T>,
    readonly history: T[] = [],
    readonly future: T[] = [],
  ) {}

  /** Before a change; or after one that only counts once it has worked, with the state before it. */
  push(before?: T): void {
    this.future.length = 0;
    const run = scriptRun();
    if (run && run === this.scripted?.run && this.scripted.step === this.history.at(-1)) return;
    const step = before ?? this.document.take();
    this.history.push(step);
    if (this.history.length > this.document.limit) this.history.shift();
    this.scripted = run && { run, step };
    run?.takeBack.push(() => this.undo());
  }

  /** False when there was nothing to undo. */
  undo(): boolean {
    return this.step(this.history, this.future);
  }

  redo(): boolean {
    return this.step(this.future, this.history);
  }

  steps(): [back: number, forth: number] {
    return [this.history.length, this.future.length];
  }

  clear(): void {
    this.history.length = this.future.length = 0;
  }

  private step(from: T[], to: T[]): boolean {
    if (!from.length) return false;
    to.push(this.document.take());
    this.document.restore(from.pop()!);
    return true;
  }
}
