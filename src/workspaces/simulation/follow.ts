// Studies go with the model: injection locations with their spots, and what is left out in all its pieces.
import { cutOff, followers } from '../../app/document/followers';
import { placeSince } from '../../app/selection/kept';
import { A } from '../../app/state';

export function followStudies(): void {
  for (const { type, name, faces } of A.sim.studies.flatMap(({ loads }) => loads))
    if (type === 'gate')
      for (const face of faces) if (face.body) Object.assign(face, placeSince(face.body, face, name));
}
followers.push(followStudies);

cutOff.push((key, from) => {
  for (const { without, gen } of A.sim.studies)
    for (const keys of [without, gen?.preserve, gen?.obstacles])
      if (keys?.includes(from) && !keys.includes(key)) keys.push(key);
});
