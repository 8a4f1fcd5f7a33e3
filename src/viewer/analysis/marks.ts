// What inspections put into the overlay: lines along faces and edges, and solids that show through the bodies.
import {
  BufferAttribute,
  BufferGeometry,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
} from 'three';
import type { Vec3 } from '../../base/vec';
import type { MeshData } from '../../engine/kernel/types';

const geometryOf = (positions: ArrayLike<number>) =>
  new BufferGeometry().setAttribute('position', new BufferAttribute(Float32Array.from(positions), 3));

/** `ends` are those of segments, two by two. */
export function lineSet(ends: Vec3[], color: string, renderOrder: number, depthTest = true): Object3D {
  const material = new LineBasicMaterial({ color, depthTest, transparent: true });
  return Object.assign(new LineSegments(geometryOf(ends.flat()), material), { renderOrder });
}

export function overlapSolid({ vertices, triangles }: MeshData): Object3D {
  const geometry = geometryOf(vertices).setIndex(new BufferAttribute(Uint32Array.from(triangles), 1));
  const material = new MeshBasicMaterial({
    color: '#ff3b3b',
    opacity: 0.75,
    transparent: true,
    depthTest: false,
  });
  return Object.assign(new Mesh(geometry, material), { renderOrder: 25 });
}
