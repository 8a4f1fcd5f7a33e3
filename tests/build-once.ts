// Before the first whole-program test: the program, and the modules that test pages load.
import { renameSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'vite';
import { buildIfStale, copyFonts, whenStale } from '../tools/build.js';
import { MODULES_FOLDER } from './browser';

export async function setup(): Promise<void> {
  buildIfStale();
  await whenStale(MODULES_FOLDER, buildModules);
}

async function buildModules(): Promise<void> {
  await build({
    base: '/',
    logLevel: 'error',
    build: {
      outDir: MODULES_FOLDER,
      minify: false,
      rolldownOptions: { input: 'tests/blank.html', output: { strictExecutionOrder: true } },
    },
  });
  renameSync(join(MODULES_FOLDER, 'tests/blank.html'), join(MODULES_FOLDER, 'index.html'));
  copyFonts(MODULES_FOLDER);
}
