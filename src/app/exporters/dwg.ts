// DWG files of sheets, flat patterns, faces and sketches are made from their DXF text.
import { counted } from '../../base/words';
import { writeCad } from '../../engine/dwg/write-cad.job';
import { toast } from '../../ui/messages';
import { orSay } from '../document/say';
import { exportFile } from '../document/write';
import { runJob } from '../jobs';

/** What the user is told of the file, and of the objects that did not get into it. */
export const savedWords = (format: string, failed = 0) => ({
  said: `${format.toUpperCase()} saved`,
  lost: failed ? `${counted(failed, 'object')} could not be written` : undefined,
});

/** The path written; null when the user cancelled, or it failed. */
export async function saveDxfAsDwg(name: string, dxf: string): Promise<string | null> {
  toast('Writing the DWG…');
  const write = async () => {
    const made = await runJob(writeCad, { from: dxf, format: 'dwg' }, { label: 'Writing the DWG' });
    if (!made) return null;
    const file = { name: `${name.replace(/\.dxf$/i, '')}.dwg`, data: made.bytes };
    return exportFile({ ...file, ...savedWords('dwg', made.failed) });
  };
  return (await orSay(write(), 'Could not write the DWG: ')) ?? null;
}
