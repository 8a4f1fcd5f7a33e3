// Builds the program into `dist/`: the page by Vite, then the host beside it as one file.
// `buildIfStale` is what `npm start` and the tests call.
import { execFileSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { root } from './ready.js';

const dist = join(root, 'dist');
const GUIDE = 'docs/Kelderon-User-Guide.pdf';
const SOURCES = [
  'src',
  'host',
  'contract',
  'assets',
  GUIDE,
  'AUTOMATION.md',
  'tutorials',
  'index.html',
  'vite.config.ts',
  'package-lock.json',
  'version.json',
];

/** @param {string} path @returns {number} */
function newest(path) {
  if (!existsSync(path)) return 0;
  const stat = statSync(path);
  if (!stat.isDirectory()) return path.endsWith('.test.ts') ? 0 : stat.mtimeMs;
  return Math.max(stat.mtimeMs, ...readdirSync(path).map(name => newest(join(path, name))));
}

/** The host alone, with what it reads beside itself. @param {string} outDir */
export async function buildHost(outDir) {
  const { build: vite } = await import('vite');
  await vite({
    root,
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    ssr: { noExternal: true },
    build: {
      ssr: 'host/main.ts',
      outDir,
      emptyOutDir: false,
      target: 'node20',
      rolldownOptions: { output: { entryFileNames: 'main.js', chunkFileNames: 'host/[name]-[hash].js' } },
    },
  });
  for (const name of ['version.json', 'README.md', 'AUTOMATION.md', GUIDE, 'tools/voice_job.py'])
    if (existsSync(join(root, name))) cpSync(join(root, name), join(outDir, name), { recursive: true });
  writeFileSync(join(outDir, 'package.json'), '{ "type": "module" }\n');
}

/** @param {string} outDir */
export function copyFonts(outDir) {
  mkdirSync(join(outDir, 'fonts'), { recursive: true });
  for (const font of ['DejaVuSans', 'DejaVuSans-Bold', 'DejaVuSerif', 'DejaVuSansMono'])
    cpSync(join(root, `node_modules/dejavu-fonts-ttf/ttf/${font}.ttf`), join(outDir, `fonts/${font}.ttf`));
}

/** Builds beside the old program and takes its place at once, since that may be running. */
async function build() {
  const { build: vite } = await import('vite');
  const begun = Date.now();
  const fresh = join(root, `dist-${process.pid}`);
  const old = `${fresh}-old`;
  try {
    await vite({ root, logLevel: 'warn', build: { outDir: fresh } });
    await buildHost(fresh);
    copyFonts(fresh);
    cpSync(join(root, 'tutorials'), join(fresh, 'tutorials'), { recursive: true });
    for (const file of [
      'pyodide.js',
      'pyodide.asm.js',
      'pyodide.asm.wasm',
      'python_stdlib.zip',
      'pyodide-lock.json',
    ])
      cpSync(join(root, 'node_modules/pyodide', file), join(fresh, 'python', file));
    writeFileSync(join(fresh, '.built'), String(begun));
    // Removing takes a while, in which nobody could start the program.
    if (existsSync(dist)) renameSync(dist, old);
    renameSync(fresh, dist);
  } finally {
    for (const folder of [fresh, old]) rmSync(folder, { recursive: true, force: true });
  }
}

/** @param {string} folder */
function isStale(folder) {
  const stamp = join(folder, '.built');
  const built = existsSync(stamp) ? Number(readFileSync(stamp, 'utf8')) : 0;
  return Math.max(...SOURCES.map(name => newest(join(root, name)))) >= built;
}

/** For something else that is made from the sources. @param {string} folder @param {() => Promise<void>} make */
export async function whenStale(folder, make) {
  if (!isStale(folder)) return;
  const begun = Date.now();
  await make();
  writeFileSync(join(folder, '.built'), String(begun));
}

export function buildIfStale() {
  if (!isStale(dist)) return;
  console.log('Building Kelderon…');
  // A process of its own, because a test run sets NODE_ENV, which would give a slower program.
  execFileSync(process.execPath, [fileURLToPath(import.meta.url)], {
    env: { ...process.env, NODE_ENV: 'production' },
    stdio: 'inherit',
  });
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await build();
