// The centres of mass of the bodies, and the dots that mark them.
import { visibleBodies } from '../document/visible';
import { m4Pt, type Vec3 } from '../../base/vec';
import { centerOfMass } from '../../engine/inspect/triangles';
import { hasGaps } from '../../engine/kernel';
import { attempt, centreOfMass } from '../../engine/kernel/occt';
import type { BodyRecord, KernelShape } from '../../engine/kernel/types';
import { toast } from '../../ui/messages';
import { afterBodies } from '../display/bodies';
import { dots } from '../display/dots';
import { meshBody } from '../display/meshes';
import { A } from '../state';
import { markBodies } from './shown';

const known = new WeakMap<KernelShape, Vec3 | null>();

export function centreOf(body: BodyRecord): Vec3 | null {
  if (body.surface || hasGaps(body)) return null;
  if (!known.has(body.shape)) {
    const exact = body.shape.faceted ? null : attempt(() => centreOfMass(body.shape));
    known.set(body.shape, exact ?? centreOfTriangles(body));
  }
  return known.get(body.shape)!;
}

function centreOfTriangles(body: BodyRecord): Vec3 | null {
  const { meshData, xf } = attempt(() => meshBody(body)) ?? {};
  const centre = meshData && centerOfMass({ pos: meshData.vertices, idx: meshData.triangles });
  return centre && xf ? m4Pt(xf, centre) : (centre ?? null);
}

function drawMarkers(): void {
  const marks = (A.showCOM ? visibleBodies() : []).flatMap(body => {
    const p = centreOf(body);
    return p ? [{ on: body.key, mark: dots([{ p }], '#ffd23f', 14, 20) }] : [];
  });
  markBodies('com', marks);
}
afterBodies.push(drawMarkers);

export function toggleCOM(): void {
  A.showCOM = !A.showCOM;
  drawMarkers();
  toast(A.showCOM ? 'Center of mass shown (yellow)' : 'Center of mass hidden');
}
