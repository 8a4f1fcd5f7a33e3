/** Work that goes one after the other. A failure is heard by whoever asked, and holds nobody else up. */
export class Queue {
  /** Resolves when what was added so far has ended, well or badly. */
  idle: Promise<unknown> = Promise.resolve();

  add<T>(work: () => Promise<T>): Promise<T> {
    const done = this.idle.then(work);
    this.idle = done.catch(() => undefined);
    return done;
  }
}
