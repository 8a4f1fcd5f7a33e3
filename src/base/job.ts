// Long work as a plain function from data to data. Tests and scripts call it as it is; the page hands it
// to a worker with `runJob`. It takes meshes, never kernel shapes.

/** How much is done, from 0 to 1, and what is being done. */
export type Progress = (done: number, text?: string) => void;

/** Runs another job on each of many inputs, beside one another where there are workers. */
export type Spread = <In, Out>(
  job: Job<In, Out>,
  inputs: In[],
  progress: Progress,
) => Promise<Awaited<Out>[]>;

export type Job<In, Out> = ((input: In, progress?: Progress, spread?: Spread) => Out) & {
  readonly id: string;
};

export const JOBS = new Map<string, Job<any, unknown>>();

const oneByOne: Spread = async (job, inputs, progress) => {
  const results = [];
  for (const [i, input] of inputs.entries()) {
    progress(i / inputs.length);
    results.push(await job(input));
  }
  return results;
};

/** `id` is the name of its file, `<id>.job.ts` anywhere below `src/engine`: so the worker finds it. */
export function job<In, Out>(
  id: string,
  work: (input: In, progress: Progress, spread: Spread) => Out,
): Job<In, Out> {
  const run = (input: In, progress: Progress = () => undefined, spread = oneByOne) =>
    work(input, progress, spread);
  JOBS.set(id, Object.assign(run, { id }));
  return JOBS.get(id) as Job<In, Out>;
}

/** A copy that all workers read. One for each would hold the sender up. */
export function shared<List extends Int32Array | Uint32Array | Float64Array>(list: List): List {
  const Kind = list.constructor as new (buffer: SharedArrayBuffer) => List;
  const copy = new Kind(new SharedArrayBuffer(list.byteLength));
  copy.set(list);
  return copy;
}
