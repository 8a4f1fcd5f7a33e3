/** How an editor's document is kept for later and put back. */
export interface Undoable<T> {
  take(): T;
  restore(state: T): void;
  /** The oldest steps go when there are more. */
  limit: number;
}

/** Undo and redo by snapshots. The two lists may be an editor's own; they are changed in place. */
export class UndoStack<T> {
  private latest?: { by: unknown; step?: T };

  constructor(
    private readonly document: Undoable<T>,
    readonly history: T[] = [],
    readonly future: T[] = [],
  ) {}

  /** Before a change; or after one that only counts once it has worked, with the state before it. */
  push(before: T = this.document.take()): void {
    this.history.push(before);
    if (this.history.length > this.document.limit) this.history.shift();
    this.future.length = 0;
  }

  /** The same, but all that one cause changes is one step, as long as no other follows it. */
  pushFor(cause: unknown): void {
    const { by, step } = this.latest ?? {};
    if (by === cause && step !== undefined && step === this.history.at(-1)) return;
    this.push();
    this.latest = { by: cause, step: this.history.at(-1) };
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
