/*
 * Checks the tables of preferences as plain data, then the store against a fake `localStorage`,
 * then the two helpers that turn typed text into values. The counts are exact, so adding or
 * removing a row or a page means changing them as well.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { PREF_PAGES } from './pages';
import { defaultsOf, stepped, typedValue } from './rows';
import { prefDefaults, prefs, setPref } from './store';
import { pathTo } from './window/tree';

// Takes the fake storage away again, so that it cannot reach the next test.
afterEach(() => void vi.unstubAllGlobals());

test('has 32 pages in its tree, with 301 rows of 19 kinds and 309 keys, each key once', () => {
  // Takes top-level rows only. Rows inside a 'custom' row are missing from the 301, but their keys
  // are among the 309.
  const rows = Object.values(PREF_PAGES).flatMap(page => page.rows);
  expect(Object.keys(PREF_PAGES).filter(key => pathTo(key).length)).toHaveLength(32);
  expect([rows.length, new Set(rows.map(([kind]) => kind)).size]).toEqual([301, 19]);
  // The list counts repeats and the record cannot hold them: a key used twice would leave 309 on
  // the left and 308 on the right.
  expect([rows.flatMap(defaultsOf).length, Object.keys(prefDefaults()).length]).toEqual([309, 309]);
  expect(prefDefaults()).toMatchObject({
    'rn.bg.2': 178,
    'eg.pcbAlt.u': 'mil',
    'el.minText': '3',
    'du.sim.Flow Rate': 'CMH',
  });
  expect(rows.filter(row => (row[0] === 'sel' || row[0] === 'radio') && !row[3].includes(row[4]))).toEqual(
    [],
  );
});

// The cases are a good record with a key that no page knows, JSON that breaks off, JSON that is
// not an object, and nothing stored. The unknown key has to survive a later write.
test.each([
  ['{"general.theme":"Light","later.key":7}', { 'general.theme': 'Light', 'later.key': 7 }],
  ['{"general.', {}],
  ['"text"', {}],
  [null, {}],
])('lays the stored %s over the defaults, and keeps it when one key is set', (text, kept) => {
  // Shared by both fake methods, so the last check reads what `setPref` wrote.
  let stored = text;
  vi.stubGlobal('localStorage', {
    getItem: () => stored,
    setItem: (_: string, value: string) => (stored = value),
  });
  expect(prefs()).toEqual({ ...prefDefaults(), ...kept });
  setPref('du.design', 'in');
  expect(JSON.parse(stored!)).toEqual({ ...prefDefaults(), ...kept, 'du.design': 'in' });
});

test('stores what is typed as a number only when it is nothing else', () => {
  // These must come back unchanged, even '1e3' and '0x10', which `Number` would accept; their
  // letters rule them out.
  const texts = ['1e3', '20 mil', '50%', '1/2', '0x10', '', ' '];
  expect(['15', '-2', '.5', ...texts].map(typedValue)).toEqual([15, -2, 0.5, ...texts]);
});

// '3.0' moves by a tenth because of its point, although its value is whole. A word counts as 0, so
// one step up gives 1.
test.each([
  ['3', 1, 4],
  ['3.0', 1, 3.1],
  ['2.5', 1, 2.6],
  ['word', 1, 1],
  ['0.15', -1, 0.05],
] as const)('steps %s by an arrow of %i to %d', (text, way, result) =>
  expect(stepped(text, way)).toBe(result),
);
