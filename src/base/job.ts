// Long work as a plain function from data to data. Tests and scripts call it as it is; the page hands it
// to a worker with `runJob`. It takes meshes, never kernel shapes.

/** How much is done, from 0 to 1, and what is being done. */
export type Progress = (done: number, text?: string) => void;

export type Job<In, Out> = ((input: In, progress?: Progress) => Out) & { readonly id: string };

export const JOBS = new Map<string, Job<any, unknown>>();

/** `id` is the name of its file, `<id>.job.ts` anywhere below `src/engine`: so the worker finds it. */
export function job<In, Out>(id: string, work: (input: In, progress: Progress) => Out): Job<In, Out> {
  const run = Object.assign((input: In, progress: Progress = () => undefined) => work(input, progress), {
    id,
  });
  JOBS.set(id, run);
  return run;
}
