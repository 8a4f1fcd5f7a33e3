// A sketch as objects of the view, standing on its plane: finished ones in the model, and the one
// being edited. Objects carry tags, by which a click finds out what it hit.
import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Group,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  ShapeUtils,
  Vector2,
} from 'three';
import type { SketchDrawOptions } from '../../../app/display/sketches';
import { arrange } from '../../../engine/arrange';
import type { PlaneFrame, SketchFeature } from '../../../engine/kernel/types';
import type { SketchRegion } from '../../../engine/sketchcore';
import { isDimension } from '../dimensions/kinds';
import type { Pens } from '../sketch-editor';
import { planeMatrix } from '../snap/hits';
import { C } from '../colours';
import { dimGeom, dimText } from './dim-geometry';
import { curveLines, lineGeometry } from './curves';
import { casing, dimSprite, fatLine, fatLines, mat } from './lines';

export type Drawn = Pick<SketchFeature, 'id' | 'entities' | 'constraints'>;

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
    const opacity = (i: number) => (highlight ? (highlight.includes(i) ? 0.55 : 0.12) : 0.14);
    const regions = options.regions ?? arrange(sketch.entities).regions;
    for (const area of fills(regions, sketch.id, opacity)) group.add(area);
  }
  const onBody = s.A.result.bodies.length > 0;
  for (const e of sketch.entities) {
    if ((e.cons && options.hideCons) || (e.proj && options.hideProj)) continue;
    const look = mat(s, e.cons ? C.cons : e.proj ? C.proj : C.done, onBody ? 2 : 1.4, !!e.cons);
    for (const geometry of curveLines(e).map(pts => lineGeometry(pts))) {
      group.add(tagged(fatLine(geometry, look), { ent: e.id, sk: sketch.id }));
      if (onBody) group.add(casing(s, geometry));
    }
  }
  for (const part of options.showDims ? dimensions(s, sketch) : []) group.add(part);
  return group;
}

const tagged = <T extends Object3D>(object: T, tags: object): T => {
  Object.assign(object.userData, tags);
  return object;
};

function areaGeometry({ outer, holes }: SketchRegion): BufferGeometry {
  const rings = [outer, ...holes].map(({ pts }) => pts.map(([x, y]) => new Vector2(x, y)));
  const faces = ShapeUtils.triangulateShape(rings[0], rings.slice(1));
  const at = rings.flat().flatMap(({ x, y }) => [x, y, 0]);
  const made = new BufferGeometry().setIndex(faces.flat());
  return made.setAttribute('position', new BufferAttribute(new Float32Array(at), 3));
}

/** Profile areas, each tagged with its place in the list. */
export function fills(regions: SketchRegion[], sketch: string, opacity: (i: number) => number): Mesh[] {
  return regions.map((region, i) => {
    const material = new MeshBasicMaterial({
      color: C.profile,
      opacity: opacity(i),
      transparent: true,
      side: DoubleSide,
      depthWrite: false,
      polygonOffset: true,
      polygonOffsetFactor: -3,
      polygonOffsetUnits: -3,
    });
    return tagged(new Mesh(areaGeometry(region), material), {
      region: i,
      sk: sketch,
      area: region.outer.area,
    });
  });
}

function dimensions(s: Pens, { id, entities, constraints }: Drawn): Object3D[] {
  return (constraints ?? []).filter(isDimension).flatMap(dim => {
    const shape = dimGeom(dim, entities, s.v.pixelSize());
    if (!shape) return [];
    const text = tagged(dimSprite(dimText(dim)), { dimOf: dim.id, sk: id });
    text.position.set(...shape.label, 0);
    return [fatLines(s, shape.lines, C.dim, 1), text];
  });
}
