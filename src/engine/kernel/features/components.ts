// The parts of an assembly. Bodies made while one is active belong to it.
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
