// What the features built from sketches have in common.
import { nextBodyName, warn } from '../../evaluation';
import { notThere } from '../../missing';
import { attempt, cut, KernelFailure, meetsItself, sew, volOf, volume } from '../../occt';
import type { BodyRecord, BuiltSketch, FeatureRecord, KernelShape } from '../../types';

export function sketchOf(
  sketches: Record<string, BuiltSketch>,
  id: string | undefined,
  missing = 'Sketch is missing',
): BuiltSketch {
  if (!id || !Object.hasOwn(sketches, id)) throw notThere(id, missing);
  return sketches[id];
}

/** Adds sheets as one surface body. `advice` is for one that runs through itself. */
export function addSurface(
  bodies: BodyRecord[],
  f: FeatureRecord,
  sheets: KernelShape[],
  advice?: string,
): void {
  const shape = sheets.length > 1 ? sew(sheets) : sheets[0];
  if (advice && sheets.some(sheet => meetsItself(sheet, true)))
    warn(`The surface runs through itself — ${advice}`);
  bodies.push({ key: f.id, name: nextBodyName(), shape, surface: true });
}

/**
 * A swept or lofted solid with hollows cut out of it. What cannot be made or cut is left out with a
 * warning: a hollow lies inside, so the cut must take its whole volume.
 */
export function withHoles(solid: KernelShape, hollows: (() => KernelShape)[]): KernelShape {
  // Where a path bends more sharply than the profile allows, the solid comes inside out.
  if (!(volume(solid) > 0)) throw new KernelFailure('the solid runs through itself');
  let result = solid;
  let missing = 0;
  for (const make of hollows) {
    const next = attempt(() => {
      const hollow = make();
      const rest = cut(result, [hollow]);
      const off = Math.abs(volOf(result) - volOf(hollow) - volOf(rest));
      return off < 1e-3 * volOf(hollow) ? rest : null;
    });
    if (next) result = next;
    else missing++;
  }
  if (missing) warn(`${missing === 1 ? 'A hole' : `${missing} holes`} of the profile could not be made`);
  return result;
}
