// The parts of an assembly. Bodies made while one is active belong to it.
import { isIdentity, type Mat4 } from '../../../base/vec';
import { moved } from '../occt';
import type { BodyRecord } from '../types';
import { feature } from './registry';

feature('component', (f, bodies, _sketches, { comps }) => {
  const { id, parent = null, transform = null } = f;
  comps.list.push({ id, name: f.name || 'Component', parent, transform });
  if (f.activate !== false) comps.active = id;
  for (const body of bodies)
    if (f.bodies?.includes(body.key) || f.bodies?.includes(body.name)) body.comp = id;
});

feature('activate', (f, _bodies, _sketches, { comps }) => {
  comps.active = f.comp ?? null;
});

feature('rigidgroup', () => {
  // Joints read the groups of the whole timeline from the context.
});

/** Gives the bodies of these components their new place. */
export function placeComponent(bodies: BodyRecord[], moving: Set<string>, place: Mat4): void {
  if (isIdentity(place)) return;
  for (const body of bodies) if (body.comp && moving.has(body.comp)) body.shape = moved(body.shape, place);
}
