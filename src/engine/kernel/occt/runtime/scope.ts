// Kernel objects live outside the garbage collector's sight. Shapes are freed when their wrappers
// are collected; builders, points and lists are freed here, as soon as the call is done.

interface Deletable {
  delete(): void;
}
export type Keep = <K extends Deletable>(object: K) => K;

/** Runs `work` and deletes whatever it passed to `keep`, also when it fails. */
export function scoped<T>(work: (keep: Keep) => T): T {
  const objects: Deletable[] = [];
  try {
    return work(object => {
      objects.push(object);
      return object;
    });
  } finally {
    for (let i = objects.length - 1; i >= 0; i--) objects[i].delete();
  }
}
