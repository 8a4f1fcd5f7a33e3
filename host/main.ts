// The program's entry. It settles once for the whole process which copy of the program runs; a newer
// copy finds that settled and starts.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { programRoot } from './root';

declare global {
  var kelderonCopy: { root: string; base: string } | undefined;
}
const here = import.meta.dirname;
globalThis.kelderonCopy ??= { root: programRoot(here), base: here };
const { root, base } = globalThis.kelderonCopy;

if (root === here) await (await import('./start')).start(root, base);
else await import(pathToFileURL(join(root, 'main.js')).href);
