// Compiles the inner loops of the finite element solver. Run `node tools/build-loops.js` after changing them.
import { readFileSync, writeFileSync } from 'node:fs';
import asc from 'assemblyscript/asc';

const FOLDER = new URL('../src/engine/fem/solver/', import.meta.url);

const { binary, error, stderr } = await asc.compileString(readFileSync(new URL('loops.as', FOLDER), 'utf8'), {
  optimizeLevel: 3,
  runtime: 'stub',
  importMemory: true,
  noAssert: true,
  enable: ['simd'],
});
if (error) throw new Error(String(stderr));
writeFileSync(
  new URL('loops-built.ts', FOLDER),
  `// Written by tools/build-loops.js from loops.as.\nexport const LOOPS =\n  '${Buffer.from(binary).toString('base64')}';\n`,
);
