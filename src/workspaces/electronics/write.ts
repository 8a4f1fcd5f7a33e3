import { writeFile } from '../../app/document/write';
import { toast } from '../../ui/messages';

/** Saves an output through the save dialog; null when that was cancelled. */
export async function elecWrite(name: string, text: string, label: string, extension: string) {
  const path = await writeFile(name, text, [{ name: label, extensions: [extension] }]);
  if (path) toast(`${name} saved`);
  return path;
}
