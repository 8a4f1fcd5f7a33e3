// Commands that bring files into the design.
import { orSay } from '../../../document/say';
import { openSupplier } from '../../../insert/arriving';
import { insertDerive, insertMesh } from '../../../insert/models';
import { A } from '../../../state';
import { addCommands } from '../../table';

const action = (name: string, tip: string, work: () => Promise<void>) => ({
  name,
  tip,
  run: () => void orSay(work()),
});

const supplier = (name: string, site: string) =>
  action(name, "Opens a supplier's site; what you download there comes into the design.", () =>
    openSupplier(site),
  );
const artwork = (name: string, kind: 'svg' | 'dxf') => ({
  ...action(name, 'Makes a sketch of the curves in a file, or brings them into the open one.', async () =>
    (await import('../../../insert/artwork')).insertVector(kind),
  ),
  anyMode: true,
  refusal: () => (A.mode === 'form' ? 'Finish the form first (Finish Form)' : null),
});
const picture = (name: string, tip: string, decal: boolean) =>
  action(name, tip, async () => (await import('../../../insert/canvas')).insertCanvas(decal));
const derive = (name: string) => action(name, 'Brings in the bodies of another design.', insertDerive);

addCommands({
  insmesh: action('Insert Mesh', 'Brings in an STL, OBJ, 3MF or STEP file.', insertMesh),
  mcmaster: supplier('Insert McMaster-Carr Component', 'mcmaster'),
  traceparts: supplier('Insert TraceParts Supplier Components', 'traceparts'),
  mfrpart: supplier('Insert a manufacturer part', 'misumi'),
  inssvg: artwork('Insert SVG', 'svg'),
  insdxf: artwork('Insert DXF / DWG', 'dxf'),
  canvas: picture('Canvas', 'Lays a picture on a plane, to draw over it.', false),
  decal: picture('Decal', 'Lays a picture on the selected flat face.', true),
  insderive: derive('Insert Derive'),
  derive: derive('Derive'),
});
