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
import { m4Dir, m4Inverse } from '../../base/vec';
import {
  findKept,
  fingerprintOf,
  frameOfKept,
  offsetPlane,
  planeFromNormal,
  planeY,
  resolvePlane,
} from '../../engine/kernel';
import { normalAt } from '../../engine/kernel/occt';
import type { PlaneFrame } from '../../engine/kernel/types';
import type { CanvasRecord, OnFace } from '../insert/canvas-record';
import { faceItemAtPoint } from '../selection/items';
import { shapeOf } from '../selection/kept';
import { A } from '../state';
import { afterBodies } from './bodies';
import { clearGroup } from './groups';

const group = new Group();
/** Kept from one rebuild to the next, or every preview would decode the pictures again. */
const textures = new Map<CanvasRecord, Texture>();

export function displayCanvases(): void {
  if (!A.viewer || (!A.canvases.length && !textures.size)) return;
  A.viewer.world.add(group);
  clearGroup(group);
  for (const [canvas, texture] of textures) {
    if (A.canvases.includes(canvas)) continue;
    texture.dispose();
    textures.delete(canvas);
  }
  for (const canvas of A.canvases) {
    const frame = !canvas.hidden && frameOf(canvas);
    if (frame) group.add(rectangle(canvas, offsetPlane(frame, canvas.decal ? 0.05 : 0.01)));
  }
  A.viewer.requestRender();
}
afterBodies.push(displayCanvases);

/** Undefined where its construction plane is gone. */
function frameOf({ plane }: CanvasRecord): PlaneFrame | undefined {
  if (typeof plane === 'string') return resolvePlane(plane);
  if ('n' in plane) return onItsFace(plane);
  return Object.hasOwn(A.result.planes, plane.ref) ? A.result.planes[plane.ref] : undefined;
}

/** Goes with the face that the picture was put on, and keeps its last place when that is gone. */
function onItsFace(plane: OnFace): PlaneFrame {
  const stored = planeFromNormal(plane.o, plane.n);
  const x = plane.x ?? stored.x;
  const body = plane.body === undefined ? faceItemAtPoint(plane.o)?.body : plane.body;
  const shape = shapeOf(body ?? null);
  const face = shape && findKept(shape, 'face', plane.o, plane.on);
  const on = face && (plane.on ?? fingerprintOf(shape, 'face', face.part, face.point));
  const frame = on && frameOfKept(face.part, on);
  if (!frame) return { ...stored, x };
  on.s ??= { at: 'spot', p: on.o!, n: m4Dir(m4Inverse(frame), x) };
  const now = { o: face.point, n: normalAt(face.part, face.point), x: m4Dir(frame, on.s.n) };
  Object.assign(plane, { body, on, ...now });
  return now;
}

function textureOf(canvas: CanvasRecord): Texture {
  if (!textures.has(canvas)) {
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
  const place = new Matrix4().makeBasis(x, y, n).setPosition(...frame.o);
  const mesh = new Mesh(new PlaneGeometry(canvas.w, canvas.h).applyMatrix4(place), material);
  mesh.renderOrder = canvas.through ? 9 : 1;
  mesh.userData.canvas = canvas.id;
  return mesh;
}
