// The form in the 3D view: its smooth surface, its cage over that, and what is selected over both.
import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  type Group,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type Object3D,
} from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js';
import { dots } from '../../app/display/dots';
import { clearGroup } from '../../app/display/groups';
import type { Vec3 } from '../../base/vec';
import { cageEdges, type FormCage, faceCenter, sidesOf } from '../../engine/form/cage';
import { cageToTriangles } from '../../engine/form/subdivide';
import { cornersOf, type FormSelItem, indicesOf, keysOf, sameElement } from './selection';

/**
 * Draws in two passes, so that moving the pointer doesn't subdivide the surface again. `drawForm`
 * empties the group and rebuilds surface, cage and previews; `drawSelection` replaces just the
 * objects tagged as overlay. As the first pass clears the marks too, the second has to follow it
 * when both share a group. Render orders 15 to 20 stack cage, creases, dots, faces, edges and
 * vertices.
 */
export type DisplayMode = 'box' | 'frame' | 'smooth';

/** Subdivision steps of the surface on show. */
export const LEVELS = 2;

const SURFACE = 0xc8cdd6;
const POLYGONS = 0x7fb4ff;
const CAGE = 0xf2c94c;
const ORANGE = 0xff8a3d;
const FROZEN = 0x3d8bff;
const SELECTED = 0x2f8fff;
const HOVERED = 0x7cc0ff;
/**
 * Without a depth test these objects show even behind the surface, so their render order decides
 * which one is on top. Being transparent puts them after the opaque surface.
 */
const OVER_ALL = { depthTest: false, depthWrite: false, transparent: true };

/**
 * With 0 levels this gives the cage's own polygons as triangles. It sets positions and an index
 * but no normals, so a lit material needs them added.
 */
export function surfaceOf(cage: FormCage, levels: number): BufferGeometry {
  const { pos, idx } = cageToTriangles(cage, levels);
  return new BufferGeometry()
    .setAttribute('position', new BufferAttribute(pos, 3))
    .setIndex(new BufferAttribute(idx, 1));
}

/**
 * Has no index: each two points make a line or each three a triangle, depending on the object that
 * uses them.
 */
const geometryOf = (points: Vec3[]): BufferGeometry =>
  new BufferGeometry().setAttribute('position', new BufferAttribute(new Float32Array(points.flat()), 3));

/**
 * Changes the object it is given and returns that same one.
 */
const ordered = <T extends Object3D>(object: T, renderOrder: number): T =>
  Object.assign(object, { renderOrder });

/**
 * Two positions per edge key, one after the other, which is the pairing that line segments expect.
 */
const endsOf = (cage: FormCage, keys: Iterable<string>): Vec3[] =>
  [...keys].flatMap(id => cornersOf(cage, { kind: 'e', id })).map(v => cage.verts[v]);

const lines = (cage: FormCage, keys: Iterable<string>, color: number, order: number) =>
  ordered(
    new LineSegments(
      geometryOf(endsOf(cage, keys)),
      new LineBasicMaterial({ color, opacity: 0.9, ...OVER_ALL }),
    ),
    order,
  );

/**
 * Skips ids that the cage has no vertex for, since a position of undefined couldn't be drawn.
 */
const vertexDots = (cage: FormCage, ids: Iterable<number>, color: number, size: number, order: number) =>
  dots(
    [...ids].flatMap(v => (cage.verts[v] ? { p: cage.verts[v] } : [])),
    color,
    size,
    order,
  );

export interface FormLook {
  display: DisplayMode;
  /**
   * Shows the cage lines and dots even in smooth mode.
   */
  edgePreview: boolean;
  /** A primitive that is about to be added. */
  previewCage: FormCage | null;
}

