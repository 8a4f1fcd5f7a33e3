// What runs along a straight edge: rips and seams that open a sheet, and dovetails.
import { orNone, orZero, sizeOr, warn } from '../../evaluation';
import { toRadians } from '../../../../base/numbers';
import { add, cross, dot, len, mid, norm, scale, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import { applyOp, lengthThrough } from '../../bodies';
import {
  distance,
  extrude,
  faceCentre,
  isFlatFace,
  line,
  normalAt,
  outlineCentre,
  polygonFace,
  segmentOf,
} from '../../occt';
import { type EdgePick, facesNear, findEdges, findFaceAt } from '../../picks';
import { planeFromNormal, toWorld } from '../../planes';
import type { BodyRecord, KernelShape } from '../../types';
import type { FaceRef } from '../../references';
import { faceOnBody, narrowed } from '../picked';
import { feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    /** A seam when it has a face. */
    rip: {
      edge: Vec3;
      face?: FaceRef;
      thickness: number;
      gap?: number;
      offset?: number | null;
      onOutline?: boolean;
    };
    dovetail: {
      face: FaceRef;
      edge: Vec3;
      kind?: string;
      width: number;
      depth: number;
      angle?: number;
      clearance?: number;
      offset?: number | null;
      through?: boolean;
      /** Centred on the outline. In older designs the holes of the face shift the middle. */
      onOutline?: boolean;
    };
  }
}

/** The ends of each piece of an edge, the nearest first. */
function straightEdges(bodies: BodyRecord[], pick: EdgePick | undefined, refusal: string): [Vec3, Vec3][] {
  const found = (pick ? findEdges(bodies, pick) : []).map(segmentOf);
  const pieces = found.filter(ends => ends !== null);
  if (!pieces.length) throw new Error(refusal);
  return pieces;
}

/** A line on a flat face, parallel to one of its edges. */
interface Track {
  middle: Vec3;
  along: Vec3;
  /** From the edge towards the centre of the face. */
  across: Vec3;
  up: Vec3;
  length: number;
}

/** Without an offset from the edge, the track runs through the centre of the face. */
function trackOn(
  face: KernelShape,
  ends: [Vec3, Vec3],
  { offset, onOutline }: { offset?: unknown; onOutline?: boolean },
): Track {
  const up = normalAt(face);
  const centre = (onOutline ? outlineCentre : faceCentre)(face);
  const [a, b] = ends.map(p => sub(p, scale(up, dot(sub(p, centre), up))));
  const length = len(sub(b, a));
  if (length < 1e-6)
    throw new Error('That edge stands straight up from the face. Pick an edge that lies along it');
  const along = norm(sub(b, a));
  const toCentre = dot(sub(centre, a), cross(up, along));
  const across = scale(cross(up, along), toCentre < 0 ? -1 : 1);
  const away =
    offset == null || offset === '' ? Math.abs(toCentre) : orZero(offset, 'distance from the edge');
  return { middle: add(mid(a, b), scale(across, away)), along, across, up, length };
}

/** A section, given as [across, up], drawn along the track. */
function drawnAlong({ middle, along, across, up, length }: Track, section: Vec2[]): KernelShape {
  const start = sub(middle, scale(along, length / 2));
  const corners = section.map(([x, y]) => add(start, add(scale(across, x), scale(up, y))));
  return extrude(polygonFace(corners), scale(along, length));
}

/** A line along the track, so far across from its middle. */
function sideAt({ middle, along, across, length }: Track, x: number): KernelShape {
  const [a, b] = [-length / 2, length / 2].map(y => add(middle, add(scale(across, x), scale(along, y))));
  return line(a, b);
}

