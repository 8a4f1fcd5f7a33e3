// Shapes read from files. They are loaded before a design is regenerated, and kept by feature and
// content, so that changed data never shows the old shape.
import { parseMeshFile } from '../importers';
import { onKernelReplaced, readStep, shapeFromTriangles } from './occt';
import type { FeatureRecord, KernelShape } from './types';

export interface LoadedImport {
  shape: KernelShape | null;
  /** Why there is no shape. */
  error?: string;
}
interface Entry extends LoadedImport {
  data: string;
  format: string;
}
const loaded = new Map<string, Entry>();
onKernelReplaced(() => loaded.clear());

export const importCache = {
  get(f: FeatureRecord): LoadedImport | undefined {
    const entry = loaded.get(f.id);
    return entry?.data === f.data && entry?.format === f.format ? entry : undefined;
  },
  /** True when the file was read, or cannot be. */
  has: (f: FeatureRecord): boolean => !!importCache.get(f),
  clear: () => loaded.clear(),
};

/** Reads the file of an import record, once. A file that cannot be read is remembered as such. */
export async function loadImport(f: FeatureRecord): Promise<KernelShape> {
  let entry = importCache.get(f);
  if (!entry) {
    const { data, format } = f;
    entry = await read(data, format).then(
      shape => ({ shape }),
      error => ({
        shape: null,
        error: error instanceof Error ? error.message : 'The file could not be read',
      }),
    );
    loaded.set(f.id, { ...entry, data, format });
  }
  if (!entry.shape) throw new Error(entry.error);
  return entry.shape;
}

async function read(data: string, format: string): Promise<KernelShape> {
  const bytes = Uint8Array.from(atob(data), c => c.charCodeAt(0));
  if (format === 'step' || format === 'stp') return readStep(bytes);
  const { pos, idx } = parseMeshFile(bytes, format);
  return shapeFromTriangles(pos, idx);
}
