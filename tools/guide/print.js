// Sets the chapters of `docs/guide` as one page and has the browser print it.
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { findChromium } from '../../host/shell/find-chromium.js';
import { root } from '../ready.js';

const CHAPTERS = join(root, 'docs/guide');
const PDF = join(root, 'docs/Kelderon-User-Guide.pdf');
/** @param {string} path */
const address = path => pathToFileURL(join(root, path)).href;

async function guidePage() {
  const { marked } = await import('marked');
  const texts = readdirSync(CHAPTERS)
    .filter(name => name.endsWith('.md'))
    .sort()
    .map(name => readFileSync(join(CHAPTERS, name), 'utf8'));
  const entries = texts.map((text, i) => {
    const [title, , lead] = text.split('\n');
    return `<li><a href="#c${i}">${marked.parseInline(title.slice(2))}</a>${marked.parseInline(lead)}</li>`;
  });
  const styles = [
    ...[400, 600].map(weight => `node_modules/@fontsource/ibm-plex-sans/latin-${weight}.css`),
    'tools/guide/guide.css',
  ];
  return `<!doctype html><html lang="en"><meta charset="utf-8"><title>Kelderon User Guide</title>
    <base href="${address('docs/guide/')}">
    ${styles.map(path => `<link rel="stylesheet" href="${address(path)}">`).join('')}
    <header><p>KELDERON</p><h1>User Guide</h1><ol>${entries.join('')}</ol></header>
    ${texts.map((text, i) => `<section id="c${i}">${marked.parse(text)}</section>`).join('')}`;
}

/** Answers the path of the file. */
export async function printGuide() {
  const { default: puppeteer } = await import('puppeteer-core');
  const folder = mkdtempSync(join(tmpdir(), 'kelderon-guide-'));
  const file = pathToFileURL(join(folder, 'guide.html'));
  // Beside a <base>, a link within the page has to name the page.
  writeFileSync(file, (await guidePage()).replaceAll('href="#', `href="${file.href}#`));
  const browser = await puppeteer.launch({
    executablePath: findChromium() ?? undefined,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  try {
    const page = await browser.newPage();
    await page.goto(file.href);
    const missing = await page.$$eval('img', all => all.filter(img => !img.naturalWidth).map(img => img.src));
    if (missing.length) throw new Error(`No walk has taken ${missing.join(', ')}`);
    await page.pdf({ path: PDF, preferCSSPageSize: true, printBackground: true, outline: true });
    return PDF;
  } finally {
    await browser.close();
    rmSync(folder, { recursive: true });
  }
}
