// One door for everything that leaves as a file of another kind.
import { visibleBodies } from '../document/visible';
import { safeName } from '../../base/file-names';
import { isIdentity, m4I } from '../../base/vec';
import { someInWords } from '../../base/words';
import type { BodyRecord } from '../../engine/kernel/types';
import { edgeMap, openSides } from '../../engine/meshops';
import { toast } from '../../ui/messages';
import { modelSettled } from '../document/background';
import { docJSON } from '../document/file';
import { tellingBodyName, tellingName } from '../document/names';
import { flatPatternDxf } from '../document/hooks';
import { activeFeatures } from '../document/timeline';
import { exportFile } from '../document/write';
import { A } from '../state';
import { displayedBody } from '../display/displayed-body';
import { drawNow } from '../display/draw-now';
import type { Detail } from '../display/meshes';
import { exportGLB } from './glb';
import { type ExportMesh, meshesOf, NOTHING, shadedMeshesOf } from './meshes';
import { exportOBJ } from './obj';
import { exportSTEP2 } from './step';
import { exportSTL } from './stl';
import { export3MF } from './threemf';

type Data = string | Uint8Array;

interface Format {
  extension: string;
  filter: string;
  /** Not made from bodies, so that it can be written while none is visible. */
  whole?: boolean;
  make(bodies: BodyRecord[], refinement: Detail): Data | Promise<Data>;
}

/** For printing. A scan or a surface may have no inside, which no slicer can guess. */
function skinsOf(bodies: BodyRecord[], refinement: Detail): ExportMesh[] {
  const meshes = meshesOf(bodies, refinement);
  const isOpen = ({ triangles }: ExportMesh) => openSides(edgeMap(Uint32Array.from(triangles))).length > 0;
  const names = meshes.filter(isOpen).map(({ name }) => name);
  if (names.length)
    toast(
      `Not closed, so it may not print as it looks: ${names.join(', ')}. Repair, in the tab MESH, closes gaps`,
      'err',
    );
  return meshes;
}

const step: Format = { extension: 'step', filter: 'STEP', make: exportSTEP2 };

/** Also for scripts. The window Export offers those of its own list. */
export const FORMATS: Record<string, Format> = {
  stl: { extension: 'stl', filter: 'STL', make: (...what) => exportSTL(skinsOf(...what)) },
  step,
  stp: step,
  obj: { extension: 'obj', filter: 'OBJ', make: (...what) => exportOBJ(meshesOf(...what)) },
  glb: { extension: 'glb', filter: 'glTF binary', make: (...what) => exportGLB(shadedMeshesOf(...what)) },
  '3mf': { extension: '3mf', filter: '3MF', make: (...what) => export3MF(skinsOf(...what)) },
  kelderon: { extension: 'kelderon', filter: 'Kelderon design', whole: true, make: docJSON },
  png: { extension: 'png', filter: 'PNG image', whole: true, make: screenshotPNG },
  dxf: { extension: 'dxf', filter: 'DXF flat pattern', make: flatPattern },
};

/** The visible bodies as they are at this moment, in a format that is known. */
export const exportData = async (format: string): Promise<Data> =>
  FORMATS[format].make(visibleBodies(), 'medium');

/** The path written, or null when the user cancelled or stopped it. Rejects with a sentence for the user. */
export async function exportAs(
  format: string,
  path: string | null = null,
  { bodies: chosen, refinement = 'medium' }: { bodies?: BodyRecord[]; refinement?: Detail } = {},
): Promise<string | null> {
  if (!(await modelSettled('The export was stopped'))) return null;
  // Bodies that were chosen while a mesh was being worked on are taken as they came out.
  const bodies =
    chosen?.map(body => A.result.bodies.find(now => now.key === body.key) ?? body) ?? visibleBodies();
  const known = Object.hasOwn(FORMATS, format) ? FORMATS[format] : null;
  if (!known?.whole && !bodies.length) {
    toast(NOTHING, 'err');
    throw new Error(NOTHING);
  }
  if (!known) throw new Error(`Unknown format ${format} — use ${Object.keys(FORMATS).join(', ')}`);
  const { extension, filter } = known;
  const data = await known.make(bodies, refinement);
  const said = `Exported ${extension.toUpperCase()}`;
  const name = `${safeName(A.docName)}.${extension}`;
  const written = await exportFile({ name, data, kind: filter, path, said });
  // The flat pattern says for itself what it lacks.
  if (written && !known.whole && format !== 'dxf') {
    sayWhatFailed();
    sayWhatIsDriven(bodies);
  }
  return written;
}

/** A file holds the model, and a drive is no part of that until it is captured. */
export function sayWhatIsDriven(bodies = visibleBodies()): void {
  const driven = bodies.filter(({ key }) => !isIdentity(displayedBody(key)?.places?.drive ?? m4I()));
  if (driven.length)
    toast(
      `In the file at rest, not where you drove it: ${someInWords(driven.map(tellingBodyName))}. Choose Capture Position first to keep what you see`,
      'err',
    );
}

/** The file outlives the marks in the timeline. */
function sayWhatFailed(): void {
  const failed = activeFeatures().filter(({ id }) => A.result.errors[id]);
  if (failed.length)
    toast(`The file lacks what could not be built: ${failed.map(tellingName).join(', ')}`, 'err');
}

/** The whole window with its camera at rest; without a host, the 3D view. */
export async function screenshotPNG(): Promise<Uint8Array> {
  await drawNow();
  if (globalThis.kelderonHost) return kelderonHost!.capture();
  const canvas: HTMLCanvasElement = A.viewer.renderer.domElement;
  const blob = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/png'));
  if (!blob) throw new Error('The picture could not be taken');
  return new Uint8Array(await blob.arrayBuffer());
}

function flatPattern(): string {
  const text = flatPatternDxf();
  if (text === null) throw new Error('No flat face to export');
  return text;
}
