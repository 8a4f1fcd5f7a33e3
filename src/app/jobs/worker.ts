// The other end of `runJob`: loads one job, runs it, and reports.
import { JOBS, type Progress } from '../../base/job';
import type { JobReport, Question } from './ask';
import { spreadFor } from './spread';

const FILES = import.meta.glob('../../engine/**/*.job.ts');
/** The status line is not read faster. */
const REPORT_MS = 80;

const report = (message: JobReport) => postMessage(message);

let reportedAt = -Infinity;
let reportedText: string | undefined;
const progress: Progress = (done, text) => {
  if (text === reportedText && performance.now() - reportedAt < REPORT_MS) return;
  [reportedAt, reportedText] = [performance.now(), text];
  report({ done, text });
};

/** A lock of the worker's name is free again when the worker has died, which the page learns in no other way. */
const alive = new Promise<void>(resolve => {
  void navigator.locks.request(self.name, () => {
    report({ alive: true });
    resolve();
    return new Promise(() => undefined);
  });
});

addEventListener('message', async ({ data: { id, input, label } }: MessageEvent<Question>) => {
  try {
    const file = Object.keys(FILES).find(name => name.endsWith(`/${id}.job.ts`));
    if (!file) throw new Error(`There is no job "${id}"`);
    await Promise.all([FILES[file](), alive]);
    report({ result: await JOBS.get(id)!(input, progress, spreadFor(label)) });
  } catch (error) {
    const { message, stack } = error instanceof Error ? error : new Error(String(error));
    report({ error: message, stack });
  }
});
