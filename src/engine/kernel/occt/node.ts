// For tests and benchmarks: `beforeAll(loadKernel)`.
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { initKernel } from './runtime/kernel';

export const loadKernel = async (): Promise<void> =>
  initKernel(
    readFile(createRequire(import.meta.url).resolve('replicad-opencascadejs/wasm')).then(WebAssembly.compile),
  );
