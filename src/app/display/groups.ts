// Emptying a group of the scene.
import type { Object3D } from 'three';
import type { BufferGeometry, Material } from 'three';

/** Takes the objects whose tags match out of the group and frees what is theirs alone. */
export function clearGroup(
  group: Object3D,
  match: (tags: Record<string, any>) => unknown = () => true,
): void {
  for (const object of group.children.filter(child => match(child.userData))) {
    group.remove(object);
    object.traverse(free);
  }
}

function free(object: Object3D): void {
  const { geometry, material } = object as { geometry?: BufferGeometry; material?: Material | Material[] };
  if (geometry && !object.userData.sharedGeo) {
    // These belong to the body under the highlight.
    if (object.userData.srcAttrs) for (const name of ['position', 'normal']) geometry.deleteAttribute(name);
    geometry.dispose();
  }
  for (const one of [material ?? []].flat()) if (!one.userData.keep) one.dispose();
}
