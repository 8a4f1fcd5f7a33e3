/*
 * Builds a tiny WebM video from hex and checks the picture times read from it.
 */
import { expect, test } from 'vitest';
import { pictureTimes } from './webm';

const UNKNOWN = 'ff';
const SEGMENT = `18538067 01ffffffffffffff`;
const block = (time: string) => `a3 85 81 ${time} 80 00`;
const VIDEO = [
  '1a45dfa3 83 428681', // a header, passed over
  SEGMENT,
  `1f43b675 ${UNKNOWN} e7 81 05`,
  block('0000'),
  `a0 87 a1 85 81 0021 00 00`, // a picture in a group
  `1f43b675 ${UNKNOWN} e7 82 03ed`,
  block('fffe'), // 2 ms before its cluster's time
  block('0064'),
].join('');
const bytes = (hex: string) => new Uint8Array(Buffer.from(hex.replaceAll(' ', ''), 'hex'));

test('pictures are told by their times, also while the last one is being written', () => {
  // The clusters stand at 5 and 1005 ms: 5 + 0, 5 + 33, 1005 - 2 and 1005 + 100, each less the
  // first 5.
  expect(pictureTimes(bytes(VIDEO))).toEqual([0, 33, 998, 1100]);
  // Only the last block's id and size remain, so its time cannot be read.
  expect(pictureTimes(bytes(VIDEO).subarray(0, -5))).toEqual([0, 33, 998]);
  expect(pictureTimes(new Uint8Array())).toEqual([]);
});
