// Studies go with the model: injection locations with their spots, and preserved bodies in all their pieces.
import { cutOff, followers } from '../../app/document/with-the-model/followers';
import { keptFaces, placeSince, tellLost } from '../../app/selection/kept';
import { A } from '../../app/state';
import type { StudyConstraint, StudyLoad } from '../../engine/fem/study/types';

const AXES = ['ux', 'uy', 'uz'] as const;

/** A face on which something slides may have been turned to another axis. */
function followSlide(constraint: StudyConstraint): void {
  const held = AXES.filter(axis => constraint[axis] !== false);
  if (constraint.type !== 'frictionless' || held.length !== 1) return;
  const pieces = constraint.faces.flatMap(face => keptFaces(face) ?? []);
  const now = AXES.find(
    (_, q) => pieces.length && pieces.every(({ normal }) => Math.abs(normal![q]) >= 0.98),
  );
  if (!now) return;
  constraint.turns ??= now === held[0];
  if (constraint.turns) for (const axis of AXES) constraint[axis] = axis === now;
}

function followSpots({ name, faces }: StudyLoad): void {
  const lost = () => faces.filter(face => face.lost).length;
  const before = lost();
  for (const face of faces) if (face.body) Object.assign(face, placeSince(face.body, face));
  if (lost() > before) tellLost(name);
}

export function followStudies(): void {
  for (const { constraints } of A.sim.studies) constraints.forEach(followSlide);
  for (const { loads } of A.sim.studies) loads.filter(({ type }) => type === 'gate').forEach(followSpots);
}
followers.push(followStudies);

cutOff.push((key, from) => {
  for (const { gen } of A.sim.studies)
    for (const keys of [gen?.preserve, gen?.obstacles])
      if (keys?.includes(from) && !keys.includes(key)) keys.push(key);
});
