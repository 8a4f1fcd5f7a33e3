// What of the finished sketches on show lies under the pointer.
import type { Object3D } from 'three';
import type { Line2 } from 'three/addons/lines/Line2.js';
import type { SketchEditor } from '../sketch-editor';
import type { CurveOnShow, ProfileOnShow } from '../types';

const REACH = 6; // pixels

function hits(
  s: Pick<SketchEditor, 'v'>,
  x: number,
  y: number,
  wanted: (tags: Record<string, any>) => boolean,
) {
  s.v.setRay(x, y);
  const objects: Object3D[] = [];
  s.v.sketchGroup.updateWorldMatrix(true, true);
  s.v.sketchGroup.traverseVisible(object => {
    if (wanted(object.userData)) objects.push(object);
  });
  return s.v.raycaster.intersectObjects(objects, false);
}

export function pickCurve(s: Pick<SketchEditor, 'v'>, x: number, y: number): CurveOnShow | null {
  const { params } = s.v.raycaster;
  const before = params.Line2;
  // The line's own width counts in, and half of the sum to each side.
  params.Line2 = { threshold: 2 * REACH - 1.4 };
  const [near] = hits(s, x, y, tags => !!tags.ent) as (ReturnType<typeof hits>[0] & { pointOnLine?: any })[];
  params.Line2 = before;
  if (!near) return null;
  const { ent: entity, sk: sketch } = (near.object as Line2).userData;
  return { entity, sketch, point: (near.pointOnLine ?? near.point).toArray() };
}

/** The smallest area under the pointer: one inside another goes before the one around it. */
export function pickProfile(
  s: Pick<SketchEditor, 'v'>,
  x: number,
  y: number,
  sketch?: string,
): ProfileOnShow | number | null {
  const found = hits(s, x, y, ({ region, sk }) => region !== undefined && (!sketch || sk === sketch));
  const [best] = found.map(({ object }) => object.userData).sort((a, b) => a.area - b.area);
  if (!best) return null;
  return sketch ? best.region : { region: best.region, sk: best.sk };
}
