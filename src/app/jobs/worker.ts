// The other end of `runJob`: loads one job, runs it, and reports.
import { JOBS, type Progress } from '../../base/job';

export type JobReport =
  { done: number; text?: string } | { result: unknown } | { error: string; stack?: string };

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

addEventListener('message', async ({ data: { id, input } }) => {
  try {
    const file = Object.keys(FILES).find(name => name.endsWith(`/${id}.job.ts`));
    if (!file) throw new Error(`There is no job "${id}"`);
    await FILES[file]();
    report({ result: await JOBS.get(id)!(input, progress) });
  } catch (error) {
    const { message, stack } = error instanceof Error ? error : new Error(String(error));
    report({ error: message, stack });
  }
});
