// The program's entry. It settles once for the whole process which copy of the program runs; a newer
// copy finds that settled and starts.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { programRoot } from './root';
import { undoBrokenUpdate } from './updates/folders';

declare global {
  var kelderonCopy: { root: string; base: string } | undefined;
}
const here = import.meta.dirname;
const entryOf = (folder: string) => pathToFileURL(join(folder, 'main.js')).href;

// This very file may belong to the update that is taken back, so it is read anew.
if (!globalThis.kelderonCopy && undoBrokenUpdate(here)) await import(`${entryOf(here)}?restored`);
else {
  globalThis.kelderonCopy ??= { root: programRoot(here), base: here };
  const { root, base } = globalThis.kelderonCopy;
  if (root === here) await (await import('./start')).start(root, base);
  else await import(entryOf(root));
}
