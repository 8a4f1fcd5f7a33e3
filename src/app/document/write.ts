// Where files leave the page: through the host, or as a download when there is none.
import type { FileFilter } from '../../../contract/bridge';
import { readStore } from '../shell/store';
import { A } from '../state';

export const DESIGN_FILES: FileFilter[] = [{ name: 'Kelderon design', extensions: ['kelderon'] }];

/** The path written; null when the user cancelled. With `path` nobody is asked. */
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
