// Shapes read from files. They are loaded before a design is regenerated, and kept by feature and
// content, so that changed data never shows the old shape.
import { fromBase64 } from '../../base/base64';
import { addTo } from '../../base/maps';
import { type ImportedFile, readMeshFile } from '../importers/read-mesh.job';
import type { TriMesh } from '../meshops';
import { evaluation } from './evaluation';
import { onKernelReplaced, readStep, shapeFromTriangles } from './occt';
import type { FeatureRecord, KernelShape } from './types';

export interface LoadedImport {
  shape: KernelShape | null;
  /** Why there is no shape. */
  error?: string;
}
type Entry = LoadedImport & ImportedFile;
/** The page reads large meshes in a worker. Null when that was stopped. */
type MeshReader = (file: ImportedFile) => TriMesh | null | Promise<TriMesh | null>;

/** A design and one that it inserts may use the same id for different files. */
const loaded = new Map<string, Entry[]>();
onKernelReplaced(() => loaded.clear());

export const importCache = {
  get: (f: FeatureRecord): LoadedImport | undefined =>
    loaded.get(f.id)?.find(entry => entry.data === f.data && entry.format === f.format),
  /** True when the file was read, or cannot be. */
  has: (f: FeatureRecord): boolean => !!importCache.get(f),
  clear: () => loaded.clear(),
};

/** The import records whose files are still to be read, also those of inserted and derived designs. */
export const unreadImports = (features: readonly FeatureRecord[]): FeatureRecord[] =>
  features.flatMap(f => {
    if (!f || f.suppressed) return [];
    if (f.type === 'import') return importCache.has(f) ? [] : [f];
    return Array.isArray(f.features) && (f.type === 'insertcomp' || f.type === 'derive')
      ? unreadImports(f.features)
      : [];
  });

/**
 * Reads the file of an import record, once. A file that cannot be read is remembered as such.
 * Null when the reading was stopped, which leaves the file unread.
 */
export async function loadImport(
  f: FeatureRecord,
  readMesh: MeshReader = readMeshFile,
): Promise<KernelShape | null> {
  let entry = importCache.get(f);
  if (!entry) {
    const { data, format } = f;
    entry = await read(f, { data, format }, readMesh).then(
      shape => ({ shape }),
      error => ({
        shape: null,
        error: (error instanceof Error && error.message) || 'The file could not be read',
      }),
    );
    if (!entry.shape && !entry.error) return null;
    addTo(loaded, f.id, { ...entry, data, format });
  }
  if (!entry.shape) throw new Error(entry.error);
  return entry.shape;
}

export const isStep = (format: string): boolean => format === 'step' || format === 'stp';

async function read(f: FeatureRecord, file: ImportedFile, readMesh: MeshReader) {
  if (isStep(file.format)) return inHand(f, () => readStep(fromBase64(file.data)));
  const mesh = await readMesh(file);
  return mesh && inHand(f, () => shapeFromTriangles(mesh.pos, mesh.idx));
}

/** The feature is at fault should its file hang or crash the kernel. */
function inHand(f: FeatureRecord, make: () => KernelShape): KernelShape {
  const outer = evaluation.CUR;
  evaluation.CUR = { f, refs: {}, remap: [], since: performance.now() };
  try {
    return make();
  } finally {
    evaluation.CUR = outer;
  }
}
