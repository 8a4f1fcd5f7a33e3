// Turns the photographic look on in the render workspace and for in-canvas render, and off elsewhere.
import { setProjection } from '../../app/shell/bars/view-settings';
import { A } from '../../app/state';
import { toDegrees } from '../../base/numbers';
import { ENVIRONMENTS, type RenderScene, sceneDefaults } from './state';

export const envSwatch = (name: string): string =>
  ENVIRONMENTS.has(name) ? `linear-gradient(${ENVIRONMENTS.get(name)})` : '#888';

export const sceneNow = (): RenderScene => ({ ...sceneDefaults(), ...A.scene });

export function showScene(scene = sceneNow()): void {
  const { viewer } = A;
  if (!viewer.container.classList.toggle('lit', A.workspace === 'render' || A.inCanvas)) {
    if (viewer.renderCfg) viewer.setRenderMode(null);
    return;
  }
  const { environment, background, bgColor, ground, shadows, projection, focal } = scene;
  viewer.setRenderMode({
    ...{ environment, background, bgColor, ground, shadows },
    brightness: Number(scene.brightness) || 1,
    rotation: Number(scene.rotation) || 0,
    exposure: Number(scene.exposure) || 1,
  });
  if (projection && projection !== viewer.projection) setProjection(projection);
  if (focal) setLens(Number(focal) > 0 ? Number(focal) : 50);
}

function setLens(focal: number): void {
  const { camera } = A.viewer;
  const fov = toDegrees(2 * Math.atan(24 / (2 * focal)));
  if (Math.abs(fov - camera.fov) <= 0.1) return;
  camera.fov = fov;
  camera.updateProjectionMatrix();
}

/** For the time of one picture; the look goes again however that ends. */
export async function inRenderLook<T>(work: () => Promise<T>): Promise<T> {
  if (A.viewer.renderCfg) return work();
  try {
    A.inCanvas = true;
    showScene();
    return await work();
  } finally {
    A.inCanvas = false;
    showScene();
  }
}
