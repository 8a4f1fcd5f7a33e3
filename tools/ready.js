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

/** Installs Chromium where that needs no password; elsewhere says how to get it. */
export function getChromium() {
  if (findChromium()) return true;
  const named = process.env.KELDERON_CHROMIUM;
  if (!named && process.getuid?.() === 0 && spawnSync('which', ['apt-get']).status === 0) {
    console.log('Installing Chromium…');
    spawnSync('apt-get', ['update', '-qq'], { stdio: 'ignore' });
    spawnSync('apt-get', ['install', '-y', '-qq', 'chromium', 'fonts-dejavu-core'], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
    if (findChromium()) return true;
  }
  console.error(noChromium());
  return false;
}
