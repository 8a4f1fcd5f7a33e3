import { expect, test } from 'vitest';
import { isPoint } from './checks';
import { is, items, like, lostWords, mapOf, optional, record, Sieve, text } from './sieve';

const VIEW = record({
  id: text,
  ...like({ name: 'View', zoom: 1 }),
  at: optional(is(isPoint(2))),
  tags: mapOf(text),
});

// biome-ignore format: a table
test.each<[string, unknown, unknown[], string]>([
  ['what is missing gets its default', [{ id: 'a', tags: {} }], [{ id: 'a', name: 'View', zoom: 1, tags: {} }], ''],
  ['what is not known stays', [{ id: 'a', name: '', zoom: 2, own: 5, tags: {} }], [{ id: 'a', name: '', zoom: 2, own: 5, tags: {} }], ''],
  ['a malformed field goes alone', [{ id: 'a', zoom: 'x', at: [1], tags: { b: 7, c: 'd' } }], [{ id: 'a', name: 'View', zoom: 1, tags: { c: 'd' } }], '3 damaged items of the views'],
  ['a record without what it needs goes whole', [{ tags: {} }, null], [], '2 damaged items of the views'],
  ['no key reaches the prototype', JSON.parse('[{ "id": "a", "name": "A", "zoom": 1, "tags": { "__proto__": "x" } }]'), [{ id: 'a', name: 'A', zoom: 1, tags: {} }], '1 damaged item of the views'],
  ['no list at all', 'views', [], '1 damaged item of the views'],
])('%s', (_, found, sound, lost) => {
  const sieve = new Sieve();
  expect(items(VIEW)(found, sieve)).toEqual(sound);
  expect(lostWords(sieve.dropped, 'views')).toBe(lost);
});
