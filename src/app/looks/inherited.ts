// Material and look go along with a part: to its copies and pieces, and out of the design that it is inserted from.
import { nameOrNext } from '../../base/names';
import { siftDesign } from '../document/design-file/damage';
import type { BodyLook } from '../../viewer/types';
import { designChanged } from '../document/hooks';
import { A } from '../state';
import { BUILTIN_MATS, densityOf, DENSITIES } from './materials';

/** Features of the file that have not been built since it was opened: their copies keep the looks that they have. */
let stored = new Set<string>();

designChanged.push(() => {
  stored = new Set(A.features.map(f => f.id));
});

/** A look as that of its source has changed, but for what it has of its own. */
function following(own: BodyLook, old: BodyLook = {}, now: BodyLook = {}): BodyLook {
  const taken = Object.entries({ ...old, ...now }).flatMap(([name]) => {
    const field = name as keyof BodyLook;
    return field !== 'like' && isSame(own[field], old[field]) ? [[field, now[field]]] : [];
  });
  return { ...own, ...Object.fromEntries(taken) };
}

const isSame = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

/** A copy that is not there now, as before the marker, will be made of what its source is now. */
export function changeLook(key: string, change: BodyLook): void {
  const old = A.looks[key];
  A.looks[key] = { ...old, ...change };
  for (const [copy, own] of Object.entries(A.looks))
    if (own.like === key && !A.result.bodies.some(body => body.key === copy))
      changeLook(copy, following(own, old, A.looks[key]));
}

export function dressCopies(): void {
  const { bodies, notes } = A.result;
  for (const { key, from } of bodies) {
    const own = A.looks[key];
    if (!from || own?.like === from) continue;
    const source = stored.has(key.split(':')[0]) ? undefined : A.looks[from];
    A.looks[key] = { ...following(own ?? {}, A.looks[own?.like ?? ''], source), like: from };
  }
  if (!A._importing) for (const id of stored) if (notes[id]) stored.delete(id);
}

/** What the feature `id` inserts looks, weighs and is called as in its own file. */
export function bringLooks(id: string, design: Record<string, any>, nameOf = (name: string) => name): void {
  const { looks, names, customMats } = design;
  const own: Record<string, any> = { looks, names, customMats };
  siftDesign(own);
  const materials = new Map(
    Object.entries<number>(own.customMats ?? {})
      .filter(([name, density]) => !BUILTIN_MATS.has(name) && density > 0)
      .map(([name, density]) => [name, bringMaterial(name, density)]),
  );
  for (const [key, look] of Object.entries<any>(own.looks ?? {}))
    A.looks[`${id}:${key}`] = {
      ...look,
      like: undefined,
      ...(materials.has(look.material) && { material: materials.get(look.material) }),
    };
  for (const [key, name] of Object.entries<string>(own.names ?? {})) A.names[`${id}:${key}`] = nameOf(name);
}

/** Under another name where this design means something else by it. */
function bringMaterial(name: string, density: number): string {
  const known = densityOf(name);
  const others = Object.keys(DENSITIES).map(other => ({ name: other }));
  const free = known === undefined || known === density ? name : nameOrNext(name, others);
  A.customMats[free] = DENSITIES[free] = density;
  return free;
}
