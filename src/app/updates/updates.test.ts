// What the user is told for each answer of the host.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UpdateInfo } from '../../../contract/bridge';
import { APP_VERSION } from '../../base/version';
import { notes } from '../../ui/messages';
import { checkForUpdates } from './check';
import { noteHash, showNotice } from './notes';
import { noticeShown, shorten } from './notice';

/**
 * Vitest lifts `vi.mock` above the imports, so the function that its factory uses has to be lifted
 * too.
 */
const drawn = vi.hoisted(() => vi.fn());
// Templates are still built by the real library; only drawing is replaced, which needs no page and
// lets the draws be counted.
vi.mock('lit-html', async original => ({ ...(await original<object>()), render: drawn }));

const hostAnswers = (info: UpdateInfo | null) =>
  vi.stubGlobal('kelderonHost', { checkUpdate: async () => info });

beforeEach(() => {
  // Emptied in place, because the messages module holds this same array.
  notes.length = 0;
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each<[UpdateInfo | null, string]>([
  [null, "Couldn't check for updates"],
  [{ version: APP_VERSION, notes: [], error: 'no answer' }, "Couldn't check for updates: no answer"],
  [{ version: APP_VERSION, notes: [], error: '' }, `Kelderon is up to date (${APP_VERSION})`],
])('to %j only a manual check says "%s"', async (info, said) => {
  hostAnswers(info);
  // The quiet check goes first and must add nothing: the two messages expected below both come
  // from the manual one.
  await checkForUpdates(false);
  await checkForUpdates(true);
  expect(notes).toEqual(['Checking for updates…', said]);
});

test('offers each version once by itself, and the release notice does not take the offer away', async () => {
  const panel = { hidden: true };
  // With no `activeElement`, the offer does not try to focus its button, which this bare panel
  // could not find.
  vi.stubGlobal('document', { getElementById: () => panel, body: {} });
  hostAnswers({ version: '99.0.0', notes: ['Better.'], downloaded: true });
  await showNotice();
  vi.advanceTimersByTime(12_000);
  expect(noticeShown()).toBe(false);

  await showNotice();
  // Counting starts after the second release notice is drawn, so the 1 below is the offer alone,
  // drawn once for two checks.
  drawn.mockClear();
  await checkForUpdates(false);
  await checkForUpdates(false);
  // The release notice's timer runs out here, but it hides only its own notice, and the offer has
  // taken that place.
  vi.advanceTimersByTime(12_000);
  expect([panel.hidden, drawn.mock.calls.length]).toEqual([false, 1]);
});

test('cuts long notes after a word, and knows a note by its hash', () => {
  // "one two three" has 13 characters: cut to 9 it is "one two t", and the broken word goes.
  // Without a space the cut stays at 9.
  expect(['one two', 'one two three', 'unbrokenlongword'].map(text => shorten(text, 12, 9))).toEqual([
    'one two',
    'one two…',
    'unbrokenl…',
  ]);
  // The emoji counts once, by its first surrogate; the last word wraps round to the lowest 32-bit
  // number.
  expect(['abc', '😀', 'polygenelubricants'].map(noteHash)).toEqual([96354, 0xd83d, -(2 ** 31)]);
});
