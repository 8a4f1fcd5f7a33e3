import { EventEmitter } from 'node:events';
import { afterAll, expect, test, vi } from 'vitest';
import { askRenderer, relayHandlers, relayTo } from './relay';

vi.mock('./log');
vi.useFakeTimers();
afterAll(() => vi.useRealTimers());

test('the call at work is stopped when its time is up, and not for one that waits behind it', async () => {
  const heard: string[] = [];
  const breakOff = vi.fn(async () => true);
  const window: any = Object.assign(new EventEmitter(), {
    breakOff,
    push: (channel: string) => heard.push(channel),
  });
  relayTo(window);
  relayHandlers.rendererReady(undefined, window);
  const [long, short] = [askRenderer('run', {}, 5000), askRenderer('state', {}, 1000)];
  await vi.advanceTimersByTimeAsync(2000);
  expect([await short, breakOff.mock.calls.length]).toEqual([{ error: 'Timed out' }, 0]);
  await vi.advanceTimersByTimeAsync(4000);
  expect([await long, breakOff.mock.calls.length, heard.at(-1)]).toEqual([
    { error: 'Timed out' },
    1,
    'stopped',
  ]);
});
