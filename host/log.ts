// The start-up log: what a person reads when the program does not come up. It never fails its callers.
import { appendFileSync, renameSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { makeDir } from './fileout';
import { HOME_DIR } from './place';

const LARGEST = 2_000_000;
let file: string | null | undefined;

/** Moves a log that has grown too large aside, over the one before it. */
export function moveAside(path: string, largest: number) {
  if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) > largest) renameSync(path, `${path}.old`);
}

const asText = (item: unknown) =>
  typeof item === 'string' ? item : item instanceof Error ? item.stack : JSON.stringify(item);

export function log(...items: unknown[]) {
  if (file === null) return;
  const line = `${new Date().toISOString()} [${process.pid}] ${items.map(i => asText(i) ?? '').join(' ')}\n`;
  try {
    if (!file) {
      file = process.env.KELDERON_LOG || join(HOME_DIR, 'Logs', 'kelderon.log');
      moveAside(file, LARGEST);
    }
    makeDir(dirname(file));
    appendFileSync(file, line);
  } catch {
    file = null;
  }
}
