/*
 * Drives the relay with an event emitter for a window and a faked clock, so limits of minutes pass
 * at once. The tests play the page themselves, through rendererReady and apiReply. The relay keeps
 * its gate and waiting calls in module state that outlives a test, so each test begins with
 * relayTo and its own window.
 */
import { EventEmitter } from 'node:events';
import { afterAll, expect, test, vi } from 'vitest';
import { askRenderer, freshCapture, relayHandlers, relayTo } from './relay';

vi.mock('./log');
vi.useFakeTimers();
afterAll(() => vi.useRealTimers());

test('calls are answered at once when the page has crashed, until it is loaded again', async () => {
  let last = 0;
  const window: any = Object.assign(new EventEmitter(), {
    // Remembers the id of the latest call, which apiReply needs further down.
    push: (_: string, call: { id: number }) => (last = call.id),
    capture: () => new Promise(() => undefined),
  });
  relayTo(window);
  const early = askRenderer('state', {});
  relayHandlers.rendererReady(undefined, window);
  const picture = freshCapture();
  // Passes the 4000 ms that freshCapture grants its frame call, so the capture itself is under way
  // when the crash comes.
  await vi.advanceTimersByTimeAsync(5000);
  const waiting = askRenderer('run', {});
  await vi.advanceTimersByTimeAsync(10);
  window.emit('crashed', 'crashed', 11);
  const crashed = { error: expect.stringContaining('has crashed') };
  expect(await Promise.all([early, waiting, askRenderer('state', {})])).toEqual([crashed, crashed, crashed]);
  await expect(picture).rejects.toThrow('has crashed');
  window.emit('loading');
  // This call queues at the gate, which loading has closed, and is not yet among the waiting ones
  // that rendererReady answers with an error.
  const next = askRenderer('state', {});
  relayHandlers.rendererReady(undefined, window);
  await vi.advanceTimersByTimeAsync(10);
  relayHandlers.apiReply({ id: last, result: 'here' });
  expect(await next).toEqual({ result: 'here' });
});

test('the call at work is stopped when its time is up, and not for one that waits behind it', async () => {
  const heard: string[] = [];
  const breakOff = vi.fn(async (tellPage: (brokenOff: boolean) => unknown) => {
    await tellPage(true);
    return true;
  });
  const window: any = Object.assign(new EventEmitter(), {
    breakOff,
    push(channel: string) {
      heard.push(channel);
      if (channel === 'stopped') window.emit('afterStop', true);
    },
  });
  relayTo(window);
  relayHandlers.rendererReady(undefined, window);
  // The order matters: the first call is the oldest, and only the oldest is broken off. The second
  // runs out at 1000 ms and merely gets its error.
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

test('a picture of a page that hangs is given up', async () => {
  const window: any = Object.assign(new EventEmitter(), {
    push: () => undefined,
    capture: () => new Promise(() => undefined),
  });
  relayTo(window);
  relayHandlers.rendererReady(undefined, window);
  const picture = expect(freshCapture()).rejects.toThrow('Timed out');
  // Longer than both limits together: 4000 ms for the frame and 120000 ms for the capture.
  await vi.advanceTimersByTimeAsync(130_000);
  await picture;
});
