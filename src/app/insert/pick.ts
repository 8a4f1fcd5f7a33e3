// Lets the user choose one file: in the host's dialog, or in the browser's where there is no host.
import type { FileFilter } from '../../../contract/bridge';
import { fromBase64, toBase64 } from '../../base/base64';
import { fileName } from '../../base/file-names';
import { foreignText } from '../../base/foreign-text';
import { stillOpen } from '../document/still-open';

export interface PickedFile {
  /** Only its name, where the browser chose it. */
  path: string;
  base64: string;
  size: number;
}

export const stemOf = (path: string): string => fileName(path).replace(/\.[^.]*$/, '');
export const textOf = ({ base64 }: PickedFile): string => foreignText(fromBase64(base64));

export async function readFile(file: File): Promise<PickedFile> {
  return { path: file.name, base64: toBase64(new Uint8Array(await file.arrayBuffer())), size: file.size };
}

/**
 * Null when the user cancelled, or opened another design while the file was read: it was not meant for that
 * one. Rejects with a sentence for a file that is too big.
 */
export async function pickBinary(filter: FileFilter): Promise<PickedFile | null> {
  const isOpen = stillOpen();
  const file = await choose(filter);
  return file && isOpen(`${fileName(file.path)} was left out`) ? file : null;
}

async function choose(filter: FileFilter): Promise<PickedFile | null> {
  if (!globalThis.kelderonHost) return pickInBrowser(filter);
  const answer = await kelderonHost!.openBinary({ filters: [filter] });
  if (answer && !('base64' in answer)) throw new Error(answer.error);
  return answer;
}

const pickInBrowser = ({ extensions }: FileFilter) =>
  new Promise<PickedFile | null>(resolve => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = extensions.map(extension => `.${extension}`).join();
    input.onchange = () => resolve(input.files?.[0] ? readFile(input.files[0]) : null);
    input.oncancel = () => resolve(null);
    input.click();
  });
