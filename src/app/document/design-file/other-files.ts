// Files that are no design, opened as one: their own way into the program is told.
import { extensionOf, fileName, isDesignFile } from '../../../base/file-names';

const WAYS: [extensions: string, way: string][] = [
  ['step stp stl obj 3mf', 'To bring its part into a design, drop the file on the window or choose Insert › Insert Mesh.'],
  ['dxf dwg', 'Drop the file on the window to open it in 2D Drafting, or choose Insert › Insert DXF / DWG for a sketch of it.'],
  ['svg', 'To make a sketch of it, choose Insert › Insert SVG.'],
  ['png jpg jpeg gif webp', 'To draw over it, choose Insert › Canvas.'],
]; // biome-ignore format: a table

export class OtherFile extends Error {}

/** Throws a sentence for the user, unless the file has the name of a design, or none. */
export function refuseOther(path: string | null): void {
  const extension = extensionOf(path ?? '');
  if (!extension || extension === 'json' || isDesignFile(path)) return;
  const way = WAYS.find(([extensions]) => extensions.split(' ').includes(extension))?.[1];
  throw new OtherFile(
    `${fileName(path)} is not a Kelderon design. ${way ?? 'The names of designs end in .kelderon.'}`,
  );
}
