// The pictures of the design, each a flat rectangle on its plane.
import {
  DoubleSide,
  Group,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  SRGBColorSpace,
  type Texture,
  TextureLoader,
  Vector3,
} from 'three';
import { frameOnFace, homeOf, offsetPlane, planeFromNormal, planeY, resolvePlane } from '../../engine/kernel';
import type { PlaneFrame } from '../../engine/kernel/types';
import type { CanvasRecord, OnFace } from '../insert/canvas-record';
import { faceItemAtPoint } from '../selection/items';
import { toast } from '../../ui/messages';
import { A } from '../state';
import { afterBodies } from './bodies';
import { ride } from '../../viewer';
import { displayedBody } from './displayed-body';
import { clearGroup } from './groups';

/**
 * Rebuilds the picture meshes each time the bodies have been handed to the view, and keeps their
 * textures in between. Each picture gets its frame from a named plane, a construction plane or the
 * face it was put on. A picture on a displayed body is also registered with that body as a rider.
 * Finding the face again writes the new place back into the picture's record, except during a
 * command's preview, so the next rebuild starts from there.
 */
const group = new Group();
/** Kept from one rebuild to the next, or every preview would decode the pictures again. */
const textures = new Map<CanvasRecord, Texture>();

export function displayCanvases(): void {
  // Textures left over count too: after the last picture is deleted, this must run once more to
  // clear its mesh and free its texture.
  if (!A.viewer || (!A.canvases.length && !textures.size)) return;
  A.viewer.world.add(group);
  clearGroup(group);
  for (const [canvas, texture] of textures) {
    if (A.canvases.includes(canvas)) continue;
    texture.dispose();
    textures.delete(canvas);
  }
  // Clearing the group took the old pictures from their parent, so riders without one are dropped
  // here. This has to follow clearGroup, or bodies would keep hold of disposed meshes.
  for (const body of A.viewer.bodies) body.riders = body.riders?.filter(({ parent }) => parent);
  for (const canvas of A.canvases) {
    const frame = frameOf(canvas);
    if (!frame || canvas.hidden || !A.vis[canvas.decal ? 'decals' : 'canvases']) continue;
    const body = frame.on && displayedBody(frame.on);
    if (body && !body.mesh.visible) continue;
    // The small lift keeps the picture from flickering against the surface it lies on.
    const picture = rectangle(canvas, offsetPlane(frame, canvas.decal ? 0.05 : 0.01));
    group.add(picture);
    if (body) ride(body, picture);
  }
  A.viewer.requestRender();
}
afterBodies.push(displayCanvases);

/** With the body that it is on now. */
type Frame = PlaneFrame & { on?: string };

/** Undefined where its construction plane is gone. */
function frameOf(canvas: CanvasRecord): Frame | undefined {
  const { plane } = canvas;
  if (typeof plane === 'string') return resolvePlane(plane);
  if ('n' in plane) return onItsFace(canvas, plane);
  return Object.hasOwn(A.result.planes, plane.ref) ? A.result.planes[plane.ref] : undefined;
}

/** Goes with the face that the picture was put on, and keeps its last place when that is gone. */
function onItsFace({ name }: CanvasRecord, plane: OnFace): Frame {
  const stored = planeFromNormal(plane.o, plane.n);
  const frame = { ...stored, x: plane.x ?? stored.x };
  // Only an undefined body is searched for by the stored point. A null one is left alone, which
  // makes the list of homes empty and keeps the stored frame.
  const body = plane.body === undefined ? faceItemAtPoint(plane.o)?.body : plane.body;
  // Without a remembered face, only the body with the very same key counts.
  const home = body
    ? homeOf(A.result.bodies, body, plane.on).filter(({ key }) => plane.on || key === body)
    : [];
  const [shape, ...others] = home.map(one => one.shape);
  const found = shape && frameOnFace(shape, frame, plane.on, others);
  const now = found ? { o: found.o, n: found.n, x: found.x } : frame;
  const rider = { ...now, on: home.find(one => one.shape === found?.shape)?.key ?? body ?? undefined };
  // A preview that is cancelled leaves the design as it was.
  if (A.cmd?.preview) return rider;
  // A picture that never had a face on record can't lose it. The message comes only when the state
  // changes to lost, not on each rebuild after that.
  const isLost = plane.on ? !found || found.isBeside : false;
  if (isLost && !plane.lost)
    toast(`The face under the picture "${name}" has gone from there — check its place`, 'err');
  // When no face is found, the old face reference stays in the record, so that a later rebuild can
  // look for it again.
  Object.assign(plane, { body, ...now, ...(found && { on: found.on }), lost: isLost || undefined });
  return rider;
}

function textureOf(canvas: CanvasRecord): Texture {
  if (!textures.has(canvas)) {
    // The texture is returned before its image has loaded, so the callback asks for another frame.
    const texture = new TextureLoader().load(canvas.url, () => A.viewer.requestRender());
    texture.colorSpace = SRGBColorSpace;
    textures.set(canvas, texture);
  }
  return textures.get(canvas)!;
}

function rectangle(canvas: CanvasRecord, frame: PlaneFrame): Mesh {
  const material = new MeshBasicMaterial({
    map: textureOf(canvas),
    transparent: true,
    opacity: canvas.opacity ?? 1,
    side: DoubleSide,
    depthWrite: false,
    depthTest: !canvas.through,
    toneMapped: false,
  });
  const [x, y, n] = [frame.x, planeY(frame), frame.n].map(axis => new Vector3(...axis));
  // The place goes into the vertices, and the mesh's own transform stays untouched.
  const place = new Matrix4().makeBasis(x, y, n).setPosition(...frame.o);
  const mesh = new Mesh(new PlaneGeometry(canvas.w, canvas.h).applyMatrix4(place), material);
  mesh.renderOrder = canvas.through ? 9 : 1;
  mesh.userData.canvas = canvas.id;
  return mesh;
}
