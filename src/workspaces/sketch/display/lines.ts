// Lines that keep their width in pixels, and the text of dimensions in the model view.
import {
  type OrthographicCamera,
  AlwaysDepth,
  CanvasTexture,
  LessEqualDepth,
  SRGBColorSpace,
  Sprite,
  SpriteMaterial,
} from 'three';
import { Line2 } from 'three/addons/lines/Line2.js';
import type { LineGeometry } from 'three/addons/lines/LineGeometry.js';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js';
import { C } from '../colours';
import { lineGeometry, type Points, spread } from './curves';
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

export function fat(s: Pens, pts: Points, colour: string, width = 2, dashed = false, z = 0): Line2 {
  return fatLine(lineGeometry(pts, z), mat(s, colour, width, dashed));
}

export function fatLine(geometry: LineGeometry, material: LineMaterial): Line2 {
  const line = new Line2(geometry, material);
  if (material.dashed && !geometry.attributes.instanceDistanceStart) line.computeLineDistances();
  line.renderOrder = 5;
  return line;
}

/** A rim under a line that lies on a body. It is never picked. */
export function casing(s: Pens, geometry: LineGeometry): Line2 {
  const material = mat(s, C.casing, 5);
  material.depthWrite = false;
  const line = fatLine(geometry, material);
  line.renderOrder -= 1;
  line.raycast = () => undefined;
  line.userData.sharedGeo = true;
  return line;
}

/** Many short polylines of one look as a single object. */
export function fatLines(s: Pens, lines: Points[], colour: string, width: number): LineSegments2 {
  const ends = lines.flatMap(pts => pts.slice(1).flatMap((p, i) => spread([pts[i], p], 0)));
  const made = new LineSegments2(new LineSegmentsGeometry().setPositions(ends), mat(s, colour, width));
  made.renderOrder = 5;
  return made;
}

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
