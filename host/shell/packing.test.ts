import { expect, test } from 'vitest';
import { pack, unpack } from './packing';

const long = 'x'.repeat(1_000_000);

test.each([
  ['characters of one byte', `${long}"\n\0`],
  ['wider ones, which outgrow their room', `Ø${'😀'.repeat(600_000)}€`],
  ['a byte order mark', `\ufeff${long}`],
  ['half a surrogate pair', `${long}\ud83d`],
])('a long text with %s arrives as it was, and so do the bytes around it', (_, data) => {
  const { text, bytes } = pack({ before: Uint8Array.of(1, 0), data, after: Uint8Array.of(2) });
  const message = unpack(Buffer.concat([Buffer.from(text), Buffer.of(0), ...bytes]));
  expect([[...message.before], message.data === data, [...message.after]]).toEqual([[1, 0], true, [2]]);
});
