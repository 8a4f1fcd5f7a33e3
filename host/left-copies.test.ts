import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { leaveCopy, takeCopies } from './left-copies';
import { serveFiles } from './shell/server';

const user = mkdtempSync(join(tmpdir(), 'kelderon-'));
process.env.KELDERON_PROFILE = user;
const stranger = createServer((_, response) => response.end('hello')).listen(0, '127.0.0.1');
afterAll(() => {
  stranger.close();
  rmSync(user, { recursive: true });
});

test('copies are taken from windows that are gone, and a half-written one is named and holds up no other', async () => {
  const leave = (port: number, window: string) => leaveCopy(port, { window, copy: { window } });
  leave(1, 'open');
  leave(1, 'crashed');
  leave((await serveFiles([])).port, 'of a program that runs');
  leave((stranger.address() as AddressInfo).port, 'whose port has gone to another program');
  writeFileSync(join(user, 'unsaved/3 half.json'), '{"window":');

  const { copies, damaged } = await takeCopies(1, ['open']);
  expect(copies.map(({ window }) => window).sort()).toEqual([
    'crashed',
    'whose port has gone to another program',
  ]);
  expect(damaged).toEqual([join(user, 'unsaved/1 half.json.damaged')]);
  for (const { window } of copies) leaveCopy(1, { window });
  expect(readdirSync(join(user, 'unsaved'))).toHaveLength(3);
});