feature('rip', (f, bodies) => {
  const thickness = Number(f.thickness);
  if (!(thickness > 0)) throw new Error('The sheet thickness has to be more than zero');
  const gap = orNone(f.gap, 'gap');
  const pieces = straightEdges(bodies, f.edge, 'Pick a straight edge');
  if (!f.face) {
    for (const ends of pieces) {
      const bar = barAround(ends, thickness + gap / 2, outAt(bodies, mid(...ends)));
      applyOp(bodies, bar, 'cut', f.id);
    }
    return;
  }
  const found = findFaceAt(bodies, f.face.o);
  if (!found) throw new Error('Pick the face the seam goes across');
  if (!isFlatFace(found.face)) throw new Error('A seam needs a flat face');
  if (!gap) throw new Error('The gap has to be more than zero');
  const half = gap / 2;
  const slit: Vec2[] = [
    [-half, 0],
    [half, 0],
    [half, -thickness],
    [-half, -thickness],
  ];
  applyOp(bodies, drawnAlong(trackOn(found.face, pieces[0], f), slit), 'cut', f.id);
});

/** Out of the corner at an edge, between its two walls. */
const outAt = (bodies: readonly BodyRecord[], p: Vec3): Vec3 =>
  bodies
    .flatMap(({ shape }) => [...facesNear(shape, p, 1e-4)].map(face => normalAt(face, p)))
    .slice(0, 2)
    .reduce(add, [0, 0, 0]);

/** A square bar with its corner to the outside, so that at a right angle its sides lie along the walls. */
function barAround([a, b]: [Vec3, Vec3], half: number, out: Vec3): KernelShape {
  const along = norm(sub(b, a));
  const usual = planeFromNormal(a, along);
  const side = add(out, cross(along, out));
  const sides = [side, cross(along, side)].flatMap(way => [way, scale(way, -1)]);
  // Of four that give the same bar, the one that keeps the names of its faces.
  const [x] = sides.sort((one, other) => dot(other, usual.x) - dot(one, usual.x));
  const plane = len(x) < 1e-6 ? usual : { ...usual, x: norm(x) };
  const square: Vec2[] = [
    [-half, -half],
    [half, -half],
    [half, half],
    [-half, half],
  ];
  return extrude(polygonFace(square.map(corner => toWorld(plane, corner))), sub(b, a));
}

feature('dovetail', (f, bodies) => {
  const found = faceOnBody(bodies, f.face?.o, f.body);
  if (!found) throw new Error('Pick the flat face the dovetail goes on');
  if (!isFlatFace(found.face)) throw new Error('A dovetail needs a flat face');
  const [ends] = straightEdges(
    narrowed(bodies, f.body),
    f.edge,
    'Pick a straight edge of that face: the dovetail runs along it',
  );
  const track = trackOn(found.face, ends, f);

  const tail = f.kind === 'tail';
  const clearance = tail ? orNone(f.clearance, 'clearance') : 0;
  const half = Number(f.width) / 2 - clearance;
  const depth = Number(f.depth) - clearance;
  const angle = sizeOr(f.angle, 60, 'angle');
  if (!(half > 0))
    throw new Error(
      `The width has to be more than zero${clearance ? ' after the clearance is taken off' : ''}`,
    );
  if (!(depth > 0)) throw new Error('The depth has to be more than zero');
  if (!(angle >= 20 && angle < 90))
    throw new Error('The angle has to be between 20 and 89 degrees (60 is the usual dovetail)');
  if (!(Number(f.offset ?? 0) >= 0)) throw new Error('The distance from the edge cannot be negative');

  const wide = half + depth / Math.tan(toRadians(angle));
  const end = tail ? depth : -depth;
  const section: Vec2[] = [
    [-half, 0],
    [half, 0],
    [wide, end],
    [-wide, end],
  ];
  if (tail) {
    const shape = drawnAlong(track, section);
    if (distance(found.face, shape) > 1e-6)
      throw new Error('The dovetail would stand beside the face — use a smaller distance from the edge');
    applyOp(bodies, shape, 'join', f.id, { targets: [found.body.key] });
  } else {
    if (![-half, half].some(x => distance(found.face, sideAt(track, x)) < 1e-6))
      warn(
        'The slot is wider than the face and takes its whole top away — choose a smaller width, or make the part wider',
      );
    const length = f.through ? 2 * lengthThrough(bodies, track.middle) : track.length;
    applyOp(bodies, drawnAlong({ ...track, length }, section), 'cut', f.id);
  }
});
