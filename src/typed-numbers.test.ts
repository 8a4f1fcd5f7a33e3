import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

/** The floors on which people type. What engines read of files has rules of its own. */
const FLOORS = ['ui', 'app', 'workspaces'];

/** Their own ways, and why they are none of a typed number. */
const ELSEWHERE = [
  'ui/form.ts', // where a slider stands
  'app/shell/bars/movable.ts', // pixels of a style
  'app/preferences/rows.ts', // a text that may be anything
];

const TYPED = String.raw`(?:typed\(|(?:text|typed|answer|entered|input)\b|[\w.()]*\.value\b)`;
const RAW = new RegExp(String.raw`\bparse(?:Float|Int)\b|\bvalueAsNumber\b|(?<![\w.])Number\(\s*${TYPED}`);

test('what people type is read by the one reader, which refuses instead of guessing', () => {
  const files = FLOORS.flatMap(floor =>
    readdirSync(join(import.meta.dirname, floor), { recursive: true, encoding: 'utf8' }).map(
      name => `${floor}/${name.replaceAll('\\', '/')}`,
    ),
  ).filter(name => /(?<!\.test)(?<!test-kit)\.ts$/.test(name) && !ELSEWHERE.includes(name));
  const raw = files.flatMap(name =>
    readFileSync(join(import.meta.dirname, name), 'utf8')
      .split('\n')
      .flatMap((line, i) => (RAW.test(line) ? `${name}:${i + 1} ${line.trim()}` : [])),
  );
  expect(raw, 'Read these with numberField or readTyped (ui/number-field.ts)').toEqual([]);
});
