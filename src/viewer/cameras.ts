// Where the cameras stand: projection, screen and ray, named views, animated moves, fitting.
// `camera` is what navigation moves; the orthographic camera only ever follows it.
import {
  Box3,
  Matrix4,
  type Group,
  type Object3D,
  type OrthographicCamera,
  type PerspectiveCamera,
  Plane,
  type Quaternion,
  type Ray,
  type Raycaster,
  type Vector2,
  Vector3,
} from 'three';
import type { Vec3 } from '../base/vec';
import type { DisplayedBody } from './types';

/** The cameras of the main view. */
export interface Sight {
  readonly renderer: { readonly domElement: HTMLCanvasElement };
  readonly camera: PerspectiveCamera;
  readonly ortho: OrthographicCamera;
  projection: 'perspective' | 'orthographic';
  /** The one in use. */
  readonly cam: PerspectiveCamera | OrthographicCamera;
  readonly target: Vector3;
}

/** What looks from the eye through a pixel. */
export interface Aim extends Sight {
  readonly raycaster: Raycaster;
  readonly mouse: Vector2;
}

export interface Moving extends Sight {
  anim: CameraMove | null;
  animDur?: number;
  requestRender(): void;
}

/** What there is to be seen. */
export interface Model {
  readonly world: Group;
  readonly bodyGroup: Group;
  readonly sketchGroup: Group;
  /** Where the open sketch lies: its axes and its grid reach farther. */
  openSketch?: (() => Box3) | null;
}

const UP: Vec3 = [0, 0, 1];
const ISO: Vec3 = [1, -1.2, 0.9];
/** Direction from the target towards the camera, and up. */
const VIEWS: Record<string, { dir: Vec3; up: Vec3 }> = {
  top: { dir: [0, 0, 1], up: [0, 1, 0] },
  bottom: { dir: [0, 0, -1], up: [0, -1, 0] },
  front: { dir: [0, -1, 0], up: UP },
  back: { dir: [0, 1, 0], up: UP },
  right: { dir: [1, 0, 0], up: UP },
  left: { dir: [-1, 0, 0], up: UP },
  iso: { dir: ISO, up: UP },
  home: { dir: ISO, up: UP },
};

export interface CameraMove {
  /** When its first picture was drawn: what holds that up, such as a long rebuild, cuts nothing off the way. */
  t0?: number;
  dur: number;
  p0: Vector3;
  p1: Vector3;
  t0v: Vector3;
  t1v: Vector3;
  u0: Vector3;
  u1: Vector3;
  /** Orientations, when the straight way would lead through the part or turn the picture over. */
  turn?: [Quaternion, Quaternion];
}

export type PointLike = Vector3 | ArrayLike<number>;
const toVector = (p: PointLike): Vector3 =>
  'isVector3' in p ? (p as Vector3).clone() : new Vector3(...(Array.from(p as ArrayLike<number>) as Vec3));

const halfFov = (camera: PerspectiveCamera) => (camera.fov * Math.PI) / 360;
export const distance = (v: Pick<Sight, 'camera' | 'target'>): number =>
  v.camera.position.distanceTo(v.target);

// ------------------------------------------------------------------ projection

export function syncOrtho(v: Sight): void {
  const { camera, ortho, target } = v;
  const d = distance(v);
  const forward = target.clone().sub(camera.position).normalize();
  ortho.position.copy(target).addScaledVector(forward, -(d + 20000));
  ortho.up.copy(camera.up);
  ortho.quaternion.copy(camera.quaternion);
  const h = d * Math.tan(halfFov(camera));
  const w = h * camera.aspect;
  Object.assign(ortho, { left: -w, right: w, top: h, bottom: -h, near: 1, far: d + 140000 });
  ortho.updateProjectionMatrix();
  ortho.updateMatrixWorld();
}

/** Depth is spread from the near plane, so it follows the zoom: a thin wall then hides what is behind it. */
export function setDepthRange(v: Sight): void {
  const d = distance(v);
  const near = Math.max(0.1, d / 500);
  const far = Math.max(100000, d * 4);
  if (near === v.camera.near && far === v.camera.far) return;
  v.camera.near = near;
  v.camera.far = far;
  v.camera.updateProjectionMatrix();
}

/** The camera in use with its matrices up to date. */
export function freshCam(v: Sight) {
  v.camera.updateMatrixWorld();
  if (v.projection === 'orthographic') syncOrtho(v);
  return v.cam;
}

