// Asks the file server as programs and web pages outside of our window could.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { type IncomingMessage, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type FileServer, HOST, serveFiles } from './server';

const folder = mkdtempSync(join(tmpdir(), 'kelderon-'));
const video = Buffer.from(Array.from({ length: 5000 }, (_, i) => i));
let server: FileServer;
beforeAll(async () => {
  const files = { 'new/a.txt': 'new', 'base/a.txt': 'old', 'base/b.txt': 'b', 'new-old/x.txt': 'secret' };
  for (const name of ['new', 'base', 'new-old']) mkdirSync(join(folder, name));
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  writeFileSync(join(folder, 'base/Tour.MP4'), video);
  server = await serveFiles([join(folder, 'new'), join(folder, 'base')]);
});
afterAll(() => rmSync(folder, { recursive: true }));

/** Sends the path as it stands; other clients would tidy it first. */
async function ask(path: string, headers: Record<string, string> = {}, method = 'GET', body = '') {
  const answer = await new Promise<IncomingMessage>((resolve, reject) =>
    request({ port: server.port, path, method, headers: { host: HOST, ...headers } }, resolve)
      .on('error', reject)
      .end(body),
  );
  const parts: Buffer[] = [];
  for await (const part of answer) parts.push(part);
  return { status: answer.statusCode, headers: answer.headers, body: Buffer.concat(parts) };
}

test.each([
  ['/a.txt?v=1', 200, 'new'],
  ['/b.txt', 200, 'b'],
  ['/none.txt', 404, 'Not found'],
  ['/..%2Fnew-old%2Fx.txt', 403, 'Forbidden'],
  ['/../new-old/x.txt', 403, 'Forbidden'],
  ['/%2e%2e/new-old/x.txt', 403, 'Forbidden'],
  ['//etc/passwd', 404, 'Not found'],
  ['/%00', 404, 'Not found'],
  ['/%zz', 400, 'Bad request'],
])('answers %s with %i %s', async (path, status, text) => {
  const { body, ...answer } = await ask(path);
  expect([answer.status, body.toString()]).toEqual([status, text]);
});

test.each([
  ['bytes=1000-', 206, 1000, 4999],
  ['bytes=0-99999', 206, 0, 4999],
  ['bytes=10-19', 206, 10, 19],
  ['bytes=-100', 206, 4900, 4999],
])('plays a video from %s', async (range, status, start, end) => {
  const { body, headers, ...answer } = await ask('/Tour.MP4', { range });
  expect([answer.status, headers['content-range']]).toEqual([status, `bytes ${start}-${end}/5000`]);
  expect(body.equals(video.subarray(start, end + 1))).toBe(true);
});

test('gives and takes large data once, under an address of its own', async () => {
  const given = server.give(Buffer.from('data'));
  expect((await ask(given)).body.toString()).toBe('data');
  expect((await ask(given)).status).toBe(404);
  const wanted = server.take();
  expect((await ask(wanted, {}, 'PUT', 'mine')).status).toBe(204);
  expect((await ask(wanted, {}, 'PUT', 'forged')).status).toBe(404);
  expect(Buffer.from(server.taken(wanted)).toString()).toBe('mine');
  expect(() => server.taken(wanted)).toThrow('did not arrive');
});

test('answers no page but ours, also under an address that it knows', async () => {
  const given = server.give(Buffer.from('data'));
  const foreign: Record<string, string>[] = [
    { host: `127.0.0.1:${server.port}` },
    { host: `${HOST}:${server.port}` },
    { host: 'rebound.example' },
    { 'sec-fetch-site': 'cross-site' },
    { 'sec-fetch-site': 'same-site' },
  ];
  for (const headers of foreign) expect((await ask(given, headers)).status).toBe(403);
  expect((await ask(given)).status).toBe(200);
});
