// What can be done with a sketch from its row and from its chip.
import { planeY } from '../../engine/kernel/planes';
import type { SketchPlaneRef } from '../../engine/kernel/types';
import type { MenuEntry } from '../../ui/menu';
import { toast } from '../../ui/messages';
import { renderDialog } from '../commands/dialog/dialog';
import { editFeature } from '../commands/dialog/open';
import { allProfiles } from '../commands/kit/profiles';
import { skViewOn, skViewToggle } from '../display/sketches';
import { runCommand } from '../shell/run';
import { A } from '../state';
import { sliceAtSketch } from './hooks';

export const extrudeSketch = (id: string): MenuEntry => ({
  label: 'Extrude',
  icon: 'extrude',
  key: 'E',
  run: () => extrude(id),
});

export const sketchWork = (id: string): MenuEntry[] => [
  { label: 'Edit Sketch', icon: 'sketch', run: () => editFeature(id) },
  { label: 'Redefine Sketch Plane', icon: 'plane', run: () => redefinePlane(id) },
  {
    label: 'Select Sketch Plane',
    // The plane is looked up at the click, so the message follows a plane that was redefined
    // since.
    run: () => toast(`Sketch plane: ${planeLabel(A.features.find(f => f.id === id)?.plane)}`),
  },
];

/**
 * A plane given as a string shows the name of that construction plane, or the string itself; with
 * no plane at all it is XY. Otherwise the normal decides: 0, -1, 0 has its large part at index 1,
 * which gives XZ, while a slanted 0.7, 0, 0.7 passes 0.99 nowhere and gives face.
 */
function planeLabel(plane: SketchPlaneRef | undefined): string {
  if (!plane || typeof plane === 'string') return (plane && A.result.planes[plane]?.name) || plane || 'XY';
  if (plane.ref) return A.result.planes[plane.ref]?.name || 'Construction plane';
  const along = (plane.n ?? [0, 0, 1]).findIndex(v => Math.abs(v) > 0.99);
  return ['YZ', 'XZ', 'XY'][along] ?? 'face';
}

/**
 * Slicing needs the sketch open, so it is skipped if `editFeature` did not lead into sketch mode.
 */
export function sliceSketch(id: string): void {
  editFeature(id);
  if (A.mode === 'sketch') sliceAtSketch();
}

/**
 * `cmd` is read only after `runCommand`, otherwise it would be the previous one. The sketch and
 * all its profiles are filled in before the dialog is drawn and updated.
 */
function extrude(sketch: string): void {
  runCommand('extrude');
  const { cmd } = A;
  if (A.cmdId !== 'extrude' || !cmd) return;
  Object.assign(cmd.values, { sketch, profiles: allProfiles(sketch) });
  cmd.profileSketch = sketch;
  renderDialog();
  cmd.update();
}

function redefinePlane(id: string): void {
  const name = A.features.find(f => f.id === id)?.name || 'the sketch';
  // A pick still under way is ended first, so that the new one does not start on top of it.
  if (A.mode === 'pickPlane') A.sketcher.cancelPlanePick();
  A.planePickFor = id;
  A.sketcher.startPlanePick();
  toast(`Pick the new plane for ${name}`);
}

/** What the view shows of a sketch: name of the switch, its caption, and whether it hides. */
const PARTS: [name: string, caption: string, hides: boolean][] = [
  ['profile', 'Profile', true],
  ['dims', 'Dimension', false],
  ['proj', 'Projected Geometries', true],
  ['cons', 'Construction Geometries', true],
];

/**
 * The switches do not all mean the same. Profile hides when on, so on gives Show Profile;
 * Dimension shows when on, so on gives Hide Dimension.
 */
export const sketchDisplay = (id: string): MenuEntry[] => [
  { label: 'Look At', icon: 'lookat', run: () => lookAt(id) },
  ...PARTS.map(([name, caption, hides]) => ({
    label: `${skViewOn(name, id) === hides ? 'Show' : 'Hide'} ${caption}`,
    icon: 'eye',
    run: () => skViewToggle(name, id),
  })),
];

/**
 * Does nothing if the result holds no such sketch. Otherwise the view turns to the plane's normal,
 * with the plane's own Y pointing up.
 */
function lookAt(id: string): void {
  const plane = A.result.sketches[id]?.plane;
  if (plane) A.viewer.animateTo(plane.n, planeY(plane));
}
