// Whether a wall is where it has to be. The kernel's own measures agree with a wrong wall, so points beside every
// face are looked up in the triangles of the solid and of the wall.
import { add, dist, scale, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { distanceTo, holdsPoint, nearestTo, roughBounds } from '../../measure';
import { pointsWithin, Skin, STRAYS, trianglesOf, trianglesOfEach } from '../../meshing';
import {
  compound,
  edgesOf,
  facesByEdge,
  facesOf,
  isFlatFace,
  normalAt,
  partsOf,
  placeOfVertex,
  planeOfFace,
  surfaceType,
  turnAt,
} from '../../shape';
import { endAtCorners, reachEdges } from './edge-ends';
import { heightOver, type Spike, spikesOf } from './skin-corners';

/** How far a wall reaches into a solid, and out of it. */
export interface Reach {
  inwards: number;
  outwards: number;
}

/** A wall on one side of a solid. */
export interface Wanted {
  solid: KernelShape;
  /** The faces behind which there is none. */
  open: readonly KernelShape[];
  reach: Reach;
  /** How thick it is: negative where it grows outwards. */
  wall: number;
}

interface Place {
  p: Vec3;
  filled: boolean;
}

/** Some hundred points, and a few more on each face. */
const POINTS = 300;

interface Known extends Reach {
  open: readonly KernelShape[];
  proof: WallProof;
}
/** Of the last solid: several walls are tried on it, one after the other. */
let last = new WeakMap<KernelShape, Known>();

export function wallProof(solid: KernelShape, open: readonly KernelShape[], reach: Reach): WallProof {
  const known = last.get(solid);
  const isSame =
    known?.inwards === reach.inwards &&
    known.outwards === reach.outwards &&
    known.open.length === open.length &&
    open.every(face => known.open.includes(face));
  if (isSame) return known.proof;
  const proof = new WallProof(solid, open, reach);
  last = new WeakMap([[solid, { ...reach, open: [...open], proof }]]);
  return proof;
}

class WallProof {
  /** The thickness on both sides together. */
  private readonly wall: number;
  /** How finely the triangles follow the faces. */
  private readonly fine: number;
  private readonly faces: KernelShape[];
  private readonly sheet: KernelShape;
  private readonly old: Set<KernelShape>;
  /** The skin of the solid, the part of it that gets a wall, and the rest. */
  private readonly whole: Skin;
  private readonly kept: Skin;
  private readonly mouth: Skin;
  /** Points on the skin, with the way out of it. */
  private readonly feet: { p: Vec3; n: Vec3 }[];
  // Worked out when a wall is first looked at.
  private places?: Place[];
  private corners?: Spike[];
  private deepest?: Vec3[];

  constructor(
    private readonly solid: KernelShape,
    private readonly open: readonly KernelShape[],
    private readonly reach: Reach,
  ) {
    const all = facesOf(solid);
    this.wall = reach.inwards + reach.outwards;
    this.fine = Math.max(0.05 * this.wall, 0.0003 * dist(...roughBounds(solid)));
    this.faces = all.filter(face => !open.includes(face));
    this.sheet = compound(this.faces);
    this.old = new Set(all);
    const skins = trianglesOfEach(solid, [all, this.faces, open], this.fine, 0.3);
    [this.whole, this.kept, this.mouth] = skins.map(mesh => new Skin(mesh));
    this.feet = [
      ...this.kept.points(POINTS),
      ...this.faces.flatMap(face =>
        pointsWithin(face, isFlatFace(face) ? 1 : 3).map(p => ({ p, n: normalAt(face, p) })),
      ),
    ];
  }

  /** False where every point of the solid is nearer to its skin than the wall is thick. */
  hasRoom(): boolean {
    const { inwards } = this.reach;
    if (!inwards) return true;
    return this.placesAt([1.2 * inwards, 3 * inwards]).some(({ p, filled }) => !filled && this.whole.has(p));
  }

  holds(result: KernelShape): boolean {
    const faces = facesOf(result);
    if (!endAtCorners(edgesOf(result)) || !reachEdges(faces) || faces.some(face => this.isAstray(face)))
      return false;
    const made = new Skin(trianglesOf(result, this.fine, 0.3));
    this.places ??= this.placesAround();
    // A cavity that is inside out looks as empty as it should be.
    const isOff = ({ p, filled }: Place) =>
      made.has(p) !== filled || (made.isAskew(p) && !this.whole.isAskew(p));
    const doubtful = this.places.filter(
      place =>
        isOff(place) && !made.isNear(place.p, 2 * this.fine) && (place.filled || !this.isInCorner(place.p)),
    );
    if (doubtful.filter(({ p }) => made.isAskew(p)).length > STRAYS) return false;
    this.deepest ??= this.reach.inwards ? this.pointsWithinWall() : [];
    if (!this.deepest.every(p => made.has(p) || holdsPoint(result, p))) return false;
    // The triangles may miss a small piece of a face, or cut it short. The kernel itself knows better where a point lies.
    return (
      doubtful.length <= 0.05 * this.places.length &&
      doubtful.every(({ p, filled }) => holdsPoint(result, p) === filled || !this.isClear(p, filled))
    );
  }

  private reachAt(p: Vec3): number {
    return this.whole.has(p) ? this.reach.inwards : this.reach.outwards;
  }

  private placeAt(p: Vec3): Place | null {
    const { kept, mouth, fine } = this;
    const reach = this.reachAt(p);
    if (kept.isNear(p, 2 * fine)) return null;
    // Where a wall ends, its rim may lie one way or another.
    if (kept.isNear(p, 0.9 * reach)) return mouth.isNear(p, 1.5 * reach) ? null : { p, filled: true };
    return kept.isNear(p, 1.15 * reach) ? null : { p, filled: false };
  }

  /** Whether a point is as deep as its place was taken for. */
  private isClear(p: Vec3, filled: boolean): boolean {
    const gap = distanceTo(this.sheet, p);
    const reach = this.reachAt(p);
    return filled ? gap < 0.95 * reach : gap > 1.1 * reach;
  }

  private placesAt(depths: readonly number[]): Place[] {
    return this.feet.flatMap(({ p, n }) =>
      depths.flatMap(depth => this.placeAt(add(p, scale(n, -depth))) ?? []),
    );
  }

  private placesAround(): Place[] {
    const { inwards, outwards } = this.reach;
    const [within, beyond] = [inwards || outwards, outwards || inwards];
    const depths = [0.5 * within, 1.25 * within, -0.5 * beyond, -1.25 * beyond];
    return [...this.placesAt(depths), ...this.placesInMouth()];
  }

  /** Under an opening there is nothing but the ends of the walls beside it. */
  private placesInMouth(): Place[] {
    const { inwards, outwards } = this.reach;
    const rims = compound(leaningRims(this.solid, this.faces, this.open));
    const isAtRim = (p: Vec3) => edgesOf(rims).length > 0 && distanceTo(rims, p) < 5 * this.wall;
    const depths = [0.5 * inwards, -0.5 * outwards].filter(depth => depth);
    return this.open.filter(isFlatFace).flatMap(face => {
      const below = scale(planeOfFace(face).n, -1);
      const points = pointsWithin(face, 3).flatMap(p => depths.map(depth => add(p, scale(below, depth))));
      return points.flatMap(p => {
        const place = this.placeAt(p);
        return place && !place.filled && !isAtRim(p) ? place : [];
      });
    });
  }

  /** Whether a point lies where the sides of the wall, gone on with, would meet. */
  private isInCorner(p: Vec3): boolean {
    const { whole, fine } = this;
    this.corners ??= spikesOf(this.solid, this.faces, this.reach.inwards > 0, p => whole.has(p), 4 * fine);
    const depth = 1.1 * this.reachAt(p);
    return this.corners.some(
      ([edge, sides]) =>
        sides.every(face => isUnder(face, p, depth)) &&
        distanceTo(edge, p) < 5 * this.wall &&
        this.facesPast(edge, p).every(face => isUnder(face, p, depth)),
    );
  }

  /** Beyond the end of an edge, the other faces there bound the corner too. */
  private facesPast(edge: KernelShape, p: Vec3): KernelShape[] {
    const foot = nearestTo(edge, p).a;
    const end = partsOf(edge, 'vertex').find(corner => dist(placeOfVertex(corner), foot) < 1e-6);
    return end ? this.faces.filter(face => partsOf(face, 'vertex').includes(end)) : [];
  }

  /** A side of the wall far from all that it should lie beside: it stops up a neck, or cuts a cavity short. */
  private isAstray(face: KernelShape): boolean {
    const far = 3 * this.wall + this.fine;
    return !this.old.has(face) && pointsWithin(face).some(p => !this.kept.isNear(p, far));
  }

  /** Just within the wall behind the middle of each face: behind a shallow flat the kernel leaves that of the round beside it. */
  private pointsWithinWall(): Vec3[] {
    const { inwards } = this.reach;
    return this.faces.flatMap(face =>
      pointsWithin(face).flatMap(p => {
        const deep = add(p, scale(normalAt(face, p), -0.96 * inwards));
        return this.whole.has(deep) && !this.mouth.isNear(deep, 1.5 * inwards) ? [deep] : [];
      }),
    );
  }
}

const isUnder = (face: KernelShape, p: Vec3, depth: number): boolean =>
  surfaceType(face) === 'BSPLINE_SURFACE' || heightOver(face, p) < depth;

/** Edges at which the wall behind a leaning face reaches far under an opening before it comes to its plane. */
const leaningRims = (
  solid: KernelShape,
  kept: readonly KernelShape[],
  open: readonly KernelShape[],
): KernelShape[] =>
  [...facesByEdge(solid)].flatMap(([edge, faces]) => {
    const [side, mouth] = [kept, open].map(group => faces.find(face => group.includes(face)));
    if (!side || !mouth) return [];
    const slope = turnAt(edge, 0.5, [side, mouth]);
    return slope > 0.3 && slope < 0.9999 ? edge : [];
  });
