// A sketch as objects of the view, standing on its plane: finished ones in the model, and the one
// being edited. Objects carry tags, by which a click finds out what it hit.
import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Group,
  type Matrix4,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  Vector3,
} from 'three';
import { dots } from '../../../app/display/dots';
import type { SketchDrawOptions } from '../../../app/display/sketches';
import { groupBy } from '../../../base/maps';
import { fillRings } from '../../../base/triangulate';
import type { Vec2 } from '../../../base/vec';
import { arrange } from '../../../engine/arrange';
import type { PlaneFrame, SketchFeature } from '../../../engine/kernel/types';
import type { SketchEntity, SketchRegion } from '../../../engine/sketchcore';
import { isDimension } from '../dimensions/kinds';
import type { Pens } from '../sketch-editor';
import { planeMatrix } from '../snap/hits';
import { C, CONFLICT } from '../colours';
import { dimGeom, dimText } from './dim-geometry';
import { curveLines } from './curves';
import { casing, dimSprite, fatLines, joined, mat, throughParts } from './lines';

export type Drawn = Pick<SketchFeature, 'id' | 'entities' | 'constraints'>;

/**
 * The plane's matrix is written into the group directly, so matrixAutoUpdate has to be off:
 * three.js would otherwise rebuild the matrix from position, rotation and scale, and the sketch
 * would leave its plane.
 */
function planeGroup(plane: PlaneFrame): Group {
  const group = new Group();
  group.matrixAutoUpdate = false;
  group.matrix.copy(planeMatrix(plane));
  return group;
}

/** A finished sketch. */
export function buildSketchObject(
  s: Pens,
  sketch: Drawn,
  plane: PlaneFrame,
  options: SketchDrawOptions,
): Group {
  const group = planeGroup(plane);
  if (!options.hideProfile) {
    const { highlight } = options;
    // With highlight [1], area 1 gets 0.55 and the others 0.12; with no highlight each gets 0.14.
    // As fills makes one mesh for each opacity, this gives at most two meshes.
    const opacity = (i: number) => (highlight ? (highlight.includes(i) ? 0.55 : 0.12) : 0.14);
    const regions = options.regions ?? arrange(sketch.entities).regions;
    // The sizes stand in the order of regions, so the region number that pickProfile reads from a
    // triangle is also the index of its size.
    const tags = { sk: sketch.id, sizes: regions.map(({ outer }) => outer.area) };
    for (const made of fills(regions, opacity)) group.add(tagged(made, tags));
  }
  const onBody = s.A.result.bodies.length > 0;
  // The same list is drawn and handed to linesOnShow, so a curve left out here cannot be picked
  // either.
  const curves = sketch.entities.filter(
    e => e.t !== 'point' && !(e.cons && options.hideCons) && !(e.proj && options.hideProj),
  );
  // For equal looks mat returns the same material object, which lets the material itself serve as
  // the key of the grouping below.
  const lookOf = (e: SketchEntity) =>
    mat(s, e.cons ? C.cons : e.proj ? C.proj : C.done, onBody ? 2 : 1.4, !!e.cons);
  for (const [look, some] of groupBy(curves, lookOf)) {
    const lines = some.flatMap(curveLines);
    if (onBody) group.add(casing(s, lines));
    group.add(joined(lines, look));
    if (options.through) group.add(throughParts(s, lines));
  }
  // The group's own matrix is passed, not a copy, so that the closure notices when the group is
  // moved later.
  tagged(group, { lines: linesOnShow(sketch.id, curves, group.matrix) });
  if (options.looseEnds?.length) group.add(looseMarks(options.looseEnds));
  for (const part of options.showDims ? dimensions(s, sketch) : []) group.add(part);
  return group;
}

/** A line of a finished sketch where it is seen. */
export interface LineOnShow {
  entity: string;
  sketch: string;
  pts: Vector3[];
}

