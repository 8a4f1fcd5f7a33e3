/*
 * Feeds made-up socket tables to ownerIn and checks when it names a user, gives null or gives
 * undefined.
 */
import { expect, test } from 'vitest';
import { ownerIn } from './owner';

const HEAD =
  '  sl  local_address rem_address   st tx_queue rx_queue tr tm->when retrnsmt   uid  timeout inode';
const row = (from: string, to: string, uid: number, file = 4322) =>
  `   0: ${from} ${to} 01 00000000:00000000 00:00000000 00000000  ${uid}        0 ${file} 1 0000000000000000 20 4 0 10 -1`;
const CLIENT = '0100007F:D431';
const PORT = '0100007F:1E61';
const MAPPED = '0000000000000000FFFF0000';
const ends = { remoteAddress: '127.0.0.1', remotePort: 0xd431, localAddress: '127.0.0.1', localPort: 7777 };

test.each<[string, string[], number | null | undefined]>([
  ['the far end, not the near one', [row(PORT, CLIENT, 7), row(CLIENT, PORT, 1000)], 1000],
  ['an IPv6 program', [row(MAPPED + CLIENT, MAPPED + PORT, 1000)], 1000],
  ['the same port to elsewhere', [row(CLIENT, '0100007F:0050', 1000)], null],
  ["one that has gone, which is listed as the administrator's", [row(CLIENT, PORT, 0, 0)], null],
  ['a system that lists nothing', [], undefined],
])('finds the user of %s', (_, rows, user) => {
  // The second table is a bare header, which must not count as a row.
  expect(ownerIn([[HEAD, ...rows].join('\n'), HEAD], ends)).toBe(user);
});
