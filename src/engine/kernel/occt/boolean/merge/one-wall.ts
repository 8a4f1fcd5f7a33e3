// Pieces of one extruded wall that lie on several surfaces, as a slab that was put on a solid brings its own. The kernel
// joins only those on one.
import { addTo } from '../../../../../base/maps';
import { cross, dot, len, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import {
  areOneSurface,
  edgesOf,
  facesByEdge,
  isValid,
  middleOf,
  normalAt,
  parameterRange,
  parametersAt,
  pointOnEdge,
  shareSurface,
  surfaceType,
  take,
} from '../../shape';
import { redrawnOn } from '../../build';
import { oc, scoped } from '../../runtime';

/** The pieces that have to go on the surface of another one, each with what it is there. */
export function extrudedAsOne(
  shape: KernelShape,
  kept: ReadonlySet<KernelShape>,
): Map<KernelShape, KernelShape> {
  const beside = new Map<KernelShape, KernelShape>();
  const ownerOf = (face: KernelShape): KernelShape => (beside.has(face) ? ownerOf(beside.get(face)!) : face);
  for (const [edge, [a, b]] of facesByEdge(shape)) {
    if (!b || kept.has(edge) || surfaceType(a) !== 'EXTRUSION_SURFACE' || !areOneSurface(a, b, edge))
      continue;
    const [one, other] = [a, b].map(ownerOf);
    if (one !== other) beside.set(other, one);
  }
  const walls = new Map<KernelShape, KernelShape[]>();
  for (const face of beside.keys()) addTo(walls, ownerOf(face), face);
  return new Map([...walls].flatMap(([owner, others]) => putOn(owner, others)));
}

/** The line at which a surface closes, and how far its parameter goes until then. */
interface Closing {
  o: Vec3;
  d: Vec3;
  turn: number;
}

function closingOf(wall: KernelShape): Closing | undefined {
  return scoped(keep => {
    const surface = keep(new (oc().BRepAdaptor_Surface)(wall.wrapped, false));
    if (!surface.IsUClosed()) return undefined;
    const [from, to] = [surface.FirstUParameter(), surface.LastUParameter()];
    return { o: take(surface.Value(from, 0)), d: take(surface.Direction()), turn: to - from };
  });
}

function putOn(owner: KernelShape, others: readonly KernelShape[]): [KernelShape, KernelShape][] {
  const apart = others.filter(face => !shareSurface(face, owner));
  const closing = apart.length ? closingOf(owner) : undefined;
  if (
    closing &&
    (apart.some(face => runsAcross(face, closing)) || meetAt([owner, ...others], apart, closing))
  )
    return [];
  const now = apart.map(face => [face, onSurfaceOf(owner, face)] as [KernelShape, KernelShape]);
  return now.every(([, face]) => isValid(face)) ? now : [];
}

function runsAcross(wall: KernelShape, { o, turn }: Closing): boolean {
  const { u } = parameterRange(wall);
  const [at] = parametersAt(wall, o);
  return [-turn, 0, turn].some(by => at + by > u[0] + 1e-5 && at + by < u[1] - 1e-5);
}

/** An edge has one place on each surface: of two faces that meet where it closes, one would get that of the other. */
function meetAt(faces: readonly KernelShape[], moved: readonly KernelShape[], { o, d }: Closing): boolean {
  const isThere = (edge: KernelShape) => len(cross(sub(pointOnEdge(edge, 0.5), o), d)) < 1e-5;
  return moved.some(face => {
    const others = new Set(faces.filter(other => other !== face).flatMap(edgesOf));
    return edgesOf(face).some(edge => others.has(edge) && isThere(edge));
  });
}

const onSurfaceOf = (owner: KernelShape, face: KernelShape): KernelShape =>
  scoped(keep => {
    const surface = keep(oc().BRep_Tool.Surface(owner.wrapped));
    const p = middleOf(face);
    const straight = redrawnOn(surface, face, false);
    return dot(normalAt(straight, p), normalAt(face, p)) > 0 ? straight : redrawnOn(surface, face, true);
  });
