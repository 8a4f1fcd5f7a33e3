// For tests: designs that are built within a limit, so that one that finds no end is named, not waited for.
import { runInNewContext } from 'node:vm';
import { regenerate } from '..';
import type { FeatureRecord } from '../types';

/** So long people wait before they believe that nothing happens any more. */
const PATIENCE_MS = 20_000;

export function buildInTime(records: object[], milliseconds = 120_000): ReturnType<typeof regenerate> {
  const run = () => regenerate(records as FeatureRecord[]);
  const start = performance.now();
  const result = runInNewContext('run()', { run }, { timeout: milliseconds });
  const taken = performance.now() - start;
  if (taken > PATIENCE_MS) console.info(`${Math.round(taken / 1000)} s: ${JSON.stringify(records)}`);
  return result;
}
