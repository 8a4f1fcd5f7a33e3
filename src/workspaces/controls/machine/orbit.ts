// The camera of the machine view circles a target point. Angles are radians, lengths millimetres.
import { type Box3, type PerspectiveCamera, Vector3 } from 'three';
import { clamp } from '../../../base/numbers';

export interface Orbit {
  yaw: number;
  /**
   * The angle above the horizontal: 0 looks level and π/2 straight down.
   */
  pitch: number;
  dist: number;
  tx: number;
  ty: number;
  tz: number;
}

export const HOME: Orbit = { yaw: -0.65, pitch: 0.5, dist: 3600, tx: 0, ty: 500, tz: 0 };

/**
 * An empty box keeps the present angles; otherwise the view returns to those of HOME. Height
 * counts 1.4 times: a machine of 2000 × 1500 × 800 gives 2100, and so a distance of 3675.
 */
export function fitted(cam: Orbit, bounds: Box3): Orbit {
  if (bounds.isEmpty()) return { ...cam, dist: 3000, tx: 0, ty: 400, tz: 0 };
  const [centre, size] = [bounds.getCenter(new Vector3()), bounds.getSize(new Vector3())];
  const dist = Math.max(1800, 1.75 * Math.max(size.x, 1.4 * size.y, size.z));
  return { ...HOME, dist, tx: centre.x, ty: Math.max(300, 0.9 * centre.y), tz: centre.z };
}

/** `dx` and `dy` are the pointer's travel in pixels. */
export const turned = (cam: Orbit, dx: number, dy: number): Orbit => ({
  ...cam,
  yaw: cam.yaw - 0.006 * dx,
  pitch: clamp(cam.pitch + 0.005 * dy, 0.05, 1.5),
});

export function panned(cam: Orbit, dx: number, dy: number): Orbit {
  // Panning keeps pace with the zoom: at a distance of 3600 each pixel moves the target 4 mm.
  const perPixel = cam.dist / 900;
  return {
    ...cam,
    tx: cam.tx - Math.cos(cam.yaw) * dx * perPixel,
    ty: Math.max(0, cam.ty + dy * perPixel),
    tz: cam.tz + Math.sin(cam.yaw) * dx * perPixel,
  };
}

/**
 * Equal turns of the wheel change the distance by equal ratios: 100 gives about 1.13 times as far,
 * and -100 undoes it unless a limit was met.
 */
export const zoomed = (cam: Orbit, wheel: number): Orbit => ({
  ...cam,
  dist: clamp(cam.dist * Math.exp(0.0012 * wheel), 600, 12_000),
});

export function aim(camera: PerspectiveCamera, { yaw, pitch, dist, tx, ty, tz }: Orbit): void {
  const target = new Vector3(tx, ty, tz);
  // Three.js measures this angle down from the Y axis, hence π/2 less the pitch. The limit of 1.5
  // in turned stays short of straight down, where lookAt could not tell which way is up.
  camera.position.setFromSphericalCoords(dist, Math.PI / 2 - pitch, yaw).add(target);
  // The rest of the program has Z up.
  camera.up.set(0, 1, 0);
  // Must follow the setting of position and up, since lookAt works from both.
  camera.lookAt(target);
}
