// Bodies frozen as they were: what comes earlier in the timeline no longer changes them.
import { findBody } from '../../bodies';
import { nextBodyName } from '../../evaluation';
import { attempt, deserialize, facesOf, solidsOf } from '../../occt';
import { feature } from '../registry';

export interface FrozenBody {
  key: string;
  name?: string;
  /** The shape in the kernel's own text. */
  brep: string;
}

declare module '../../types' {
  interface FeatureFields {
    basefeat: { items: FrozenBody[] };
  }
}

feature('basefeat', (f, bodies) => {
  for (const { key, name, brep } of f.items ?? []) {
    const shape = attempt(() => deserialize(brep));
    if (!shape || !facesOf(shape).length) throw new Error('The base feature data is damaged');
    const frozen = { shape, base: true, surface: !solidsOf(shape).length };
    const body = findBody(bodies, key);
    if (body) Object.assign(body, frozen);
    else bodies.push({ key, name: name || nextBodyName(), ...frozen });
  }
});