/** Made when the pointer first looks for one. */
function linesOnShow(sketch: string, curves: SketchEntity[], place: Matrix4): () => LineOnShow[] {
  let made: LineOnShow[] = [];
  let at: Matrix4 | undefined;
  const inPlace = (p: ArrayLike<number>) => new Vector3(p[0], p[1], p[2] ?? 0).applyMatrix4(place);
  return () => {
    // It goes along with a driven part.
    if (!at?.equals(place))
      made = curves.flatMap(e => curveLines(e).map(pts => ({ entity: e.id, sketch, pts: pts.map(inPlace) })));
    // A clone is needed because place is the live matrix: kept by reference it would equal itself
    // after each move, and the points would stay at the old place.
    at = place.clone();
    return made;
  };
}

/** Larger than a point, so that one in the middle leaves a ring. */
export const looseMarks = (ends: Vec2[]): Object3D =>
  dots(
    ends.map(p => ({ p })),
    CONFLICT,
    13,
    5,
  );

/**
 * Tags are merged into userData, so a mesh that fills has given its areas keeps them when sk and
 * sizes are added.
 */
const tagged = <T extends Object3D>(object: T, tags: object): T => {
  Object.assign(object.userData, tags);
  return object;
};

/** Profile areas, as one object for each opacity. Its tags tell for each triangle which area it is of. */
export function fills(regions: SketchRegion[], opacity: (i: number) => number): Mesh[] {
  // Grouping goes over indices into the full list, so a triangle still names its region by that
  // number when the regions are split over several meshes.
  const places = regions.map((_, i) => i);
  return [...groupBy(places, opacity)].map(([strength, some]) => {
    const rings = some.map(i => [regions[i].outer, ...regions[i].holes].map(({ pts }) => pts));
    const triangles = rings.map(fillRings);
    const at = new Float32Array(
      3 * rings.reduce((sum, of) => sum + of.reduce((n, pts) => n + pts.length, 0), 0),
    );
    const corners = new Uint32Array(triangles.reduce((sum, { length }) => sum + length, 0));
    const areas = new Uint32Array(corners.length / 3);
    let [point, corner] = [0, 0];
    some.forEach((area, i) => {
      // There is one entry for each triangle, which is three corners. If the first region is a
      // plain square, its two triangles fill entries 0 and 1, and the next region starts at corner
      // 6, which is entry 2.
      areas.fill(area, corner / 3, (corner + triangles[i].length) / 3);
      // The triangles count points from 0 within their own region, so they are shifted by the
      // points already written. This must come before the loop below, which moves point on; after
      // that square the shift is 4.
      for (const place of triangles[i]) corners[corner++] = point + place;
      for (const ring of rings[i])
        for (const [x, y] of ring) {
          // Points are written ring by ring, outer first, in the order in which fillRings got
          // them. The third number stays 0, which is the plane of the sketch.
          at[3 * point] = x;
          at[3 * point++ + 1] = y;
        }
    });
    const geometry = new BufferGeometry().setIndex(new BufferAttribute(corners, 1));
    geometry.setAttribute('position', new BufferAttribute(at, 3));
    const material = new MeshBasicMaterial({
      color: C.profile,
      opacity: strength,
      transparent: true,
      side: DoubleSide,
      forceSinglePass: true,
      depthWrite: false,
      polygonOffset: true,
      polygonOffsetFactor: -3,
      polygonOffsetUnits: -3,
    });
    return tagged(new Mesh(geometry, material), { areas });
  });
}

function dimensions(s: Pens, { id, entities, constraints }: Drawn): Object3D[] {
  return (constraints ?? []).filter(isDimension).flatMap(dim => {
    // The pixel size is taken once, when the sketch is built, so the lines of a dimension keep
    // that shape until the next build.
    const shape = dimGeom(dim, entities, s.v.pixelSize());
    if (!shape) return [];
    const text = tagged(dimSprite(dimText(dim)), { dimOf: dim.id, sk: id });
    text.position.set(...shape.label, 0);
    return [fatLines(s, shape.lines, C.dim, 1), text];
  });
}
