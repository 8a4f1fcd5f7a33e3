// Material and look go along with a part: to its copies and pieces, and out of the design that it is inserted from.
import { nameOrNext } from '../../base/names';
import { siftDesign } from '../document/design-file/damage';
import { designChanged } from '../document/hooks';
import { A } from '../state';
import { BUILTIN_MATS, densityOf, DENSITIES } from './materials';

/** Features that came with the file and are as they were: their copies keep the looks that they have. */
let stored = new Set<string>();
/** Copies that have had their turn, so that the user may take a look away again. */
const met = new Set<string>();

designChanged.push(() => {
  stored = new Set(A.features.map(f => f.id));
  met.clear();
});

export const madeAnew = (id: string): void => void stored.delete(id);

export function dressCopies(): void {
  for (const { key, from } of A.result.bodies) {
    if (!from || met.has(key)) continue;
    met.add(key);
    if (!stored.has(key.split(':')[0]) && A.looks[from]) A.looks[key] ??= { ...A.looks[from] };
  }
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
