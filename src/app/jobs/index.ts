// Runs a job in a worker, with its progress in the status line, until it ends, Escape is pressed, or
// another design takes the window.
import { random36 } from '../../base/ids';
import type { Job, Progress } from '../../base/job';
import { setStatus, showWork } from '../../ui/status';
import { designChanged } from '../document/hooks';
import type { JobReport } from './worker';

export interface JobOptions {
  /** "Reducing the mesh" */
  label: string;
  /** Stops it, as when a newer preview takes its place. */
  signal?: AbortSignal;
  onProgress?: Progress;
  /** Asks the job to end soon with what it has. The first Escape then does this, and the second stops it. */
  windDown?: () => void;
  /** The open design cannot do without it: only another design stops it. */
  needed?: boolean;
}

const DIED = 'the work has ended by itself, probably for lack of memory';

/** What stops each job at once, and what Escape does to it. */
const running = new Map<() => void, (() => void) | undefined>();

/** As Escape does. False when there was none to stop. */
export function stopJobs(): boolean {
  const interrupts = [...running.values()].filter(interrupt => !!interrupt);
  for (const interrupt of interrupts) interrupt();
  return interrupts.length > 0;
}
designChanged.push(() => {
  for (const stop of [...running.keys()]) stop();
});

/** The job's result; null when it was stopped. What the job throws is thrown here. */
export function runJob<In, Out>(
  job: Job<In, Out>,
  input: In,
  options: JobOptions,
): Promise<Awaited<Out> | null> {
  const { label, signal, onProgress, windDown, needed } = options;
  if (signal?.aborted) return Promise.resolve(null);
  // Where there are no workers, there is no page to keep alive either.
  if (typeof Worker === 'undefined')
    return Promise.resolve().then(() => job(input, onProgress) as Awaited<Out>);
  return new Promise((resolve, reject) => {
    const name = `kelderon.job.${random36(12)}`;
    const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module', name });
    const end = (status: string, settle: () => void) => {
      if (!running.delete(stop)) return;
      worker.terminate();
      if (!running.size) {
        showWork(null);
        setStatus(status);
      }
      settle();
    };
    const stop = () => end(signal?.aborted ? 'Ready' : `${label}: stopped`, () => resolve(null));
    const fail = (error: Error) => end('Ready', () => reject(error));
    const ending = () => {
      windDown!();
      running.set(stop, stop);
      showWork(`${label}: finishing this step… (Esc stops at once)`);
    };
    const interrupt = windDown ? ending : needed ? undefined : stop;
    const how = interrupt ? ' (Esc stops)' : '';
    running.set(stop, interrupt);
    signal?.addEventListener('abort', stop);
    worker.onerror = ({ message }) => fail(new Error(`${label} could not be started. ${message ?? ''}`));
    worker.onmessage = ({ data }: MessageEvent<JobReport>) => {
      if ('alive' in data) void navigator.locks.request(name, () => fail(new Error(`${label}: ${DIED}`)));
      else if ('result' in data) end('Ready', () => resolve(data.result as Awaited<Out>));
      else if ('error' in data) fail(Object.assign(new Error(data.error), { stack: data.stack }));
      else if (running.get(stop) === interrupt) {
        showWork(`${data.text ?? label}… ${Math.round(100 * data.done)} %${how}`);
        onProgress?.(data.done, data.text);
      }
    };
    showWork(`${label}…${how}`);
    try {
      worker.postMessage({ id: job.id, input });
    } catch (error) {
      fail(error as Error);
    }
  });
}
