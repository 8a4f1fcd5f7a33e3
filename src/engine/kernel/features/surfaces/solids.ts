// From surfaces to solids, by giving them a thickness or by sewing them up, and back.
import { add, dot, scale } from '../../../../base/vec';
import { applyOp, existingBody, findBody } from '../../bodies';
import { nextBodyName, sizeOr, warn } from '../../evaluation';
import {
  attempt,
  compound,
  distanceTo,
  facesByEdge,
  facesOf,
  freeEdges,
  fuse,
  isValid,
  normalAt,
  offsetSheet,
  partsOf,
  pointOnEdge,
  sew,
  sheetBetween,
  shell,
  shellOf,
  solidInside,
  solidOf,
  thickenShell,
  volume,
  wireOf,
} from '../../occt';
import { pointsWithin } from '../../occt/offsets/within';
import { unite } from '../../profiles';
import type { BodyRecord, KernelShape } from '../../types';
import { feature } from '../registry';
import { hollowRadius, SEAM } from './edges';
import { turnedWall } from './turned-wall';

declare module '../../types' {
  interface FeatureFields {
    thicken: { bodies?: string[]; thickness?: number; symmetric?: boolean; keep?: boolean };
    stitch: { bodies?: string[] };
    unstitch: { body?: string | null };
  }
}

/** Every surface body where none is named. */
const targetsIn = (bodies: BodyRecord[], names: string[] | undefined): BodyRecord[] =>
  names?.length
    ? [...new Set(names.flatMap(name => findBody(bodies, name) ?? []))]
    : bodies.filter(body => body.surface);

function takeOut(bodies: BodyRecord[], gone: BodyRecord[]): void {
  for (const body of gone) bodies.splice(bodies.indexOf(body), 1);
}

feature('thicken', (f, bodies) => {
  const targets = targetsIn(bodies, f.bodies ?? (f.body ? [f.body] : []));
  if (!targets.length) throw new Error('Select a surface body to thicken');
  const thickness = sizeOr(f.thickness, 1, 'thickness');
  const sides = f.symmetric ? [thickness / 2, -thickness / 2] : [thickness];
  const solid = unite(
    targets.flatMap(({ shape }) => sheetsOf(shape).flatMap(sheet => sides.map(t => wall(sheet, t)))),
  );
  // The surfaces take no part in the boolean, and stay where it fails.
  const others = bodies.filter(body => !targets.includes(body));
  applyOp(others, solid, f.op ?? 'new', f.id);
  const kept = bodies.filter(body => (targets.includes(body) ? f.keep : others.includes(body)));
  bodies.splice(0, bodies.length, ...new Set([...kept, ...others]));
});

/** The parts of a surface that hang together. */
function sheetsOf(shape: KernelShape): KernelShape[] {
  const shells = partsOf(shape, 'shell');
  const inShell = new Set(shells.flatMap(facesOf));
  return [...shells, ...facesOf(shape).filter(face => !inShell.has(face))];
}

/** The solid between a sheet and its offset along the normal. */
function wall(sheet: KernelShape, t: number): KernelShape {
  if (facesOf(sheet).some(face => hollowRadius(face, t) < Math.abs(t) + 1e-6))
    throw new Error('The surface bends too tightly for this thickness — use less, or the other side');
  const turned = hasCorners(sheet) ? null : turnedWall(sheet, t);
  if (turned) return turned;
  if (!freeEdges(sheet).length) return shell(solidOf([sheet]), [], volume(sheet) > 0 ? -t : t);
  if (!hasCorners(sheet)) return smoothWall(sheet, t);
  const mitred = attempt(() => mitredWall(sheet, t));
  if (mitred && isValid(mitred)) return mitred;
  warn('The faces were thickened one by one, so corners may have notches');
  return fuse(facesOf(sheet).map(face => thickenShell(face, t)));
}

/** The kernel takes some cones for their other side. */
function smoothWall(sheet: KernelShape, t: number): KernelShape {
  const [face] = facesOf(sheet);
  const [p] = pointsWithin(face);
  const isOn = (wall: KernelShape, side: number) =>
    distanceTo(wall, add(p, scale(normalAt(face, p), (side * t) / 2))) < 1e-6;
  const made = thickenShell(sheet, t);
  if (!p || isOn(made, 1) || !isOn(made, -1)) return made;
  const other = thickenShell(sheet, -t);
  if (!isOn(other, 1)) throw new Error('The surface could not be thickened to this side — try the other one');
  return other;
}

const hasCorners = (sheet: KernelShape): boolean =>
  [...facesByEdge(sheet)].some(([edge, [a, b]]) => {
    const p = b && pointOnEdge(edge, 0.5);
    return p && dot(normalAt(a, p), normalAt(b, p)) < 0.9999;
  });

/** The kernel's own wall moves each corner along one face's normal only. */
function mitredWall(sheet: KernelShape, t: number): KernelShape {
  const other = offsetSheet(sheet, t, true);
  const far = freeEdges(other).map(({ edge }) => edge);
  const rim = freeEdges(sheet).map(({ edge, face }) => {
    const p = pointOnEdge(edge, 0.5);
    const gaps = far.map(candidate => distanceTo(candidate, add(p, scale(normalAt(face, p), t))));
    return sheetBetween(wireOf([edge]), wireOf([far[gaps.indexOf(Math.min(...gaps))]]));
  });
  return solidInside(sew([sheet, other, ...rim], 1e-4));
}

feature('stitch', (f, bodies) => {
  const targets = targetsIn(bodies, f.bodies);
  if (!targets.length) throw new Error('Select surface bodies to stitch');
  const sewn = sew(
    targets.flatMap(({ shape }) => facesOf(shape)),
    SEAM,
  );
  const sheets = sheetsOf(sewn);
  // The kernel gives an open sheet some volume or other, so that tells nothing.
  const solids = sheets.every(isShut) ? sheets.map(sheet => solidOf([shellOf([sheet])])) : [];
  if (!solids.length && sheets.length > 1) warn('The surfaces do not all meet');
  takeOut(bodies, targets);
  const shape = solids.length > 1 ? compound(solids) : solids[0];
  bodies.push({ key: f.id, name: nextBodyName(), ...(shape ? { shape } : { shape: sewn, surface: true }) });
});

const isShut = (sheet: KernelShape): boolean => !freeEdges(sheet).length && Math.abs(volume(sheet)) > 1e-6;

feature('unstitch', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  if (body.shape.faceted?.dense) throw new Error('The mesh has too many faces to unstitch — reduce it first');
  const faces = facesOf(body.shape);
  takeOut(bodies, [body]);
  for (const [i, shape] of faces.entries())
    bodies.push({
      key: `${f.id}:${i}`,
      name: nextBodyName(),
      shape,
      surface: true,
      from: body.key,
      piece: true,
      ...(body.comp && { comp: body.comp }),
    });
});
