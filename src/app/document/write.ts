// Where files leave the page: through the host, or as a download when there is none.
import type { FileFilter } from '../../../contract/bridge';
import { toast } from '../../ui/messages';
import { readStore } from '../shell/store';
import { A } from '../state';

export const DESIGN_FILES: FileFilter[] = [{ name: 'Kelderon design', extensions: ['kelderon'] }];

export interface ExportedFile {
  /** Proposed to the user. Its ending tells the kind of file. */
  name: string;
  data: string | Uint8Array;
  /** What the user is told once it is written. Nothing when a script asked for the file. */
  said?: string | ((path: string) => string);
  /** What could not go into the file; it makes the message a warning. */
  lost?: string;
  /** What the file dialog calls such files, and the endings that it offers. */
  kind?: string;
  endings?: string[];
  /** Nobody is asked then. */
  path?: string | null;
}

/** Everything but the design itself leaves this way. The path written; null when the user cancelled. */
export async function exportFile(file: ExportedFile): Promise<string | null> {
  const ending = file.name.split('.').pop()!;
  const { name, data, said, lost, kind = ending.toUpperCase(), endings = [ending], path } = file;
  const written = await writeFile(name, data, [{ name: kind, extensions: endings }], path);
  if (!written || !said) return written;
  const text = typeof said === 'string' ? said : said(written);
  // Without a host the browser shows where it puts its downloads.
  const place = globalThis.kelderonHost && !text.includes(written) ? written : '';
  toast(lost ? `${text}, ${lost}` : text, lost ? 'err' : '', undefined, place);
  return written;
}

/** As `exportFile`, for designs. */
export async function writeFile(
  defaultName: string,
  data: string | Uint8Array,
  filters: FileFilter[],
  path: string | null = null,
): Promise<string | null> {
  if (globalThis.kelderonHost) return kelderonHost!.saveFile({ defaultName, data, filters, path });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([data as BlobPart]));
  link.download = defaultName;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
  return defaultName;
}

/** The project folder; null without a host. */
export async function dataRoot(): Promise<string | null> {
  if (!globalThis.kelderonHost) return null;
  const found = A.dpRoot ?? readStore('root') ?? (await kelderonHost!.projectRoot());
  return (A.dpRoot ??= found);
}

/** The folder that the data panel shows. */
export const dataFolder = async (): Promise<string | null> => A.dpDir ?? dataRoot();

/** The file in the data panel's folder; null when there is none. */
export async function inDataFolder(name: string): Promise<string | null> {
  const folder = await dataFolder();
  return folder && kelderonHost!.joinPath([folder, name]);
}
