// Files that come without a dialog: dropped on the window, or downloaded from a supplier's site.
import { type PartDownload, siteOf } from '../../../contract/parts';
import { extensionOf } from '../../base/file-names';
import { toast } from '../../ui/messages';
import { orSay } from '../document/say';
import { stillOpen } from '../document/still-open';
import { provided } from '../shell/actions';
import { A } from '../state';
import { serviceOf } from '../workspace/services';
import { setWorkspace } from '../workspace/switch';
import { insertMeshData, MODEL_EXTENSIONS } from './models';
import { readFile } from './pick';

const leaveHome = () => provided('closeHome')?.();

export function acceptFiles(): void {
  globalThis.kelderonHost?.onPartDownloaded(part => void orSay(takeDownload(part)));
  const holdsFiles = (event: DragEvent) => !!event.dataTransfer?.types.includes('Files');
  addEventListener('dragover', event => {
    if (!holdsFiles(event)) return;
    event.preventDefault();
    event.dataTransfer!.dropEffect = 'copy';
  });
  addEventListener('drop', event => {
    if (!holdsFiles(event) || event.defaultPrevented) return;
    event.preventDefault();
    void orSay(takeDropped([...event.dataTransfer!.files]));
  });
}

export async function openSupplier(site: string): Promise<void> {
  leaveHome();
  if (globalThis.kelderonHost) await kelderonHost!.partsOpen({ site });
  else {
    open(siteOf(site).url, '_blank', 'noopener');
    toast('Download the part as STEP, then drag the file onto Kelderon to insert it');
  }
}

export async function takeDownload(part: PartDownload): Promise<void> {
  if ('eda' in part) {
    const importFiles = await serviceOf('electronics', 'elecImportFiles');
    await importFiles(part.eda, part.from ?? '');
    return;
  }
  leaveHome();
  if ((A.workspace ?? 'design') !== 'design') await setWorkspace('design');
  await insertMeshData({ path: part.name, base64: part.base64, size: part.size }, { ground: true });
}

export async function takeDropped(files: File[]): Promise<void> {
  const drawing = files.find(file => ['dwg', 'dxf'].includes(extensionOf(file.name)));
  const models = files.filter(file => MODEL_EXTENSIONS.includes(extensionOf(file.name)));
  if (!drawing && !models.length)
    throw new Error(
      'Drop an STL, OBJ, 3MF or STEP file to insert it, or a DWG / DXF to open it in 2D Drafting',
    );
  leaveHome();
  if (drawing) return openDrawing(drawing);
  return takeModels(models);
}

/** One that cannot be read does not keep the others out. */
async function takeModels(files: File[]): Promise<void> {
  const isOpen = stillOpen();
  const take = async (file: File) => {
    const read = await readFile(file);
    if (isOpen(`${file.name} was left out`)) await insertMeshData(read);
  };
  for (const file of files) await orSay(take(file));
}

async function openDrawing(file: File): Promise<void> {
  const openData = await serviceOf('drafting', 'draftOpenData');
  const { path, base64 } = await readFile(file);
  await openData(path, base64);
}
