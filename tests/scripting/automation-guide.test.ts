// Every example of AUTOMATION.md, as the user finds it in the home folder.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type Program, startProgram } from '../program';
import { PATIENCE } from '../patience';

let program: Program;
beforeAll(async () => {
  program = await startProgram();
});
afterAll(() => program?.stop());

function examples(language: string): string[] {
  const page = readFileSync(join(program.home, 'AUTOMATION.md'), 'utf8');
  const found = [...page.matchAll(new RegExp(`^\`\`\`${language}\\n(.*?)^\`\`\``, 'gms'))].map(
    ([, text]) => text,
  );
  expect(found).not.toEqual([]);
  return found;
}

test('the scripts run and leave their files', async () => {
  for (const lang of ['python', 'js'])
    for (const code of examples(lang)) {
      const { result } = await program.api('/run', { lang, code });
      expect(result.error ?? result.errors, code).toBeUndefined();
    }
  expect(readdirSync(join(program.home, 'Exports'))).toEqual(
    expect.arrayContaining([
      'plate.step',
      'lamp.zip',
      ...['pdf', 'nc', 'step', 'kelderon'].map(end => `bracket.${end}`),
    ]),
  );
  expect(await program.faults()).toEqual([]);
});

test('the requests are answered', async () => {
  for (const line of examples('sh').join('').trim().split('\n')) {
    const [, body, path] = /^curl (?:--data-binary '(.*)' )?'?127\.0\.0\.1:7777([^' ]*)/.exec(line)!;
    expect((await fetch(program.url + path, body ? { method: 'POST', body } : {})).status, line).toBe(200);
  }
});

test('the commands of the link folder are answered', async () => {
  const link = (...names: string[]) => join(program.home, 'Link', ...names);
  const there = (path: string) => vi.waitUntil(() => existsSync(path), PATIENCE);
  await there(link('status.json'));
  for (const [i, text] of examples('json').entries()) {
    writeFileSync(link('in', `${i}.json`), text);
    await there(link('out', `${i}.result.json`));
    expect(JSON.parse(readFileSync(link('out', `${i}.result.json`), 'utf8')).ok, text).toBe(true);
  }
});
