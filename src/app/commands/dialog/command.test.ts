import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { A } from '../../state';
import { LiveCommand } from './command';

beforeAll(() => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, 16));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  A.dragging = true;
});
afterAll(() => {
  A.dragging = false;
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test.each([
  [20, 50],
  [6000, 2],
])('with previews of %i ms, a drag of 50 frames has %i of them', (ms, count) => {
  let [previews, now] = [0, 0];
  const cmd = new LiveCommand(
    {
      name: 'Probe',
      sketch: true,
      live() {
        previews++;
        now += ms;
      },
    },
    null,
  );
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  for (let frame = 0; frame < 50; frame++) {
    cmd.update();
    vi.advanceTimersByTime(17);
  }
  vi.advanceTimersByTime(2000); // the pointer rests
  expect(previews).toBe(count);
});
