import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';

const source = mkdtempSync(join(tmpdir(), 'kelderon-'));
const target = join(source, 'out');
afterAll(() => rmSync(source, { recursive: true }));

function video(base: string, facts: object, endings = ['mp4', 'jpg']) {
  writeFileSync(join(source, `${base}.json`), JSON.stringify(facts));
  for (const ending of endings) writeFileSync(join(source, `${base}.${ending}`), base);
}
const run = () =>
  spawnSync(process.execPath, ['tools/make_tutorial_index.js', source, target], { encoding: 'utf8' });

test('indexes the videos that are there by group and order, and stops at one without a title', () => {
  video('a', { title: 'A', duration: 2.5 });
  video('b', { title: 'B', group: 'new', id: 'b07-new', duration: 3.5 });
  video('c', { title: 'C', group: 'Beginner basics' });
  video('d', { title: 'D', group: 'basics', order: 2, duration: 61.6 });
  video('e', { title: 'Not filmed' }, []);
  expect(run().stdout).toBe('4 tutorials\n');
  const index = JSON.parse(readFileSync(join(target, 'index.json'), 'utf8'));
  expect(index.map(Object.values)).toEqual([
    ['d', 'Beginner basics', 2, 'D', '', 62, 'd.mp4', 'd.jpg'],
    ['c', 'Beginner basics', 99, 'C', '', 0, 'c.mp4', 'c.jpg'],
    ['b07-new', 'New tools', 99, 'B', '', 4, 'b.mp4', 'b.jpg'],
    ['a', 'More', 99, 'A', '', 2, 'a.mp4', 'a.jpg'],
  ]);
  expect(readdirSync(target)).toHaveLength(9);
  video('f', {});
  expect(run()).toMatchObject({ status: 1, stderr: 'f.json gives no title\n' });
});
