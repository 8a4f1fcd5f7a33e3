// What the sides of a solid are called that was led, turned or lofted, or that a face has passed through. By the kernel's
// numbers alone, what is on one would be on the next when a line is drawn anew.
import {
  curveOf,
  digest,
  edgesOf,
  facesByEdge,
  facesOf,
  giveOrigins,
  isMaking,
  isNamed,
  nameNew,
  namesOf,
  type Origin,
  originsOf,
  ownOrigin,
  solidsOf,
} from '../occt';
import { edgeMid, facesNear } from '../picks';
import type { KernelShape } from '../types';

/** Of the names of an end, so many are enough. */
const FEW = 4;
/** Whoever draws more has no use for them: finding them would take long. */
export const MOST = 200;

const NUMBERED = /#[^.#]*\.\d+$/;
const isNumbered = (face: KernelShape) => originsOf(face).every(({ name }) => NUMBERED.test(name));

/** After the curves of its section, as those of an extrusion are. `section` lies on the skin of the solid, where it was drawn. */
export function callByCurves(
  solid: KernelShape,
  section: KernelShape,
  names?: readonly string[],
): KernelShape {
  const edges = edgesOf(section);
  const ids = names ?? edges.map(curveOf);
  const isKnown = ids.every(Boolean) && new Set(ids).size === ids.length;
  if (!isMaking() || solid.faceted || !isKnown || ids.length < 2 || ids.length > MOST) return solid;
  nameNew(solid);
  const faces = facesOf(solid);
  const beside = edges.map(edge => [...facesNear(solid, edgeMid(edge), 1e-4)]);
  const near = faces.find(face => beside.every(some => some.includes(face)));
  const sides = beside.map(some => some.filter(face => face !== near));
  const called = new Map<KernelShape, string>();
  for (const [i, some] of sides.entries())
    if (some.length === 1 && sides.every((other, k) => k === i || !other.includes(some[0])))
      called.set(some[0], ids[i]!);
  if (near || !solidsOf(solid).length) callFartherOnes(faces, near, called, ids as string[]);
  for (const [face, name] of called)
    if (names || isNumbered(face)) giveOrigins(face, [...named(name), ...before(face)]);
  return solid;
}

/** The same for what a face passes through on its way: its sides go by the faces beside it. */
export function callByNeighbours(way: KernelShape, face: KernelShape, body: KernelShape): KernelShape {
  if (!isMaking() || way.faceted || body.faceted) return way;
  // Its ends are faces of the body, or of the one that this was made of.
  const own = facesOf(way).filter(side => !isNamed(side));
  nameNew(way);
  const sides = facesByEdge(body);
  for (const edge of edgesOf(face).slice(0, MOST)) {
    const beside = sides.get(edge)?.find(one => one !== face);
    const name = beside && namesOf(beside).find(one => !one.endsWith('.?'));
    if (!name) continue;
    for (const side of facesNear(way, edgeMid(edge), 1e-4))
      if (own.includes(side)) giveOrigins(side, [ownOrigin(`&${digest(name)}`), ...before(side)]);
  }
  return way;
}

/** Where a path has corners, its sides follow in the order of the first ones. The last face is the other end; a sheet has none. */
function callFartherOnes(
  faces: readonly KernelShape[],
  near: KernelShape | undefined,
  called: Map<KernelShape, string>,
  ids: string[],
): void {
  const first = faces.slice(0, ids.length);
  const sides = faces.length - (near ? 2 : 0);
  const isInOrder = first.every(face => called.has(face)) && sides % ids.length === 0;
  if (!isInOrder || called.size < ids.length) return;
  const others = faces.filter(face => face !== near && !called.has(face));
  const names = first.map(face => called.get(face)!);
  const far = near && others.pop();
  for (const [i, face] of others.entries())
    called.set(face, `${names[i % names.length]}.${Math.floor(i / names.length) + 1}`);
  const outline = [...new Set(ids.map(id => id.split('/')[0]))].sort().slice(0, FEW);
  for (const [mark, end] of [
    ['a', near],
    ['z', far],
  ] as const)
    if (end) called.set(end, outline.map(id => `${mark}/${id}`).join('+'));
}

const named = (text: string): Origin[] => text.split('+').map(name => ownOrigin(name));

/** Picks of older designs go by those numbers. */
const before = (face: KernelShape): Origin[] =>
  originsOf(face).map(origin => ({ ...origin, former: true, loose: true }));
