import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.resetModules();
});

async function fresh() {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 2, 3, 4, 5) });
  vi.stubGlobal('addEventListener', vi.fn());
  vi.stubGlobal('console', { ...console, error: vi.fn() });
  return import('./errlog');
}

test('repeats within a minute are counted into the next report', async () => {
  const log = await fresh();
  for (let i = 0; i < 3; i++) log.report('feature', 'Too thin'.padEnd(600, '.') + i);
  log.report('message', 'Too thin'.padEnd(600, '.'));
  expect(log.list().map(entry => [entry.kind, entry.repeatsBefore])).toEqual([
    ['feature', 0],
    ['message', 0],
  ]);
  vi.advanceTimersByTime(60_000);
  log.report('feature', 'Too thin'.padEnd(600, '.'));
  expect(log.list().at(-1)).toMatchObject({ repeatsBefore: 2, time: '2026-01-02T03:05:05.000Z' });
});

test('a sender that writes to the console itself starts no second report', async () => {
  const log = await fresh();
  const sent: string[] = [];
  log.install(
    () => {
      throw new Error('no context yet');
    },
    entry => {
      console.error('could not send');
      sent.push(entry.message);
      throw new Error('offline');
    },
  );
  log.report('error', 'Broken');
  console.error('Half of it:', new Error('split'), { at: 3 });
  expect(sent).toEqual(['Broken', 'Half of it: split {"at":3}']);
  expect(log.list()[1]).toMatchObject({ kind: 'quiet', where: {}, stack: expect.stringContaining('split') });
});

test('a report carries the last 25 steps', async () => {
  const log = await fresh();
  for (let i = 1; i <= 41; i++) log.crumb(`step ${i}`);
  log.report('error', 'x');
  const steps = log.list()[0].steps;
  expect([steps.length, steps[0], steps.at(-1)]).toEqual([25, '03:04:05  step 17', '03:04:05  step 41']);
});
