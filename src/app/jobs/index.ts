// Runs a job in a worker, with its progress in the status line, until it ends, Escape is pressed, or
// another design takes the window.
import type { Job, Progress } from '../../base/job';
import { setStatus, showWork } from '../../ui/status';
import { designChanged } from '../document/hooks';
import { type Hand, hire } from './ask';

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
  /** Asked for again and again: its worker stays for a while, and is several times as fast from the second time on. */
  again?: boolean;
}

const REST_MS = 120_000;

/** Workers that wait for more work, by the job that they did. */
const resting = new Map<string, Hand>();

function rest(id: string, hand: Hand): void {
  resting.get(id)?.end();
  resting.set(id, hand);
  setTimeout(() => {
    if (resting.get(id) !== hand) return;
    resting.delete(id);
    hand.end();
  }, REST_MS);
}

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
  const { label, signal, onProgress, windDown, needed, again } = options;
  if (signal?.aborted) return Promise.resolve(null);
  // Where there are no workers, there is no page to keep alive either.
  if (typeof Worker === 'undefined')
    return Promise.resolve().then(() => job(input, onProgress) as Awaited<Out>);
  return new Promise((resolve, reject) => {
    const hand =
      resting.get(job.id) ??
      hire(name => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module', name }));
    resting.delete(job.id);
    const end = (status: string, settle: () => void) => {
      if (!running.delete(stop)) return;
      if (!running.size) {
        showWork(null);
        setStatus(status);
      }
      settle();
    };
    const stop = () => {
      hand.end();
      end(signal?.aborted ? 'Ready' : `${label}: stopped`, () => resolve(null));
    };
    const ending = () => {
      windDown!();
      running.set(stop, stop);
      showWork(`${label}: finishing this step… (Esc stops at once)`);
    };
    const interrupt = windDown ? ending : needed ? undefined : stop;
    const how = interrupt ? ' (Esc stops)' : '';
    running.set(stop, interrupt);
    signal?.addEventListener('abort', stop);
    showWork(`${label}…${how}`);
    const heard: Progress = (done, text) => {
      if (running.get(stop) !== interrupt) return;
      showWork(`${text ?? label}… ${Math.round(100 * done)} %${how}`);
      onProgress?.(done, text);
    };
    hand.ask({ id: job.id, input, label }, heard).then(
      result => {
        if (again) rest(job.id, hand);
        else hand.end();
        end('Ready', () => resolve(result as Awaited<Out>));
      },
      (error: Error) => {
        hand.end();
        end('Ready', () => reject(error));
      },
    );
  });
}
