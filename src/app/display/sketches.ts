// Which finished sketches are seen, and how. The sketch editor draws them.
import type { Object3D } from 'three';
import { hook } from '../../base/hook';
import type { Vec2 } from '../../base/vec';
import type { BuiltSketch, PlaneFrame, SketchFeature } from '../../engine/kernel/types';
import type { SketchRegion } from '../../engine/sketchcore/types';
import type { SelFilter } from '../commands/types';
import { markChanged } from '../document/title';
import { A } from '../state';
import { ride } from '../../viewer';
import { bodyUnder } from './displayed-body';
import { clearGroup } from './groups';
import { endsMarked, looseEndsOf } from './loose-ends';

export interface SketchDrawOptions {
  regions?: SketchRegion[];
  showDims?: boolean;
  hideProfile?: boolean;
  hideCons?: boolean;
  hideProj?: boolean;
  /** Regions chosen in the open command. */
  highlight?: number[] | null;
  /** Its lines are seen through the part, as areas are picked through it. */
  through?: boolean;
  /** Marked, because they leave an outline open. */
  looseEnds?: Vec2[];
}

export const buildSketchObject = hook(
  (_sketch: SketchFeature, _plane: PlaneFrame, _options: SketchDrawOptions): Object3D | null => null,
);

/** Whether a finished sketch is seen while another one is edited. */
export const seenWhileSketching = hook((_id: string): boolean => false);

/** What an object on the screen was made from. */
const sources = new WeakMap<Object3D, { sketch: BuiltSketch; look: string }>();

/** With `anew` false, sketches that did not change keep their objects. */
export function displaySketches(anew = true): void {
  if (!A.viewer) return;
  const group: Object3D = A.viewer.sketchGroup;
  const shown: Object3D[] = [];
  for (const [id, sketch] of Object.entries(A.result.sketches)) {
    if (A.mode === 'sketch' && !seenWhileSketching(id)) continue;
    const needed = isNeeded(id);
    if (!needed && (A.hideAllSketches || A.hidden.sketches.has(id))) continue;
    const options = optionsFor(id, sketch, needed);
    const look = JSON.stringify({ ...options, regions: null });
    const isSame = (object: Object3D) => {
      const source = sources.get(object);
      return source?.sketch === sketch && source.look === look;
    };
    // The texts of dimensions depend on more than the sketch.
    const old = anew || options.showDims ? undefined : group.children.find(isSame);
    const object = old ?? buildSketchObject(sketch.feature, sketch.plane, options);
    if (!object) continue;
    sources.set(object, { sketch, look });
    shown.push(object);
  }
  const stay = new Set(shown.map(object => object.userData));
  clearGroup(group, tags => !stay.has(tags));
  for (const object of shown) group.add(object);
  for (const body of A.viewer.bodies)
    body.riders = body.riders?.filter(({ parent }) => parent && parent !== group);
  for (const object of shown) ride(bodyUnder(sources.get(object)!.sketch.feature.id), object);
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
  through:
    A.cmd?.profileSketch === id &&
    (A.cmd.activeField?.filter === 'profiles' || !!A.cmd.activeField?.sketchLines),
  looseEnds: endsMarked.has(id) || asksForAreas(id) ? looseEndsOf(id) : [],
});

/** A wall or a surface may come from an open curve. */
const asksForAreas = (id: string): boolean =>
  A.cmd?.profileSketch === id &&
  A.cmd.activeField?.filter !== 'curves' &&
  (A.cmd.values.type ?? 'solid') === 'solid';

export const skViewOn = (name: string, id: string): boolean => !!A.skView[name]?.includes(id);

export function skViewToggle(name: string, id: string): void {
  const list = A.skView[name] ?? [];
  A.skView[name] = list.includes(id) ? list.filter(other => other !== id) : [...list, id];
  markChanged();
  displaySketches();
}