/** Answers the smooth surface, unless the mode hides it. */
export function drawForm(group: Group, cage: FormCage, look: FormLook): BufferGeometry | null {
  const { display, edgePreview, previewCage } = look;
  clearGroup(group);
  // Null in box mode, which both selects the flat polygons below and becomes the answer.
  const smooth = display === 'box' ? null : surfaceOf(cage, LEVELS);
  group.add(smooth ? litSurface(smooth) : glassyPolygons(cage));
  // Creased edges are drawn twice: orange at order 16 covers the yellow of order 15.
  if (display !== 'smooth' || edgePreview)
    group.add(
      lines(cage, cageEdges(cage).keys(), CAGE, 15),
      lines(cage, cage.creases, ORANGE, 16),
      vertexDots(cage, cage.verts.keys(), CAGE, 6, 17),
    );
  // Larger than the ordinary dots, 12 against 6, and one order later, so they cover them.
  if (cage.frozen?.length) group.add(vertexDots(cage, cage.frozen, FROZEN, 12, 18));
  if (previewCage) group.add(lines(previewCage, cageEdges(previewCage).keys(), ORANGE, 16));
  return smooth;
}

function litSurface(geometry: BufferGeometry): Mesh {
  // Triangles share vertices through the index, so the normals are averaged across them and the
  // shading comes out smooth.
  geometry.computeVertexNormals();
  const behindLines = { polygonOffset: true, polygonOffsetFactor: 1, polygonOffsetUnits: 1 };
  const look = { color: SURFACE, metalness: 0.05, roughness: 0.6, side: DoubleSide };
  return new Mesh(geometry, new MeshStandardMaterial({ ...look, ...behindLines }));
}

/**
 * Writes no depth, so the faces at the back still show through those in front. The basic material
 * is unlit and needs no normals.
 */
function glassyPolygons(cage: FormCage): Mesh {
  const look = { color: POLYGONS, side: DoubleSide, transparent: true, opacity: 0.18, depthWrite: false };
  return new Mesh(surfaceOf(cage, 0), new MeshBasicMaterial(look));
}

/** Only these are drawn again while the pointer moves. */
export function drawSelection(group: Group, cage: FormCage, sel: FormSelItem[], hover: FormSelItem | null) {
  clearGroup(group, tags => tags.overlay);
  // An item that is already selected keeps the selection colour under the pointer.
  const hovered = hover && !sel.some(item => sameElement(item, hover)) ? [hover] : [];
  for (const mark of [...marks(cage, sel, SELECTED), ...marks(cage, hovered, HOVERED)]) {
    // The tag is how the next call finds this mark; without it old marks would pile up in the
    // group.
    mark.userData.overlay = true;
    group.add(mark);
  }
}

/**
 * Yields at most one object each for faces, edges and vertices, and none for a kind that has no
 * items.
 */
function* marks(cage: FormCage, items: FormSelItem[], color: number): Generator<Object3D> {
  // Each side of a face makes a triangle with the face's centre, so a quad gives 4 triangles, or
  // 12 points. An index without a face adds nothing.
  const fans = indicesOf(items, 'f').flatMap(f => {
    const face = cage.faces[f] ?? [];
    return sidesOf(face).flatMap(([a, b]) => [cage.verts[a], cage.verts[b], faceCenter(cage, face)]);
  });
  if (fans.length) {
    const material = new MeshBasicMaterial({ color, opacity: 0.45, side: DoubleSide, ...OVER_ALL });
    yield ordered(new Mesh(geometryOf(fans), material), 18);
  }
  const ends = endsOf(cage, keysOf(items));
  if (ends.length) {
    // Wide lines need this material, because WebGL generally draws basic lines one pixel wide
    // whatever width is asked for.
    const material = new LineMaterial({ color, linewidth: 4.4, ...OVER_ALL });
    yield ordered(new LineSegments2(new LineSegmentsGeometry().setPositions(ends.flat()), material), 19);
  }
  const vertices = indicesOf(items, 'v');
  if (vertices.length) yield vertexDots(cage, vertices, color, 10, 20);
}
