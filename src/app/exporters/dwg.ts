// DWG files of sheets, flat patterns, faces and sketches are made from their DXF text.
import { counted } from '../../base/words';
import { writeCad } from '../../engine/dwg/write-cad.job';
import { toast } from '../../ui/messages';
import { orSay } from '../document/say';
import { writeFile } from '../document/write';
import { runJob } from '../jobs';

export function saySaved(format: string, failed: number): void {
  const saved = `${format.toUpperCase()} saved`;
  if (failed) toast(`${saved}, ${counted(failed, 'object')} could not be written`, 'err');
  else toast(saved);
}

/** The path written; null when the user cancelled, or it failed. With `path` nobody is asked. */
export async function saveDxfAsDwg(
  name: string,
  dxf: string,
  path: string | null = null,
): Promise<string | null> {
  toast('Writing the DWG…');
  const write = async () => {
    const made = await runJob(writeCad, { from: dxf, format: 'dwg' }, { label: 'Writing the DWG' });
    if (!made) return null;
    const filters = [{ name: 'DWG', extensions: ['dwg'] }];
    const written = await writeFile(`${name.replace(/\.dxf$/i, '')}.dwg`, made.bytes, filters, path);
    if (written) saySaved('dwg', made.failed);
    return written;
  };
  return (await orSay(write(), 'Could not write the DWG: ')) ?? null;
}
