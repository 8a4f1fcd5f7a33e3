import { readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join, relative } from 'node:path';
import { expect, test } from 'vitest';

const FLOORS = ['base', 'engine', 'viewer', 'ui', 'app', 'workspaces', 'scripting'];
const src = import.meta.dirname;
const sources = readdirSync(src, { recursive: true, encoding: 'utf8' }).filter(
  name => /\.(ts|js)$/.test(name) && !/\.(test|d)\.ts$/.test(name),
);

/** Type-only imports tie nothing together at run time. */
const STATIC = /^\s*(?:import|export)\s(?!type\b)[^'";=(]*?['"]([^'"]+)['"]/gm;
const TYPES = /^\s*(?:import|export)\stype\s[^'";=(]*?['"]([^'"]+)['"]/gm;
const LATER = /import\(\s*['"]([^'"]+)['"]/g;

/** Where a file's imports lead, seen from `src`. */
function imports(file: string, ...kinds: RegExp[]): string[] {
  const text = readFileSync(join(src, file), 'utf8');
  return kinds
    .flatMap(kind => [...text.matchAll(kind)].map(m => m[1]))
    .map(name => (name.startsWith('.') ? relative(src, join(src, dirname(file), name)) : name));
}
const known = new Set(sources.map(name => name.replaceAll('\\', '/')));
const fileOf = (to: string) =>
  [to, `${to}.ts`, `${to}/index.ts`].map(name => name.replaceAll('\\', '/')).find(name => known.has(name));
const floor = (path: string) => FLOORS.indexOf(path.split(/[\\/]/)[0]);

test('a floor imports only from the floors below it', () => {
  const climbing = sources
    .filter(file => floor(file) >= 0)
    .flatMap(file =>
      imports(file, STATIC, LATER)
        .filter(to => floor(to) > floor(file))
        .map(to => `${file} -> ${to}`),
    );
  expect(climbing).toEqual([]);
});

test('each package is imported only where its adapter lives', () => {
  const homes: [RegExp, RegExp][] = [
    [/^replicad/, /^engine\/kernel\/occt\//],
    [/^three(\/|$|-mesh)/, /^(viewer|workspaces|app\/display)\//],
    [/^puppeteer/, /^never/],
  ];
  const strays = sources.flatMap(file =>
    imports(file, STATIC, LATER)
      .filter(to => homes.some(([pkg, home]) => pkg.test(to) && !home.test(file.replaceAll('\\', '/'))))
      .map(to => `${file} -> ${to}`),
  );
  expect(strays).toEqual([]);
});

test('no file leads back to itself, not even by its types', () => {
  const left = new Map([...known].map(file => [file, imports(file, STATIC, TYPES, LATER).map(fileOf)]));
  for (let before = 0; before !== left.size; ) {
    before = left.size;
    for (const [file, to] of left) if (!to.some(other => other && left.has(other))) left.delete(file);
  }
  expect([...left.keys()]).toEqual([]);
});

test('no editor loads at start', () => {
  const globbed = /^(workspaces\/[^/]+\/manifest|(app\/commands\/families|scripting\/operations)\/.*)\.ts$/;
  const importedBy = new Map(
    ['boot.ts', ...[...known].filter(name => globbed.test(name))].map(name => [name, '']),
  );
  for (const file of importedBy.keys())
    for (const to of imports(file, STATIC)) {
      const next = fileOf(to);
      if (next && !importedBy.has(next)) importedBy.set(next, file);
    }
  expect([...importedBy].filter(([file]) => /^workspaces\/[^/]+\/editor[./]/.test(file))).toEqual([]);
});

test('a job is named after its file, by which the worker finds it', () => {
  const jobs = sources.flatMap(file =>
    [...readFileSync(join(src, file), 'utf8').matchAll(/= job\(\s*'([^']+)'/g)].map(([, id]) => ({
      file,
      id,
    })),
  );
  expect(
    jobs.filter(({ file, id }) => !file.startsWith('engine') || basename(file) !== `${id}.job.ts`),
  ).toEqual([]);
  expect(new Set(jobs.map(({ id }) => id)).size).toBe(jobs.length);
});
