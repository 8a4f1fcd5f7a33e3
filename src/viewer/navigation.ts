// Mouse and wheel on the main canvas: orbit, pan and zoom.
import { type Group, Plane, Vector3 } from 'three';
import { clamp } from '../base/numbers';
import { distance, endMove, type Moving, pointOnTargetPlane, setRay } from './cameras';
import { nearestFace, type Pickable } from './picking';

interface Steered extends Pickable, Moving {
  zoomDir: number;
  orbitDir: number;
  panDir: number;
  zoomToCursor: boolean;
  orbitMode: 'constrained' | 'free';
  /** What the left button does in place of selecting. */
  navOverride: 'orbit' | 'pan' | 'zoom' | null;
  readonly grid: Group | null;
}

const RATE = 0.006; // radians per pixel
const Z = new Vector3(0, 0, 1);
const axisOf = (v: Steered, i: number) => new Vector3().setFromMatrixColumn(v.camera.matrixWorld, i);

export function orbit(v: Steered, dx: number, dy: number): void {
  const { camera, target } = v;
  const off = camera.position.clone().sub(target);
  const d = off.length();
  if (!(d > 0)) return;
  const turn = -RATE * dx * v.orbitDir;
  const tilt = RATE * dy * v.orbitDir;
  if (v.orbitMode === 'free') {
    off.applyAxisAngle(Z, turn);
    camera.up.applyAxisAngle(Z, turn);
    const side = camera.up.clone().cross(off).normalize();
    off.applyAxisAngle(side, tilt);
    camera.up.applyAxisAngle(side, tilt);
  } else {
    const [hx, hy] = horizontalSide(v, off, d);
    const a = Math.atan2(hy, hx) + turn;
    const down = Math.acos(clamp(off.z / d, -1, 1)) + tilt;
    const t = clamp(down, 0.001, Math.PI - 0.001);
    off.set(Math.sin(t) * Math.cos(a), Math.sin(t) * Math.sin(a), Math.cos(t)).multiplyScalar(d);
    camera.up.copy(Z);
  }
  camera.position.copy(target).add(off);
  camera.lookAt(target);
  camera.updateMatrixWorld();
  v.requestRender();
}

/** The side the camera is on; seen from straight above or below, the side at the foot of the picture. */
function horizontalSide(v: Steered, off: Vector3, d: number): [number, number] {
  const flat = Math.hypot(off.x, off.y);
  if (flat > d * 0.0001) return [off.x / flat, off.y / flat];
  v.camera.updateMatrixWorld();
  const right = axisOf(v, 0);
  const l = Math.hypot(right.x, right.y);
  return l > 0.000001 ? [right.y / l, -right.x / l] : [0, -1];
}

export function pan(v: Steered, dx: number, dy: number): void {
  const s = v.pixelSize() * v.panDir;
  v.camera.updateMatrixWorld();
  const move = axisOf(v, 0)
    .multiplyScalar(-dx * s)
    .addScaledVector(axisOf(v, 1), dy * s);
  v.camera.position.add(move);
  v.target.add(move);
  v.requestRender();
}

export function zoomAt(v: Steered, x: number, y: number, f: number): void {
  const { camera, target } = v;
  const d = distance(v) * f;
  // Only a step that leads further out of the range is refused: a huge model can be zoomed back in.
  if ((d < 0.5 && f < 1) || (d > 50000 && f > 1) || !(d > 0)) return;
  const pivot = pivotAt(v, x, y);
  for (const p of [camera.position, target]) p.sub(pivot).multiplyScalar(f).add(pivot);
  camera.updateMatrixWorld();
  v.requestRender();
}

function pivotAt(v: Steered, x: number, y: number): Vector3 {
  const ray = setRay(v, x, y).clone();
  const face = nearestFace(v);
  if (face) return face.point;
  // Without perspective, and from within the ground, the way to it can be any: the target would be
  // carried off unseen, and the part would be gone with the next turn of the view.
  const level = v.grid?.position.z ?? 0;
  const above = Math.abs(v.camera.position.z - level) > distance(v) / 40;
  const ground =
    above && v.projection !== 'orthographic' && ray.intersectPlane(new Plane(Z, -level), new Vector3());
  if (ground && ground.distanceTo(v.camera.position) < 40 * distance(v)) return ground;
  return pointOnTargetPlane(v, x, y);
}

export function bindNav(v: Steered): void {
  const canvas = v.renderer.domElement;
  let mode: 'orbit' | 'pan' | 'zoom' | null = null;
  let last = [0, 0];
  const centre = (): [number, number] => {
    const r = canvas.getBoundingClientRect();
    return [r.left + r.width / 2, r.top + r.height / 2];
  };

  canvas.addEventListener('contextmenu', e => e.preventDefault());
  canvas.addEventListener('pointerdown', e => {
    if (e.button === 1) e.preventDefault();
    else if (e.button !== 0 || !v.navOverride) return;
    mode = v.navOverride ?? (e.shiftKey ? 'orbit' : 'pan');
    last = [e.clientX, e.clientY];
    canvas.setPointerCapture(e.pointerId);
    endMove(v);
  });
  canvas.addEventListener('pointermove', e => {
    if (!mode) return;
    const dx = e.clientX - last[0];
    const dy = e.clientY - last[1];
    last = [e.clientX, e.clientY];
    if (mode === 'zoom') zoomAt(v, ...centre(), 1.01 ** dy);
    else if (mode === 'orbit' || (e.shiftKey && !v.navOverride)) orbit(v, dx, dy);
    else pan(v, dx, dy);
  });
  const end = (e: PointerEvent) => {
    mode = null;
    if (canvas.hasPointerCapture(e.pointerId)) canvas.releasePointerCapture(e.pointerId);
  };
  canvas.addEventListener('pointerup', end);
  canvas.addEventListener('pointercancel', end);
  canvas.addEventListener(
    'wheel',
    e => {
      e.preventDefault();
      endMove(v);
      const at = v.zoomToCursor ? ([e.clientX, e.clientY] as [number, number]) : centre();
      zoomAt(v, ...at, 1.0015 ** (e.deltaY * v.zoomDir));
    },
    { passive: false },
  );
}
