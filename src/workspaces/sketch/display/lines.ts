// Lines that keep their width in pixels, and the text of dimensions in the model view.
import {
  InstancedInterleavedBuffer,
  InterleavedBufferAttribute,
  type OrthographicCamera,
  AlwaysDepth,
  CanvasTexture,
  LessEqualDepth,
  SRGBColorSpace,
  Sprite,
  SpriteMaterial,
} from 'three';
import { Line2 } from 'three/addons/lines/Line2.js';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js';
import { C } from '../colours';
import { lineGeometry, type Points } from './curves';
import type { Pens } from '../sketch-editor';

/** One material for each look, shared by all lines and kept when a drawing goes. */
export function mat(s: Pens, colour: string, width = 2, dashed = false): LineMaterial {
  const key = `${colour} ${width} ${dashed}`;
  let made = s.mats.get(key);
  if (!made) {
    made = new LineMaterial({
      color: colour as unknown as number,
      linewidth: width,
      dashed,
      // Lines on a face would sink into it here and there.
      polygonOffset: true,
      polygonOffsetFactor: -4,
      polygonOffsetUnits: -4,
    });
    made.dashSize = width <= 1 ? 2.5 : 7;
    made.gapSize = width <= 1 ? 3 : 5;
    made.userData.keep = true;
    s.mats.set(key, made);
  }
  // While a sketch is edited, the body made from it does not hide it, nor do that body's edges.
  const editing = s.A.mode === 'sketch';
  made.depthFunc = editing ? AlwaysDepth : LessEqualDepth;
  made.transparent = editing;
  if (dashed) made.dashScale = 1 / s.v.pixelSize();
  return made;
}

/** Dashes keep their length on the screen while the view zooms. */
export function scaleDashes(s: Pens): void {
  for (const material of s.mats.values()) if (material.dashed) material.dashScale = 1 / s.v.pixelSize();
}

export function fat(s: Pens, pts: Points, colour: string, width = 2, dashed = false): Line2 {
  const line = new Line2(lineGeometry(pts), mat(s, colour, width, dashed));
  if (dashed) line.computeLineDistances();
  line.renderOrder = 5;
  return line;
}

/** Polylines of one look as a single object: thousands of objects would take the view seconds to draw. */
export function joined(lines: Points[], material: LineMaterial): LineSegments2 {
  const count = lines.reduce((sum, pts) => sum + pts.length - 1, 0);
  const [ends, along] = [new Float32Array(6 * count), new Float32Array(2 * count)];
  let piece = 0;
  for (const pts of lines)
    for (let i = 1; i < pts.length; i++, piece++) {
      const [p, q] = [pts[i - 1], pts[i]];
      const [pz, qz] = [p[2] ?? 0, q[2] ?? 0];
      ends.set([p[0], p[1], pz, q[0], q[1], qz], 6 * piece);
      if (!material.dashed) continue;
      // Dashes begin anew with each line, so that a mark on top of one has its gaps in the same places.
      const from = i > 1 ? along[2 * piece - 1] : 0;
      along.set([from, from + Math.hypot(q[0] - p[0], q[1] - p[1], qz - pz)], 2 * piece);
    }
  const geometry = new LineSegmentsGeometry().setPositions(ends);
  if (material.dashed) {
    const distances = new InstancedInterleavedBuffer(along, 2, 1);
    geometry.setAttribute('instanceDistanceStart', new InterleavedBufferAttribute(distances, 1, 0));
    geometry.setAttribute('instanceDistanceEnd', new InterleavedBufferAttribute(distances, 1, 1));
  }
  const made = new LineSegments2(geometry, material);
  made.visible = count > 0;
  made.renderOrder = 5;
  return made;
}

/** A rim under lines that lie on a body. It is never picked. */
export function casing(s: Pens, lines: Points[]): LineSegments2 {
  const material = mat(s, C.casing, 5);
  material.depthWrite = false;
  const made = joined(lines, material);
  made.renderOrder -= 1;
  made.raycast = () => undefined;
  return made;
}

/** The same lines where a part hides them. They are never picked. */
export function throughParts(s: Pens, lines: Points[]): LineSegments2 {
  const material = mat(s, C.done, 1.2);
  material.depthFunc = AlwaysDepth;
  material.transparent = true;
  material.opacity = 0.6;
  const made = joined(lines, material);
  made.raycast = () => undefined;
  return made;
}

/** Many short polylines of one look as a single object. */
export const fatLines = (s: Pens, lines: Points[], colour: string, width: number): LineSegments2 =>
  joined(lines, mat(s, colour, width));

const SPRITE = 0.032;

/** A label that faces the viewer and keeps its size on the screen. */
export function dimSprite(text: string): Sprite {
  const canvas = document.createElement('canvas');
  const font = '28px sans-serif';
  let pen = canvas.getContext('2d')!;
  pen.font = font;
  canvas.width = Math.ceil(pen.measureText(text).width) + 16;
  canvas.height = 40;
  pen = canvas.getContext('2d')!;
  pen.fillStyle = 'rgba(30, 34, 40, 0.78)';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.fillStyle = '#fff';
  pen.font = font;
  pen.textBaseline = 'middle';
  pen.fillText(text, 8, 21);
  const map = new CanvasTexture(canvas);
  map.colorSpace = SRGBColorSpace;
  const material = new SpriteMaterial({ map, depthTest: false, sizeAttenuation: false });
  material.addEventListener('dispose', () => map.dispose());
  const sprite = new Sprite(material);
  const aspect = canvas.width / canvas.height;
  sprite.scale.set(SPRITE * aspect, SPRITE, 1);
  sprite.renderOrder = 30;
  // Without perspective the size is taken as millimetres.
  sprite.onBeforeRender = (_renderer, _scene, camera) => {
    const { isOrthographicCamera, top, bottom, zoom } = camera as OrthographicCamera;
    const size = SPRITE * (isOrthographicCamera ? (top - bottom) / zoom / 0.63 : 1);
    sprite.scale.set(size * aspect, size, 1);
    sprite.updateMatrixWorld();
  };
  return sprite;
}
