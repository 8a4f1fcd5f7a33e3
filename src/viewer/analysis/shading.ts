// What a body wears in place of its own material: a colour for each triangle, else the last analysis shading
// that covers it. Both belong to the view, so that they outlast the bodies of one rebuild.
import {
  BufferAttribute,
  type BufferGeometry,
  Color,
  DoubleSide,
  FrontSide,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  type Plane,
  SRGBColorSpace,
} from 'three';
import type { Vec3 } from '../../base/vec';
import type { DisplayedBody } from '../types';

/** Bodies, and what they wear. */
export interface Shaded {
  bodies: DisplayedBody[];
  shadings: Shading[];
  /** From the triangles of a body to their coloured copy. */
  painted: Map<BufferGeometry, BufferGeometry>;
  clipPlanes: Plane[];
  requestRender(): void;
}

export interface Shading {
  tag: 'zebra' | 'draft' | 'curv';
  mat: Material;
  /** The bodies that it covers; none means all. */
  keys?: string[];
}

export const covers = (keys: string[] | undefined, key: string): boolean =>
  !keys?.length || keys.includes(key);

/** Puts a shading in place of the one of its tag, and over the others; without a material that one only goes. */
export function setShading(v: Shaded, tag: Shading['tag'], mat: Material | null, keys?: string[]): void {
  v.shadings.find(old => old.tag === tag)?.mat.dispose();
  v.shadings = [...v.shadings.filter(old => old.tag !== tag), ...(mat ? [{ tag, mat, keys }] : [])];
  dressAll(v);
}

/** Red, green and blue from 0 to 1 for each triangle of a body. */
export interface Paint {
  geometry: BufferGeometry;
  colourOf(triangle: number): Vec3;
}

/** An empty list takes the paint away. A body that changes loses its own. */
export function setPaint(v: Shaded, paints: Paint[]): void {
  for (const coloured of v.painted.values()) coloured.dispose();
  v.painted = new Map(paints.map(paint => [paint.geometry, colouredCopy(paint)]));
  dressAll(v);
}

function colouredCopy({ geometry, colourOf }: Paint): BufferGeometry {
  const copy = geometry.toNonIndexed();
  const colours = new Float32Array(3 * copy.getAttribute('position').count);
  const colour = new Color();
  for (let t = 0; 9 * t < colours.length; t++) {
    colour.setRGB(...colourOf(t), SRGBColorSpace);
    for (let corner = 0; corner < 3; corner++) colour.toArray(colours, 9 * t + 3 * corner);
  }
  return copy.setAttribute('color', new BufferAttribute(colours, 3));
}

const PAINT = new MeshLambertMaterial({
  vertexColors: true,
  polygonOffset: true,
  polygonOffsetFactor: 1,
  polygonOffsetUnits: 1,
});
/** A painted body is not drawn itself, and can still be picked. */
const UNSEEN = new MeshBasicMaterial({ visible: false, side: DoubleSide });

export function dressAll(v: Shaded): void {
  for (const material of [PAINT, ...v.shadings.map(({ mat }) => mat)]) {
    material.clippingPlanes = v.clipPlanes;
    // Inner faces would hide the caps of a section.
    material.side = v.clipPlanes.length ? FrontSide : DoubleSide;
    material.needsUpdate = true;
  }
  for (const body of v.bodies) dress(v, body);
  v.requestRender();
}

export function dress(v: Shaded, body: DisplayedBody): void {
  const coloured = v.painted.get(body.mesh.geometry);
  const shading = v.shadings.findLast(({ keys }) => covers(keys, body.key));
  body.mesh.material = coloured ? UNSEEN : (shading?.mat ?? body._mat);
  body._paint?.removeFromParent();
  body._paint = coloured && Object.assign(new Mesh(coloured, PAINT), { raycast: () => undefined });
  if (body._paint) body.mesh.add(body._paint);
}
