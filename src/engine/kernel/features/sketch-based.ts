// What the features built from sketches have in common.
import { nextBodyName } from '../evaluation';
import { sew } from '../occt';
import type { BodyRecord, BuiltSketch, FeatureRecord, KernelShape } from '../types';

export function sketchOf(
  sketches: Record<string, BuiltSketch>,
  id: string | undefined,
  missing = 'Sketch is missing',
): BuiltSketch {
  if (!id || !Object.hasOwn(sketches, id)) throw new Error(missing);
  return sketches[id];
}

/** Adds sheets as one surface body. */
export function addSurface(bodies: BodyRecord[], f: FeatureRecord, sheets: KernelShape[]): void {
  const shape = sheets.length > 1 ? sew(sheets) : sheets[0];
  bodies.push({ key: f.id, name: nextBodyName(), shape, surface: true });
}
