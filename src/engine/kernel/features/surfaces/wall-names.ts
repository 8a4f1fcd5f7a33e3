// Names of the faces of a wall, by what of its surface each one stands on: the kernel makes them in any order.
import { addTo } from '../../../../base/maps';
import { add, scale, type Vec3 } from '../../../../base/vec';
import {
  curveOf,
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
  sameShape,
} from '../../occt';
import { pointsWithin } from '../../occt/meshing/within';
import { isNear } from '../../picks';
import type { KernelShape } from '../../types';
import { SEAM } from './edges';

/** Of a face merged of many, these are enough. */
const FEW = 4;

interface Source {
  at: Vec3;
  origins: readonly Origin[];
  /** The face of the wall, or an edge of it. */
  part?: KernelShape;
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
  base = sheet,
): void {
  if (!isMaking()) return;
  const before = facesOf(wall).filter(isNamed);
  nameNew(wall, plain.length ? 'wall' : undefined);
  const open = facesOf(wall).filter(face => !before.includes(face));
  const numbers = numbersOn(plain);
  const isOpen = ({ part }: Source) => !part || !before.some(face => sameShape(face, part));
  const sources = open.length ? sourcesOf(sheet, range, base).filter(isOpen) : [];
  const isOneToOne = sources.length === open.length;
  for (const [n, { at, origins, part }] of sources.entries()) {
    let i = part ? open.findIndex(face => sameShape(face, part) || edgesOf(face).includes(part)) : -1;
    const isLast = isOneToOne && open.length === 1 && n === sources.length - 1;
    if (i < 0) i = isLast ? 0 : open.findIndex(face => isNear(face, at, SEAM));
    if (i < 0) continue;
    // What follows on the surface mostly follows on the wall.
    const [face] = open.splice(i, 1);
    open.push(...open.splice(0, i));
    const older = origins.flatMap(({ name }) => numbers.get(name) ?? []);
    giveOrigins(face, [...origins, ...[...older, ...originsOf(face)].map(asFormer)]);
  }
}

const asFormer = (origin: Origin): Origin => ({ ...origin, former: true, loose: true });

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

/** `base` lies as the sheet does; where the wall was made on it, it has its faces and edges. */
function sourcesOf(sheet: KernelShape, range: readonly [number, number], base: KernelShape): Source[] {
  const called = (part: string, face: KernelShape, behind = '') =>
    namesOf(face)
      .slice(0, FEW)
      .map(name => ownOrigin(`${part}/${name}${behind}`));
  const places = facesOf(base);
  const sides = facesOf(sheet).flatMap((face, k) => {
    const [p] = pointsWithin(places[k]);
    const n = p && normalAt(places[k], p);
    return range.flatMap((t, i): Source[] => {
      if (!p) return [];
      if (!t) return [{ at: p, origins: originsOf(face), part: places[k] }];
      return [{ at: add(p, scale(n, t)), origins: called(['near', 'far'][i], face) }];
    });
  });
  const rim = range[1] ? 'rim' : 'nearrim';
  const ends = freeEdges(base);
  const rims = freeEdges(sheet).map(({ edge, face }, k) => {
    const edges = edgesOf(face);
    const number = called(rim, face, `#${edges.length}.${edges.indexOf(edge)}`);
    const curve = curveOf(edge);
    const isOne = curve && edges.every(other => other === edge || curveOf(other) !== curve);
    const origins = isOne ? [...called(rim, face, `/${curve}`), ...number.map(asFormer)] : number;
    return { at: pointOnEdge(edge, 0.5), origins, part: ends[k]?.edge };
  });
  const isKnown = ({ part }: Source) => !!part;
  return [...sides.filter(isKnown), ...rims, ...sides.filter(side => !isKnown(side))];
}
