import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { loadKernel } from '../../engine/kernel/occt/node';
import { list } from '../../ui/errlog';
import { A } from '../state';
import { drawTimeline } from './hooks';
import { rebuild } from './rebuild';

beforeAll(loadKernel);
afterEach(() => {
  vi.useRealTimers();
  A.cmd = null;
});

test('a feature that fails is reported once, until it fails in another way; a preview never', () => {
  vi.useFakeTimers(); // the log itself passes over what repeats within a minute
  const reports = () =>
    list()
      .filter(entry => entry.kind === 'feature')
      .map(entry => entry.message);
  const rebuildLater = () => {
    vi.advanceTimersByTime(120_000);
    rebuild();
  };
  const fillet = { id: 'f', type: 'fillet', radius: 1, edges: [] };
  A.features = [fillet];
  A.cmd = { preview: { ...fillet, id: 'new' }, editId: null } as any;
  rebuildLater();
  rebuildLater();
  expect(reports()).toEqual([expect.stringMatching(/^fillet \(fillet\) failed: /)]);

  A.features = [{ ...fillet, suppressed: true }];
  rebuildLater();
  A.features = [{ ...fillet, name: 'Rounding' }];
  rebuildLater();
  expect(reports()[1]).toMatch(/^Rounding \(fillet\) failed: /);
});

test('imported files are read once, and the design is built again when all are there', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const rebuilds = vi.fn();
  drawTimeline.fill(rebuilds);
  const data = btoa('no STEP at all');
  A.features = ['i', 'j'].map(id => ({ id, type: 'import', format: 'step', data }));
  rebuild();
  rebuild();
  expect(A._importing).toBe(true);
  await vi.waitFor(() => expect(A._importing).toBe(false));
  rebuild();
  expect([A._importing, rebuilds.mock.calls.length]).toEqual([false, 4]);
  vi.restoreAllMocks();
});
