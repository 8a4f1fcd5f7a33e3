// Surface bodies made smaller, larger, whole again, or turned over.
import { pickGone } from '../../missing';
import { groupBy } from '../../../../base/maps';
import { inSteps } from '../../../../base/numbers';
import { cross, dist, dot, len, sub, type Vec3 } from '../../../../base/vec';
import { existingBody, findBody, trimToolSolid } from '../../bodies';
import { warn } from '../../evaluation';
import {
  area,
  attempt,
  distanceTo,
  facesByEdge,
  faceThroughGrid,
  facesOf,
  freeEdges,
  meetsItself,
  polylineWire,
  reversed,
  sew,
  sheetBetween,
  smoothWire,
  shellOf,
  linesMeant,
  withWholeFaces,
  solidsOf,
  splitBy,
  turnedOver,
  wireOf,
  wiresOfFace,
  withoutHoles,
} from '../../occt';
import { pointsWithin } from '../../occt/meshing/within';
import { findFaceAt, findFacesAt, rimsAt } from '../../picks';
import type { BodyRecord, KernelShape } from '../../types';
import { pointsIn } from '../../references';
import { feature } from '../registry';
import { endsBesideHoles, wholeBetween } from './closed-faces';
import { FIT, nonZero, pushedOut, type RimPoint, rimOf, SEAM } from './edges';

declare module '../../types' {
  interface FeatureFields {
    trimsurf: { tool: { plane?: string; body?: string }; remove: Vec3[] };
    extendsurf: { edges: Vec3[]; distance: number };
    untrim: { faces?: Vec3[] };
    reversenormal: { body?: string | null };
  }
}

function setFaces(body: BodyRecord, faces: readonly KernelShape[]): void {
  body.shape = faces.length > 1 ? sew(faces, SEAM) : faces[0];
  body.surface = true;
}

const liesAt = (face: KernelShape, points: Vec3[]): boolean =>
  points.some(p => (attempt(() => distanceTo(face, p)) ?? Infinity) <= 1e-3);

/** The faces of a sheet, cut apart by a tool alone: the kernel also cuts a round one where it closes. */
function cutSheet(sheet: KernelShape, tool: KernelShape): KernelShape[] {
  const isMeant = linesMeant(sheet, tool);
  const parted = () => {
    const cut = splitBy(sheet, [tool]);
    let groups = facesOf(cut).map(face => [face]);
    for (const [edge, faces] of facesByEdge(cut)) {
      if (faces.length < 2 || isMeant(edge)) continue;
      const met = groups.filter(group => group.some(face => faces.includes(face)));
      groups = [...groups.filter(group => !met.includes(group)), met.flat()];
    }
    return groups.map(shellOf);
  };
  return withWholeFaces(parted(), parted, isMeant).flatMap(facesOf);
}

feature('trimsurf', (f, bodies, _sketches, { planes }) => {
  const body = findBody(bodies, f.body);
  if (!body) throw new Error('Pick the surface body to trim');
  // A sheet cuts as it is; as a thin solid it would leave a sliver between its two sides.
  const sheet = f.tool?.body ? findBody(bodies, f.tool.body) : null;
  const tool = sheet?.surface && sheet !== body ? sheet.shape : trimToolSolid(bodies, f.tool, planes, body);
  const pieces = cutSheet(sew(facesOf(body.shape)), tool).filter(face => area(face) > 1e-6);
  if (pieces.length < 2) throw new Error('The tool does not cut across the surface');
  const points = pointsIn(f.remove, 'p').map(p => findFaceAt([body], p)?.point ?? p);
  if (!points.length) throw new Error('Click the part of the surface to remove');
  const kept = pieces.filter(piece => !liesAt(piece, points));
  if (!kept.length) throw new Error('That would remove the whole surface');
  if (kept.length === pieces.length) throw new Error('Click on the part of the surface to remove');
  setFaces(body, kept);
});

