// One plane cuts the whole scene open. What it cuts through is closed with a flat cap, so that bodies
// look solid.
import { BackSide, FrontSide, type Material, Mesh, MeshBasicMaterial, Plane, Vector3 } from 'three';
import type { Vec3 } from '../base/vec';
import { dressAll } from './analysis/shading';
import type { DisplayedBody } from './types';
import type { Viewer } from './viewer';

export interface ClipPlane {
  o: Vec3;
  n: Vec3;
}

/** Takes away what lies on the side to which `n` points; null shows everything again. */
export function setClip(v: Viewer, clip: ClipPlane | null): void {
  v.clip = clip;
  v.renderer.localClippingEnabled = true;
  v.clipPlanes = [];
  if (clip) {
    const away = new Vector3(...clip.n).normalize().negate();
    v.clipPlanes = [new Plane().setFromNormalAndCoplanarPoint(away, new Vector3(...clip.o))];
  }
  for (const body of v.bodies) {
    for (const material of [body._mat, body.lines.material as Material]) cut(v, material);
    capFor(v, body);
  }
  dressAll(v);
}

function cut(v: Viewer, material: Material): void {
  material.clippingPlanes = v.clipPlanes.length ? v.clipPlanes : null;
  material.needsUpdate = true;
}

/** Puts the cap of a body in place, or takes it away. The inner faces of the body, drawn flat, are the cap. */
export function capFor(v: Viewer, body: DisplayedBody): void {
  const old: Mesh | undefined = body._cap;
  if (old) {
    old.removeFromParent();
    (old.material as Material).dispose();
    body._cap = undefined;
  }
  if (!v.clipPlanes.length || !body.mesh.visible) {
    if (body._side !== undefined) body._mat.side = body._side;
    body._side = undefined;
    return;
  }
  if (body._mat.side !== FrontSide) {
    body._side = body._mat.side;
    body._mat.side = FrontSide;
  }
  const material = new MeshBasicMaterial({
    color: '#c0723a',
    side: BackSide,
    clippingPlanes: v.clipPlanes,
    polygonOffset: true,
    polygonOffsetFactor: 2,
    polygonOffsetUnits: 2,
  });
  const cap = new Mesh(body.mesh.geometry, material);
  cap.userData.sharedGeo = true;
  cap.renderOrder = 1;
  cap.raycast = () => undefined;
  body.mesh.add(cap);
  body._cap = cap;
}
