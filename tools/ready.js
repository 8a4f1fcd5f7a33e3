// What a fresh clone lacks: the packages, and a Chromium to show the window with.
import { execSync, spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findChromium, noChromium } from '../host/shell/find-chromium.js';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

export function getPackages() {
  const mark = join(root, 'node_modules/.package-lock.json');
  const lock = join(root, 'package-lock.json');
  if (existsSync(mark) && statSync(mark).mtimeMs >= statSync(lock).mtimeMs) return;
  console.log('Fetching packages…');
  try {
    execSync('npm ci --include=dev --no-fund --no-audit', {
      cwd: root,
      stdio: ['ignore', 'inherit', 'inherit'],
    });
  } catch {
    console.error('The packages could not be fetched; npm says why above. Then start again.');
    process.exit(1);
  }
}

/** From Debian, where that needs no password. @param {string} what @param {string[]} packages */
function install(what, ...packages) {
  if (process.getuid?.() !== 0 || spawnSync('which', ['apt-get']).status !== 0) return;
  console.log(`Installing ${what}…`);
  spawnSync('apt-get', ['update', '-qq'], { stdio: 'ignore' });
  spawnSync('apt-get', ['install', '-y', '-qq', ...packages], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
}

/** Elsewhere says how to get it. */
export function getChromium() {
  if (findChromium()) return true;
  if (!process.env.KELDERON_CHROMIUM) install('Chromium', 'chromium', 'fonts-dejavu-core');
  if (findChromium()) return true;
  console.error(noChromium());
  return false;
}

/** What films the tutorial videos, and speaks in them. */
export function getFilmTools() {
  const VOICE = '/usr/share/festival/voices/us/cmu_us_slt_arctic_hts';
  const found = () => spawnSync('ffmpeg', ['-version']).status === 0 && existsSync(VOICE);
  if (!found()) install('ffmpeg and a voice', 'ffmpeg', 'festival', 'festvox-us-slt-hts');
  if (found()) return true;
  console.error(
    'Filming needs ffmpeg, Festival and its voice: the Debian packages ffmpeg, festival and festvox-us-slt-hts.',
  );
  return false;
}
