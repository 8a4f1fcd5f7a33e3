// What of the finished sketches on show lies under the pointer.
import type { Object3D } from 'three';
import { toWorld } from '../../../engine/kernel/planes';
import type { SketchEditor } from '../sketch-editor';
import { curveAt, toPage } from '../snap/hits';
import type { CurveOnShow, ProfileOnShow } from '../types';

const REACH = 6; // pixels

export function pickCurve({ v }: Pick<SketchEditor, 'v'>, x: number, y: number): CurveOnShow | null {
  let best: (CurveOnShow & { depth: number }) | null = null;
  v.sketchGroup.traverseVisible(({ userData: { curves: ents, plane, sk: sketch } }) => {
    const near = ents && curveAt({ ents, plane, v }, x, y, REACH);
    if (!near) return;
    const depth = toPage({ plane, v })(near.p)[2];
    if (!best || depth < best.depth) best = { entity: near.id, sketch, point: toWorld(plane, near.p), depth };
  });
  return best;
}

/** The smallest area under the pointer: one inside another goes before the one around it. */
export function pickProfile(
  s: Pick<SketchEditor, 'v'>,
  x: number,
  y: number,
  sketch?: string,
): ProfileOnShow | number | null {
  s.v.setRay(x, y);
  s.v.sketchGroup.updateWorldMatrix(true, true);
  const shown: Object3D[] = [];
  s.v.sketchGroup.traverseVisible(object => {
    const { areas, sk } = object.userData;
    if (areas && (!sketch || sk === sketch)) shown.push(object);
  });
  const [best] = s.v.raycaster
    .intersectObjects(shown, false)
    .map(({ object: { userData }, faceIndex }) => {
      const region: number = userData.areas[faceIndex!];
      return { region, sk: userData.sk as string, size: userData.sizes[region] as number };
    })
    .sort((a, b) => a.size - b.size);
  if (!best) return null;
  return sketch ? best.region : { region: best.region, sk: best.sk };
}
