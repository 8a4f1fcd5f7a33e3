// What of the finished sketches on show lies under the pointer.
import type { Object3D } from 'three';
import { nearestLine } from '../../../viewer';
import type { SketchEditor } from '../sketch-editor';
import type { LineOnShow } from './object';
import type { CurveOnShow, ProfileOnShow } from '../types';

const REACH = 6; // pixels

export function pickCurve({ v }: Pick<SketchEditor, 'v'>, x: number, y: number): CurveOnShow | null {
  const lines: LineOnShow[] = [];
  // Hidden groups are passed over with all that is in them. The points are worked out in this call
  // if the sketch is new or has moved.
  v.sketchGroup.traverseVisible(({ userData }) => {
    for (const line of userData.lines?.() ?? []) lines.push(line);
  });
  const near = nearestLine(v, x, y, lines, REACH);
  return near && { entity: near.line.entity, sketch: near.line.sketch, point: near.point.toArray() };
}

/** The smallest area under the pointer: one inside another goes before the one around it. */
export function pickProfile(
  s: Pick<SketchEditor, 'v'>,
  x: number,
  y: number,
  sketch?: string,
): ProfileOnShow | number | null {
  s.v.setRay(x, y);
  // The ray is tested against world matrices, which otherwise may date from the last frame drawn.
  s.v.sketchGroup.updateWorldMatrix(true, true);
  const shown: Object3D[] = [];
  s.v.sketchGroup.traverseVisible(object => {
    const { areas, sk } = object.userData;
    if (areas && (!sketch || sk === sketch)) shown.push(object);
  });
  const [best] = s.v.raycaster
    .intersectObjects(shown, false)
    .map(({ object: { userData }, faceIndex }) => {
      // The face index is the number of the triangle, which is how the areas are indexed.
      const region: number = userData.areas[faceIndex!];
      return { region, sk: userData.sk as string, size: userData.sizes[region] as number };
    })
    .sort((a, b) => a.size - b.size);
  if (!best) return null;
  // Region 0 is a valid answer when a sketch is given, so callers must compare with null and not
  // test for truth.
  return sketch ? best.region : { region: best.region, sk: best.sk };
}
