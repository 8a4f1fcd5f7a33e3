import { applyOp } from '../bodies';
import { loft } from '../occt';
import { profileOf, profilesOf } from '../profiles';
import { feature } from './registry';
import { addSurface, sketchOf, withHoles } from './sketch-based';

feature('loft', (f, bodies, sketches) => {
  const ids: string[] = f.sketches ?? [];
  if (ids.length < 2) throw new Error('Pick at least two profiles on different planes');
  const sections = ids
    .map(id => sketchOf(sketches, id, 'A loft sketch is missing'))
    .map((sketch, i) => {
      const pick = { profiles: f.profiles?.[i], profilePts: f.profilePts?.[i], profileV: f.profileV };
      return profilesOf(profileOf(sketch, pick))[0];
    });
  const ruled = !!f.ruled;
  const outlines = sections.map(section => section.wire);
  if (f.surface) {
    addSurface(bodies, f, [loft(outlines, { ruled, sheet: true })]);
    return;
  }
  if (sections.some(section => !section.closed))
    throw new Error('The profiles must be closed shapes for a solid loft');
  const [{ holes }] = sections;
  const matching = sections.every(section => section.holes.length === holes.length);
  const throughHole = (k: number) => () =>
    loft(
      sections.map(section => section.holes[k]),
      { ruled },
    );
  const solid = withHoles(loft(outlines, { ruled }), matching ? holes.map((_, k) => throughHole(k)) : []);
  applyOp(bodies, solid, f.op ?? 'new', f.id);
});
