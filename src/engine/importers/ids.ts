import { nid } from '../sketchcore/points';

/** Entity ids that differ from each other: a large drawing has enough curves for two to meet by chance. */
export function freshIds(): () => string {
  const used = new Set<string>();
  return () => {
    let id = nid();
    while (used.has(id)) id = nid();
    used.add(id);
    return id;
  };
}
