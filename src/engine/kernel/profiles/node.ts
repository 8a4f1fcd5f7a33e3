// For tests and benchmarks: `beforeAll(loadFontFiles)`.
import { readFile } from 'node:fs/promises';
import { loadFonts } from './fonts';

export const loadFontFiles = (): Promise<void> =>
  loadFonts(async file => {
    const url = new URL(`../../../../node_modules/dejavu-fonts-ttf/ttf/${file}`, import.meta.url);
    return new Uint8Array(await readFile(url)).buffer;
  });
