// Talks with a worker of `worker.ts`, from the page or from another worker.
import { random36 } from '../../base/ids';
import type { Progress } from '../../base/job';

export interface Question {
  id: string;
  input: unknown;
  /** "Reducing the mesh" */
  label: string;
}

/** What the worker says. It is ready when it says that it is alive. */
export type JobReport =
  { alive: true } | { done: number; text?: string } | { result: unknown } | { error: string; stack?: string };

/** A worker and what it can be asked, one question after the other. */
export interface Hand {
  ask(question: Question, progress: Progress): Promise<unknown>;
  end(): void;
}

/** An answer fails when the job does, and when the worker does not start, or dies. */
export function hire(start: (name: string) => Worker): Hand {
  const name = `kelderon.job.${random36(12)}`;
  const worker = start(name);
  let label = '';
  const death = new Promise<never>((_, reject) => {
    const fail = (words: string) => reject(new Error(label + words));
    worker.addEventListener('error', ({ message }) => fail(` could not be started. ${message ?? ''}`));
    worker.addEventListener('message', ({ data }: MessageEvent<JobReport>) => {
      const gone = () => fail(': the work has ended by itself, probably for lack of memory');
      if ('alive' in data) void navigator.locks.request(name, gone);
    });
  });
  return {
    end: () => worker.terminate(),
    ask(question, progress) {
      label = question.label;
      const answer = new Promise((resolve, reject) => {
        worker.onmessage = ({ data }: MessageEvent<JobReport>) => {
          if ('result' in data) resolve(data.result);
          else if ('error' in data) reject(Object.assign(new Error(data.error), { stack: data.stack }));
          else if ('done' in data) progress(data.done, data.text);
        };
        worker.postMessage(question);
      });
      return Promise.race([death, answer]);
    },
  };
}
