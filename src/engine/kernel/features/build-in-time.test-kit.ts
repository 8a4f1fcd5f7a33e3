// For tests: designs that are built within a limit, so that one that finds no end is named, not waited for.
import { runInNewContext } from 'node:vm';
import { regenerate } from '..';
import type { FeatureRecord } from '../types';

export function buildInTime(records: object[], milliseconds = 120_000): ReturnType<typeof regenerate> {
  const run = () => regenerate(records as FeatureRecord[]);
  return runInNewContext('run()', { run }, { timeout: milliseconds });
}