feature('extendsurf', (f, bodies) => {
  const distance = nonZero(f.distance);
  const picks = (f.edges ?? []).flatMap(p => {
    const found = rimsAt(bodies, p, f.body);
    if (!found.length) throw pickGone('Edge');
    const open = found.filter(({ body, edge }) => freeEdges(body.shape).some(free => free.edge === edge));
    if (!open.length) throw new Error('Only the open edges of a surface can be extended');
    return open;
  });
  if (!picks.length) throw new Error('Pick the edges to extend');
  const rims = new Map(picks.map(pick => [pick.edge, pick]));
  for (const [body, own] of groupBy([...rims.values()], rim => rim.body)) {
    const strips = own.flatMap(rim => facesOf(stripBeside(rim, distance)));
    const before = body.shape;
    setFaces(body, [...facesOf(before), ...strips]);
    const isFolded = own.some(rim => turnsOver(rimOf(rim), distance));
    if (isFolded || (meetsItself(body.shape) && !meetsItself(before)))
      warn('The extended surface runs through itself — use a smaller distance, or fewer edges');
  }
});

/** Past the middle of a bend, or the tip of a cone, the lines out of an edge have changed sides. */
function turnsOver(rim: readonly RimPoint[], distance: number): boolean {
  const [near, far] = [pushedOut(rim, 0), pushedOut(rim, distance)];
  return near.some((p, i) => i && dot(sub(p, near[i - 1]), sub(far[i], far[i - 1])) < 0);
}

/** What the face goes on with: straight lines out of its edge. */
function stripBeside(rim: { edge: KernelShape; face: KernelShape }, distance: number): KernelShape {
  const points = rimOf(rim);
  const strip = sheetBetween(wireOf([rim.edge]), curveThrough(pushedOut(points, distance)));
  // Where a curve runs faster in one place than in another, the lines of the kernel lean.
  const isStraight = pushedOut(points, distance / 2).every(p => distanceTo(strip, p) < 3 * FIT);
  if (isStraight) return strip;
  const fine = rimOf(rim, 120);
  return faceThroughGrid(inSteps(4).map(t => pushedOut(fine, t * distance)));
}

function curveThrough(points: Vec3[]): KernelShape {
  const [first, last] = [points[0], points.at(-1)!];
  const span = dist(first, last);
  const isOnLine = (p: Vec3) => len(cross(sub(p, first), sub(last, first))) < 1e-6 * Math.max(1, span) ** 2;
  return span > FIT && points.every(isOnLine) ? polylineWire([first, last]) : smoothWire(points, FIT);
}

feature('untrim', (f, bodies) => {
  const body = findBody(bodies, f.body);
  if (!body) throw new Error('Pick the surface body');
  const points = pointsIn(f.faces, 'p');
  const picked = points.flatMap(p => findFacesAt([body], p)).map(({ face }) => face);
  const before = facesOf(body.shape);
  const faces = before.map(face => {
    if (points.length && !picked.includes(face)) return face;
    const ends = endsBesideHoles(face);
    if (ends) return wholeBetween(face, ends);
    return wiresOfFace(face).holes.length ? withoutHoles(face) : face;
  });
  const filled = faces.filter((face, i) => face !== before[i]);
  if (!filled.length) warn('There is no hole to fill');
  // A piece that was cut out and left in its hole would lie there twice.
  const isCovered = (face: KernelShape) =>
    !filled.includes(face) && filled.some(one => distanceTo(one, pointsWithin(face)[0]) < FIT);
  setFaces(
    body,
    faces.filter(face => !isCovered(face)),
  );
});

feature('reversenormal', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  // A solid turned inside out would take away where it is joined, and add where it cuts.
  if (!body.shape.faceted && solidsOf(body.shape).length)
    throw new Error('A solid has no other side — pick a surface or a mesh');
  body.shape = body.shape.faceted ? turnedOver(body.shape) : reversed(body.shape);
});
