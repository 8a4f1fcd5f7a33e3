// The standard stress test of a filament. Each part is solved once for a Poisson ratio, and kept in the
// page's store for good.
import { type FilamentEntry, type FilamentTestResult, hasNumbers } from '../../engine/filaments/catalogue';
import {
  PARTS,
  type PartKey,
  partLoads,
  TEST_VERSION,
  type TestPartResult,
} from '../../engine/filaments/standard-parts';
import { femMaterial } from '../../engine/filaments/material';
import { runJob } from '../jobs';
import { readJson, writeStore } from '../shell/store';

const STORE = `filtests.v${TEST_VERSION}`;
/** For a page whose store cannot be written. */
const solved = new Map<string, TestPartResult>();

const stored = (): Record<string, TestPartResult | undefined> => ({ ...(readJson(STORE) as object) });

/** By Escape: nothing has failed. */
export class TestStopped extends Error {}

export async function runPart(part: PartKey, nu: number): Promise<TestPartResult> {
  const { partTest } = await import('../../engine/filaments/part-test.job');
  const result = await runJob(partTest, { part, nu }, { label: `Stress test: ${PARTS[part].name}` });
  if (!result) throw new TestStopped('The stress test was stopped');
  return result;
}

export async function partResult(part: PartKey, nu: number): Promise<TestPartResult> {
  const key = `${part}|${nu.toFixed(2)}`;
  const known = solved.get(key) ?? stored()[key];
  if (known && known.K > 0 && known.C > 0) return known;
  const result = await runPart(part, nu);
  solved.set(key, result);
  writeStore(STORE, JSON.stringify({ ...stored(), [key]: result }));
  return result;
}

/** Null for a filament without numbers. */
export async function testFilament(filament: FilamentEntry): Promise<FilamentTestResult | null> {
  if (!hasNumbers(filament)) return null;
  const { nu } = femMaterial(filament);
  const loads = async (part: PartKey) => partLoads(filament, await partResult(part, nu));
  const parts = { pull: await loads('pull'), beam: await loads('beam'), hook: await loads('hook') };
  return { id: filament.id, version: TEST_VERSION, nu, parts };
}
