import type { BodyRecord } from '../types';

/** The body of a key or a name, or at a position of the list; without a key the last one. */
export function findBody(bodies: BodyRecord[], key?: string | number | null): BodyRecord | null {
  if (key == null) return bodies.at(-1) ?? null;
  return (
    bodies.find(b => b.key === key) ??
    bodies.find(b => b.name === key) ??
    (typeof key === 'number' ? bodies[key] : null) ??
    null
  );
}

export function existingBody(bodies: BodyRecord[], key?: string | number | null): BodyRecord {
  const body = findBody(bodies, key);
  if (!body) throw new Error('Body not found');
  return body;
}
