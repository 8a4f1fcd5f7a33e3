// DWG files are written by the drafting workspace, from DXF text.
import { hook } from '../../base/hook';
import { toast } from '../../ui/messages';
import { orSay } from '../document/say';
import { writeFile } from '../document/write';

/** Filled by the manifest of the drafting workspace, which loads its writer on first use. */
export const dxfToDwg = hook(
  (_dxf: string): Promise<Uint8Array> =>
    Promise.reject(
      new Error('it takes the Drafting workspace, which is not in this version. Export as DXF.'),
    ),
);

/** The path written; null when the user cancelled, or it failed. */
export async function saveDxfAsDwg(name: string, dxf: string): Promise<string | null> {
  toast('Writing the DWG…');
  const write = async () =>
    writeFile(`${name.replace(/\.dxf$/i, '')}.dwg`, await dxfToDwg(dxf), [
      { name: 'DWG', extensions: ['dwg'] },
    ]);
  const path = await orSay(write(), 'Could not write the DWG: ');
  if (path) toast('DWG saved');
  return path ?? null;
}
