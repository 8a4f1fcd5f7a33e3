// Points in the 3D view, as round dots that keep their size on the screen.
import { BufferAttribute, BufferGeometry, DataTexture, Points, PointsMaterial } from 'three';
import { clamp } from '../../base/numbers';
import type { Vec2, Vec3 } from '../../base/vec';

/** Dots of `size` pixels over everything else. */
export function dots(
  points: { p: Vec2 | Vec3 }[],
  color: string | number,
  size: number,
  order: number,
): Points {
  const geometry = new BufferGeometry();
  const at = new Float32Array(points.flatMap(({ p: [x, y, z = 0] }) => [x, y, z]));
  geometry.setAttribute('position', new BufferAttribute(at, 3));
  const material = new PointsMaterial({
    color,
    size,
    map: disc(),
    alphaTest: 0.5,
    sizeAttenuation: false,
    depthTest: false,
    transparent: true,
  });
  const made = new Points(geometry, material);
  made.renderOrder = order;
  made.frustumCulled = false;
  return made;
}

let round: DataTexture | undefined;

/** A white disc, so that dots are round. */
function disc(): DataTexture {
  if (round) return round;
  const n = 32;
  const data = new Uint8Array(4 * n * n).fill(255);
  for (let i = 0; i < n * n; i++) {
    const d = Math.hypot((i % n) - (n - 1) / 2, Math.floor(i / n) - (n - 1) / 2);
    data[4 * i + 3] = 255 * clamp(n / 2 - d, 0, 1);
  }
  round = new DataTexture(data, n, n);
  round.needsUpdate = true;
  return round;
}