export function pixelSize(v: Sight & { paneSize: [number, number] }): number {
  return (2 * distance(v) * Math.tan(halfFov(v.camera))) / (v.paneSize[1] || 1);
}

export function setRay(v: Aim, x: number, y: number): Ray {
  const r = v.renderer.domElement.getBoundingClientRect();
  v.mouse.set(((x - r.left) / (r.width || 1)) * 2 - 1, 1 - ((y - r.top) / (r.height || 1)) * 2);
  v.raycaster.setFromCamera(v.mouse, freshCam(v));
  return v.raycaster.ray;
}

/** Maps points to pixels of the canvas, from its top left corner, and to their depth (-1 near, 1 far).
 *  The points are the world's, or those of the frame that `from` places in it. */
export function projector(v: Sight, from?: Matrix4): (x: number, y: number, z: number) => Vec3 {
  const { clientWidth: w, clientHeight: h } = v.renderer.domElement;
  const cam = freshCam(v);
  const m = new Matrix4().multiplyMatrices(cam.projectionMatrix, cam.matrixWorldInverse);
  if (from) m.multiply(from);
  const p = new Vector3();
  return (x, y, z) => {
    p.set(x, y, z).applyMatrix4(m);
    return [((p.x + 1) / 2) * w, ((1 - p.y) / 2) * h, p.z];
  };
}

export function toScreen(v: Sight, p: PointLike): Vec3 {
  const r = v.renderer.domElement.getBoundingClientRect();
  const [x, y, depth] = projector(v)(...(toVector(p).toArray() as Vec3));
  return [r.left + x, r.top + y, depth];
}

export function pointOnTargetPlane(v: Aim, x: number, y: number): Vector3 {
  const ray = setRay(v, x, y);
  const plane = new Plane().setFromNormalAndCoplanarPoint(
    v.camera.getWorldDirection(new Vector3()),
    v.target,
  );
  return ray.intersectPlane(plane, new Vector3()) ?? v.target.clone();
}

// ------------------------------------------------------------------ moves

const isParallel = (a: Vector3, b: Vector3) =>
  a.clone().normalize().cross(b.clone().normalize()).length() < 1e-4;
const screenUp = (camera: PerspectiveCamera) => new Vector3(0, 1, 0).applyQuaternion(camera.quaternion);

/** How the view is seen, or will be at the end of the move that it is making. */
export function seenFrom({ anim, camera, target }: Moving): { dir: Vector3; up: Vector3; target: Vector3 } {
  const [from, at, up] = anim ? [anim.p1, anim.t1v, anim.u1] : [camera.position, target, camera.up];
  return { dir: from.clone().sub(at), up: up.clone(), target: at.clone() };
}

export function animateTo(v: Moving, dir: PointLike, up: PointLike, target?: PointLike, dist?: number): void {
  const { camera } = v;
  const now = seenFrom(v);
  const t1v = target ? toVector(target) : now.target;
  const d = toVector(dir).normalize();
  let u1 = toVector(up).normalize();
  // Straight down with up along the line of sight: the picture stays turned as it is, or will be after the move under way.
  if (isParallel(u1, d)) u1 = (v.anim ? now.up : screenUp(camera)).projectOnPlane(d);
  if (u1.lengthSq() < 1e-6) u1.set(0, 1, 0).projectOnPlane(d);
  if (u1.lengthSq() < 1e-6) u1.set(0, 0, 1);
  const move: CameraMove = {
    dur: v.animDur ?? 450,
    p0: camera.position.clone(),
    p1: t1v.clone().addScaledVector(d, dist || now.dir.length()),
    t0v: v.target.clone(),
    t1v,
    u0: camera.up.clone(),
    u1: u1.normalize(),
  };
  if (!goesStraight(move)) {
    const end = camera.clone();
    end.up.copy(move.u1);
    end.position.copy(move.p1);
    end.lookAt(t1v);
    move.turn = [camera.quaternion.clone(), end.quaternion.clone()];
  }
  v.anim = move;
  v.requestRender();
}

/** False when the straight way comes near the target or the up vector near the line of sight. */
function goesStraight(m: CameraMove): boolean {
  const reach = Math.min(m.p0.distanceTo(m.t0v), m.p1.distanceTo(m.t1v));
  for (let k = 0.1; k < 0.95; k += 0.1) {
    const off = m.p0.clone().lerp(m.p1, k).sub(m.t0v.clone().lerp(m.t1v, k));
    const up = m.u0.clone().lerp(m.u1, k);
    if (off.length() < reach / 2 || off.normalize().cross(up).length() < 0.25) return false;
  }
  return true;
}

