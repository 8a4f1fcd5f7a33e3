// Which finished sketches are seen, and how. The sketch editor draws them.
import type { Object3D } from 'three';
import { hook } from '../../base/hook';
import type { BuiltSketch, PlaneFrame, SketchFeature } from '../../engine/kernel/types';
import type { SketchRegion } from '../../engine/sketchcore/types';
import type { SelFilter } from '../commands/types';
import { markChanged } from '../document/title';
import { A } from '../state';
import { clearGroup } from './overlay';

export interface SketchDrawOptions {
  editing?: boolean;
  sel?: Set<string>;
  hoverKey?: string | null;
  free?: Set<string>;
  regions?: SketchRegion[];
  showDims?: boolean;
  hideProfile?: boolean;
  hideCons?: boolean;
  hideProj?: boolean;
  /** Regions chosen in the open command. */
  highlight?: number[] | null;
}

export const buildSketchObject = hook(
  (_sketch: SketchFeature, _plane: PlaneFrame, _options: SketchDrawOptions): Object3D | null => null,
);

export function displaySketches(): void {
  if (!A.viewer) return;
  const group = A.viewer.sketchGroup;
  clearGroup(group);
  if (A.mode === 'sketch') return;
  for (const [id, sketch] of Object.entries(A.result.sketches)) {
    const needed = isNeeded(id);
    if (!needed && (A.hideAllSketches || A.hidden.sketches.has(id))) continue;
    const object = buildSketchObject(sketch.feature, sketch.plane, optionsFor(id, sketch, needed));
    if (object) group.add(object);
  }
}

const PICKED_ON_SKETCHES: (SelFilter | undefined)[] = ['curves', 'lprofiles', 'profiles', 'splittool'];

/** An open command shows the sketches it asks about, hidden or not. */
function isNeeded(id: string): boolean {
  const filter = A.cmd?.activeField?.filter;
  if (A.cmd?.profileSketch === id || PICKED_ON_SKETCHES.includes(filter)) return true;
  return filter === 'flangeedge' && (!A.hidden.sketches.has(id) || !A.result.bodies.length);
}

const optionsFor = (id: string, sketch: BuiltSketch, needed: boolean): SketchDrawOptions => ({
  regions: sketch.regions,
  showDims: skViewOn('dims', id),
  hideProfile: (skViewOn('profile', id) || !A.vis.profiles) && !needed,
  hideCons: skViewOn('cons', id),
  hideProj: skViewOn('proj', id),
  highlight: A.cmd?.profileSketch === id ? A.cmd.values.profiles : null,
});

export const skViewOn = (name: string, id: string): boolean => !!A.skView[name]?.includes(id);

export function skViewToggle(name: string, id: string): void {
  const list = A.skView[name] ?? [];
  A.skView[name] = list.includes(id) ? list.filter(other => other !== id) : [...list, id];
  markChanged();
  displaySketches();
}
