// Still images of any size, drawn with the view's own renderer. The view is put back before the picture is
// compressed, so no frame is ever drawn in the still's size, and also when drawing fails.
import { Box3, type Group, type Object3D, Vector3 } from 'three';
import { freshCam, type Model, modelBox, type Sight } from '../cameras';
import { placeKeyLight } from '../frame';
import { drawScene, type Studio } from './look';

interface Photographed extends Studio, Sight, Model {
  readonly renderer: Studio['renderer'];
  readonly camera: Sight['camera'];
  readonly overlay: Group;
  readonly planeGroup: Group;
  readonly manipGroup: Group;
  readonly paneSize: [number, number];
}

export interface StillOptions {
  ssaa?: number;
  transparent?: boolean;
  format?: string;
  hideHelpers?: boolean;
  /** The model fills the picture, seen as it is now. */
  close?: boolean;
}

/** Larger pictures are drawn in tiles: a drawing surface beyond this is cut off or refused by many a card. */
const LARGEST = 4096;
const MARGIN = 1.2;

export async function renderImage(
  v: Photographed,
  width: number,
  height: number,
  options: StillOptions = {},
): Promise<Blob> {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  drawStill(v, canvas, options);
  const type = options.format === 'jpg' ? 'image/jpeg' : 'image/png';
  const blob = await new Promise<Blob | null>(done => canvas.toBlob(done, type, 0.95));
  if (!blob) throw new Error(`A picture of ${width} × ${height} pixels is too large. Choose a smaller size.`);
  return blob;
}

export function drawStill(v: Photographed, canvas: HTMLCanvasElement, options: StillOptions): void {
  const { renderer, camera, scene } = v;
  const ssaa = options.ssaa || 1;
  const ratio = renderer.getPixelRatio();
  const { aspect } = camera;
  const { background } = scene;
  const helpers = [v.sketchGroup, v.overlay, v.planeGroup, v.manipGroup];
  const hidden = [v.grid, ...(options.hideHelpers === false ? [] : helpers)].filter(
    (group): group is NonNullable<typeof group> => !!group?.visible,
  );
  try {
    for (const group of hidden) (group as Object3D).visible = false;
    if (options.transparent) scene.background = null;
    camera.aspect = canvas.width / canvas.height;
    camera.updateProjectionMatrix();
    placeKeyLight(v);
    const cam = freshCam(v);
    if (options.close) moveClose(v, cam, canvas);
    drawTiles(v, cam, canvas, ssaa);
  } finally {
    for (const group of hidden) (group as Object3D).visible = true;
    scene.background = background;
    for (const cam of [camera, v.ortho]) cam.clearViewOffset();
    camera.aspect = aspect;
    camera.updateProjectionMatrix();
    const [w, h] = v.paneSize;
    if (w && h) renderer.setDrawingBufferSize(w, h, ratio);
    else renderer.setPixelRatio(ratio);
    v.requestRender();
  }
}

/** Of the whole picture only the part around the model is drawn, unless that reaches beyond it. */
function moveClose(v: Model, cam: Sight['cam'], { width, height }: HTMLCanvasElement): void {
  const box = modelBox(v);
  if (box.isEmpty()) return;
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].map(i =>
    new Vector3(
      ...(['x', 'y', 'z'] as const).map((axis, k) => (i & (1 << k) ? box.max : box.min)[axis]),
    ).project(cam),
  );
  const seen = new Box3().setFromPoints(corners);
  const size = seen.getSize(new Vector3());
  const share = (MARGIN * Math.max(size.x, size.y)) / 2;
  if (!(share > 0 && share < 1)) return;
  const { x, y } = seen.getCenter(new Vector3());
  const [w, h] = [width / share, height / share];
  cam.setViewOffset(w, h, ((1 + x) * w - width) / 2, ((1 - y) * h - height) / 2, width, height);
}

/**
 * Draws a small picture in a corner of the view's own buffer, and answers whether there is room. Without a graphics
 * card, giving the buffer another size and its own again takes far longer than drawing.
 */
function drawInView(v: Photographed, cam: Sight['cam'], canvas: HTMLCanvasElement, ssaa: number): boolean {
  const { renderer } = v;
  const [buffer, { width, height }] = [renderer.domElement, canvas];
  const [w, h] = [width * ssaa, height * ssaa];
  if (w > buffer.width || h > buffer.height) return false;
  renderer.setDrawingBufferSize(buffer.width / ssaa, buffer.height / ssaa, ssaa);
  renderer.setViewport(0, 0, width, height);
  drawScene(v, renderer, cam);
  canvas.getContext('2d')!.drawImage(buffer, 0, buffer.height - h, w, h, 0, 0, width, height);
  return true;
}

function drawTiles(v: Photographed, cam: Sight['cam'], canvas: HTMLCanvasElement, ssaa: number): void {
  const { width, height } = canvas;
  const g = canvas.getContext('2d');
  if (!g) throw new Error(`A picture of ${width} × ${height} pixels is too large. Choose a smaller size.`);
  g.imageSmoothingQuality = 'high';
  if (drawInView(v, cam, canvas, ssaa)) return;
  const side = (length: number) => Math.ceil(length / Math.ceil((length * ssaa) / LARGEST));
  const w = side(width);
  const h = side(height);
  // In this order: the whole view at the still's sharpness takes seconds to make without a graphics card.
  v.renderer.setSize(w, h, false);
  v.renderer.setPixelRatio(ssaa);
  for (let y = 0; y < height; y += h) {
    for (let x = 0; x < width; x += w) {
      if (w < width || h < height) cam.setViewOffset(width, height, x, y, w, h);
      drawScene(v, v.renderer, cam);
      g.drawImage(v.renderer.domElement, x, y, w, h);
    }
  }
}