export function stepMove(v: Moving): void {
  const m = v.anim;
  if (!m) return;
  m.t0 ??= performance.now();
  const t = m.dur > 0 ? Math.min(1, (performance.now() - m.t0) / m.dur) : 1;
  const k = t < 0.5 ? 2 * t * t : 1 - (2 - 2 * t) ** 2 / 2;
  v.target.lerpVectors(m.t0v, m.t1v, k);
  if (m.turn && t < 1) {
    const { camera } = v;
    const d = m.p0.distanceTo(m.t0v) * (1 - k) + m.p1.distanceTo(m.t1v) * k;
    camera.quaternion.slerpQuaternions(m.turn[0], m.turn[1], k);
    camera.position.set(0, 0, d).applyQuaternion(camera.quaternion).add(v.target);
    camera.up.copy(screenUp(camera));
  } else {
    v.camera.position.lerpVectors(m.p0, m.p1, k);
    v.camera.up.lerpVectors(m.u0, m.u1, k).normalize();
    v.camera.lookAt(v.target);
  }
  if (t === 1) v.anim = null;
}

/** What takes the view over in the middle of a move finds it where it was going, not turned halfway. */
export function endMove(v: Moving): void {
  if (!v.anim) return;
  v.anim.t0 = Number.NEGATIVE_INFINITY;
  stepMove(v);
}

export function setView(v: Moving & { fit(dir: PointLike): void }, name: string): void {
  const view = Object.hasOwn(VIEWS, name) ? VIEWS[name] : VIEWS.iso;
  if (name === 'home' || name === 'iso') v.fit(ISO);
  else animateTo(v, view.dir, view.up);
}

export function setViewDir(v: Moving, dir: PointLike): void {
  const d = toVector(dir).normalize();
  animateTo(v, d, d.z > 0.99 ? [0, 1, 0] : d.z < -0.99 ? [0, -1, 0] : UP);
}

// ------------------------------------------------------------------ fitting

/** Grows the box by the shown drawables below `root`; by the hidden ones too when `all` is set. */
function addDrawn(box: Box3, root: Object3D | undefined, lines: boolean, all = false): void {
  if (!root || (!all && !root.visible)) return;
  const object = root as any;
  if (object.geometry && (object.isMesh || (lines && object.isLine))) {
    if (!object.geometry.boundingBox) object.geometry.computeBoundingBox();
    object.updateWorldMatrix(true, false);
    box.union(object.geometry.boundingBox.clone().applyMatrix4(object.matrixWorld));
  }
  for (const child of root.children) addDrawn(box, child, lines, all);
}

/** What "the model" is when something is fitted: bodies, sketches, and the sketch or form being edited. */
export function modelBox(v: Model): Box3 {
  const box = new Box3();
  addDrawn(box, v.bodyGroup, false);
  addDrawn(box, v.sketchGroup, true);
  if (v.openSketch) box.union(v.openSketch());
  addDrawn(
    box,
    v.world.children.find(group => group.name === 'form'),
    false,
  );
  return box;
}

export function fit(v: Moving & Model, dir?: PointLike): void {
  const box = modelBox(v);
  if (box.isEmpty()) addDrawn(box, v.bodyGroup, false, true);
  if (box.isEmpty()) box.set(new Vector3(-260, -260, 0), new Vector3(260, 260, 0));
  const r = box.getSize(new Vector3()).length() / 2;
  const towards = dir ? toVector(dir) : seenFrom(v).dir;
  const flat = dir && Math.abs(towards.z) > 0.99;
  const dist = (Math.max(r, 5) / Math.sin(halfFov(v.camera))) * 1.15;
  animateTo(v, towards, flat ? [0, 1, 0] : UP, box.getCenter(new Vector3()), dist);
}

export function fitBody(v: Moving & { bodies: DisplayedBody[] }, key: string): boolean {
  const body = v.bodies.find(b => b.key === key);
  const box = new Box3();
  if (body) addDrawn(box, body.mesh, false, true);
  if (box.isEmpty()) return false;
  const r = box.getSize(new Vector3()).length() / 2;
  const dist = (Math.max(r, 25) / Math.sin(halfFov(v.camera))) * 1.4;
  animateTo(v, seenFrom(v).dir, UP, box.getCenter(new Vector3()), dist);
  return true;
}
