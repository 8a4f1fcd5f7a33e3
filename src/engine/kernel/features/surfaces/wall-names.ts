// Names of the faces of a wall, by what of its surface each one stands on: the kernel makes them in any order.
import { addTo } from '../../../../base/maps';
import { add, scale, type Vec3 } from '../../../../base/vec';
import {
  distanceTo,
  edgesOf,
  facesOf,
  freeEdges,
  giveOrigins,
  isMaking,
  isNamed,
  nameNew,
  namesOf,
  normalAt,
  type Origin,
  originsOf,
  ownOrigin,
  pointOnEdge,
} from '../../occt';
import { pointsWithin } from '../../occt/offsets/within';
import type { KernelShape } from '../../types';
import { SEAM } from './edges';

/** Of a face merged of many, these are enough. */
const FEW = 4;

interface Source {
  at: Vec3;
  origins: readonly Origin[];
}

/**
 * Gives names to the faces that have none. On one side, 0 is the surface. Picks of older designs go by numbers: those of
 * the kernel's own wall, or of its two sides, also where that was not sound and this one was made otherwise.
 */
export function nameWall(
  wall: KernelShape,
  sheet: KernelShape,
  range: readonly [number, number],
  plain: readonly KernelShape[] = [],
): void {
  if (!isMaking()) return;
  const before = new Set(facesOf(wall).filter(isNamed));
  nameNew(wall, plain.length ? 'wall' : undefined);
  const open = facesOf(wall).filter(face => !before.has(face));
  const numbers = numbersOn(plain);
  for (const { at, origins } of open.length ? sourcesOf(sheet, range) : []) {
    const i = open.findIndex(face => distanceTo(face, at) < SEAM);
    if (i < 0) continue;
    // What follows on the surface mostly follows on the wall.
    const [face] = open.splice(i, 1);
    open.push(...open.splice(0, i));
    const older = origins.flatMap(({ name }) => numbers.get(name) ?? []);
    giveOrigins(face, [...origins, ...[...older, ...originsOf(face)].map(asFormer)]);
  }
}

const asFormer = (origin: Origin): Origin => ({ ...origin, former: true });

/** The numbers of faces, by what they are called now. */
function numbersOn(plain: readonly KernelShape[]): Map<string, Origin[]> {
  const numbers = new Map<string, Origin[]>();
  for (const face of plain.flatMap(facesOf)) {
    const all = originsOf(face);
    const older = all.filter(({ former }) => former);
    for (const { name, former } of all)
      if (!former) for (const one of older) addTo(numbers, name.replace('.nearrim/', '.rim/'), one);
  }
  return numbers;
}

function sourcesOf(sheet: KernelShape, range: readonly [number, number]): Source[] {
  const called = (part: string, face: KernelShape, behind = '') =>
    namesOf(face)
      .slice(0, FEW)
      .map(name => ownOrigin(`${part}/${name}${behind}`));
  const sides = facesOf(sheet).flatMap(face => {
    const [p] = pointsWithin(face);
    const n = p && normalAt(face, p);
    return range.flatMap((t, i) =>
      p ? { at: add(p, scale(n, t)), origins: t ? called(['near', 'far'][i], face) : originsOf(face) } : [],
    );
  });
  const rim = range[1] ? 'rim' : 'nearrim';
  const rims = freeEdges(sheet).map(({ edge, face }) => {
    const edges = edgesOf(face);
    const behind = `#${edges.length}.${edges.indexOf(edge)}`;
    return { at: pointOnEdge(edge, 0.5), origins: called(rim, face, behind) };
  });
  return [...sides, ...rims];
}
