// What a page can do with the user's files.
import { constants, copyFileSync, statSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { basename, isAbsolute, join, parse, relative, sep } from 'node:path';
import type { DirListing, FileEntry } from '../contract/bridge';
import type { Handlers } from './bridge';
import { askForFile } from './dialogs';
import { readIn, readTextIn, refuseEndless } from './filein';
import { isFolder, makeDir, writeOut } from './fileout';
import { HOME_DIR } from './place';
import { showItem } from './shell/system';
import { thumbOf } from './thumbs';
import { projectRoot } from './home';

const LARGEST_BINARY = 60 * 1024 * 1024;
const TOGETHER = 8;
const isDesign = (name: string) => /\.kelderon$/i.test(name);

async function fileInfo(path: string): Promise<FileEntry | null> {
  try {
    const stats = await stat(path);
    return {
      name: basename(path),
      path,
      mtime: stats.mtimeMs,
      thumb: stats.isFile() ? await thumbOf(path, stats) : null,
    };
  } catch {
    return null;
  }
}

async function listDir(folder: string): Promise<DirListing> {
  const entries = await readdir(folder, { withFileTypes: true });
  const dirs: string[] = [];
  const designs: string[] = [];
  for (const entry of entries) {
    const path = join(folder, entry.name);
    if (entry.isDirectory() || (entry.isSymbolicLink() && isFolder(path))) {
      if (!entry.name.startsWith('.')) dirs.push(entry.name);
    } else if (isDesign(entry.name)) designs.push(path);
  }
  const files: FileEntry[] = [];
  // A few at a time: a network drive answers slowly, and all together would fill the memory.
  for (let i = 0; i < designs.length; i += TOGETHER)
    for (const file of await Promise.all(designs.slice(i, i + TOGETHER).map(fileInfo)))
      if (file) files.push(file); // else it went meanwhile, or is a broken link
  return { dirs: dirs.sort(), files: files.sort((a, b) => b.mtime - a.mtime) };
}

/** A design of the same name stays; the copy then gets a number. */
function copyBeside(source: string, dir: string): string {
  refuseEndless(source);
  const { name, ext } = parse(source);
  for (let n = 1; ; n++) {
    const target = join(dir, n === 1 ? name + ext : `${name} ${n}${ext}`);
    try {
      copyFileSync(source, target, constants.COPYFILE_EXCL);
      return target;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Names come from other people's files too: none may lead out of the folder. */
export function joinInside([folder, ...names]: string[]): string {
  const path = join(folder, ...names);
  const way = relative(folder, path);
  if (way.split(sep)[0] === '..' || isAbsolute(way))
    throw new Error(`${names.join(sep)} lies outside ${folder}`);
  return path;
}

export const fileHandlers = {
  async saveFile({ path, defaultName, data, filters }, from) {
    const target = path || (await askForFile(from, 'save', { name: defaultName, filters }));
    if (!target) return null;
    return writeOut(target, typeof data === 'string' ? data : new Uint8Array(data), HOME_DIR);
  },
  pickSave: ({ defaultName, filters }, from) => askForFile(from, 'save', { name: defaultName, filters }),
  async openFile(options, from) {
    const path = await askForFile(from, 'open', options ?? {});
    return path ? { path, text: readTextIn(path) } : null;
  },
  async openBinary(options, from) {
    const path = await askForFile(from, 'open', options ?? {});
    if (!path) return null;
    const { size } = statSync(path);
    if (size > LARGEST_BINARY) return { path, error: 'That file is bigger than 60 MB' };
    return { path, base64: readIn(path).toString('base64'), size };
  },
  readText: path => readTextIn(path),
  readBinary: path => readIn(path).toString('base64'),
  projectRoot,
  homeDir: () => HOME_DIR,
  listDir,
  fileInfo,
  makeDir,
  pickDir: (_, from) => askForFile(from, 'folder'),
  async copyIn({ dir }, from) {
    const filters = [{ name: 'Kelderon design', extensions: ['kelderon'] }];
    const source = await askForFile(from, 'open', { filters });
    if (!source) return null;
    return copyBeside(source, dir);
  },
  showItem,
  joinPath: joinInside,
} satisfies Partial<Handlers>;
