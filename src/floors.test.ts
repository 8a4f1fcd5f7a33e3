import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { expect, test } from 'vitest';

const FLOORS = ['base', 'engine', 'viewer', 'ui', 'app', 'workspaces', 'scripting'];
const src = import.meta.dirname;
const sources = readdirSync(src, { recursive: true, encoding: 'utf8' }).filter(
  name => /\.(ts|js)$/.test(name) && !/\.(test|d)\.ts$/.test(name),
);

/** Where a file's imports lead, seen from `src`; type-only imports tie nothing together at run time. */
function imports(file: string): string[] {
  const text = readFileSync(join(src, file), 'utf8');
  const found = text.matchAll(
    /^\s*(?:import|export)\s(?!type\b)[^'"]*?['"]([^'"]+)['"]|import\(\s*['"]([^'"]+)['"]/gm,
  );
  return [...found]
    .map(m => m[1] ?? m[2])
    .map(name => (name.startsWith('.') ? relative(src, join(src, dirname(file), name)) : name));
}
const floor = (path: string) => FLOORS.indexOf(path.split(/[\\/]/)[0]);

test('a floor imports only from the floors below it', () => {
  const climbing = sources
    .filter(file => floor(file) >= 0)
    .flatMap(file =>
      imports(file)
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
    imports(file)
      .filter(to => homes.some(([pkg, home]) => pkg.test(to) && !home.test(file.replaceAll('\\', '/'))))
      .map(to => `${file} -> ${to}`),
  );
  expect(strays).toEqual([]);
});
