// Errors of every page and of the host, written down on this machine: once for people, once for the
// program to read back. A failure in here must never reach the one who reports.
import { appendFileSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { ErrorReport } from '../contract/bridge';
import type { Handlers } from './bridge';
import { makeDir } from './fileout';
import { log, moveAside } from './log';
import { HOME_DIR, version } from './place';
import { showItem } from './shell/system';

/** The readable log. */
export const errFile = () => process.env.KELDERON_ERRORS || join(HOME_DIR, 'Logs', 'errors.log');
/**
 * `errors.log` gives `errors.jsonl` beside it; a name without that ending only gets `.jsonl`
 * added.
 */
const errJson = () => `${errFile().replace(/\.log$/, '')}.jsonl`;

export function writeError(report: ErrorReport) {
  try {
    makeDir(dirname(errFile()));
    // Looks at the size before adding, so a log can pass its limit by one report. The two limits
    // are separate, and one file may move without the other.
    moveAside(errFile(), 1_000_000);
    appendFileSync(errFile(), readable(report));
    moveAside(errJson(), 2_000_000);
    // JSON escapes line breaks inside a stack or a message, so one report is one line.
    // readErrorEntries relies on that.
    appendFileSync(errJson(), `${JSON.stringify(report)}\n`);
  } catch (error) {
    log('could not write the error log', error);
  }
}

/**
 * Builds the text of one report. Whatever is missing, null or empty leaves out its part or its
 * whole line, so that a sparse report from a page still reads well.
 */
function readable(report: ErrorReport) {
  const { time, kind, message, extra, stack, steps, repeatsBefore } = report;
  const where = report.where ?? {};
  const again =
    repeatsBefore > 0 ? ` (also happened ${repeatsBefore} more time(s) in the minute before)` : '';
  // Numbers are compared with null, because 0 features is worth saying and a plain truth test
  // would drop it.
  const place = [
    where.workspace && `workspace ${where.workspace}`,
    where.mode && where.mode !== 'model' && `mode ${where.mode}`,
    where.design && `design "${where.design}"`,
    where.file && `file ${where.file}`,
    where.features != null && `${where.features} features`,
    where.bodies != null && `${where.bodies} bodies`,
    where.command && `during ${where.command}`,
  ].filter(Boolean);
  const indented = (lines: string[]) => lines.map(line => `  ${line}`);
  // Joining puts a line break before the final one, so each entry closes its last line and leaves
  // an empty line before the next.
  return [
    `==== ${time} · Kelderon ${where.version || ownVersion()} · ${kind}${again}`,
    `What happened: ${message}`,
    `Where: ${place.join(' · ') || 'app'}`,
    ...(extra ? [`Extra: ${JSON.stringify(extra)}`] : []),
    ...(stack ? ['Details:', ...indented(stack.split('\n'))] : []),
    ...(steps?.length ? ['Steps before it:', ...indented(steps)] : []),
    '\n',
  ].join('\n');
}

/** A report of the host about itself. */
export function appError(kind: string, error: unknown) {
  // Anything can be thrown in JavaScript. What is not an Error is written as its text, without a
  // stack.
  const { message, stack } = error instanceof Error ? error : { message: String(error), stack: '' };
  hostReport(kind, message, { workspace: 'app (main process)' }, stack);
}

export function hostReport(kind: string, message: string, where: object = {}, stack = '') {
  const time = new Date().toISOString();
  // `where` is spread last, so a version given by the caller wins over the program's own.
  writeError({ time, kind, message, stack, where: { version: ownVersion(), ...where } });
}

function ownVersion(): string {
  try {
    return version();
  } catch {
    return ''; // an update may be replacing the program's files
  }
}

/** What was written down, the newest first. */
export function readErrorEntries(): ErrorReport[] {
  let text: string;
  try {
    text = readFileSync(errJson(), 'utf8');
  } catch {
    return [];
  }
  // Each line is parsed by itself, so a broken one costs one entry and not the whole log. Reports
  // are appended, so turning the list round puts the newest first.
  return text
    .split('\n')
    .flatMap(line => {
      try {
        return line.trim() ? [JSON.parse(line)] : [];
      } catch {
        return []; // cut short when the program ended in the middle
      }
    })
    .reverse();
}

export const errorHandlers = {
  reportError(report) {
    // `typeof null` is also 'object', hence the first test. Anything else that is no object is
    // ignored.
    if (report && typeof report === 'object') writeError(report);
  },
  // The list is already newest first, so the cut keeps the latest 50.
  readErrors: () => ({ file: errFile(), entries: readErrorEntries().slice(0, 50) }),
  clearErrors() {
    // Each file has its own try, so one that cannot be removed does not keep the other. With
    // `force` a missing file is no error.
    for (const file of [errFile(), errJson()]) {
      try {
        rmSync(file, { force: true });
      } catch (error) {
        log('could not clear', file, error);
      }
    }
    return true;
  },
  async showErrors(): Promise<true> {
    try {
      makeDir(dirname(errFile()));
      // Before the first error there is no log yet; an empty one gives showItem a file to show.
      if (!existsSync(errFile())) writeFileSync(errFile(), '');
      await showItem(errFile());
    } catch (error) {
      log('could not show the error log', error);
    }
    return true;
  },
} satisfies Partial<Handlers>;
