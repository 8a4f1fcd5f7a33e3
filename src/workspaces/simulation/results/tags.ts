// A dot on the result with a label beside it, both of one size on the screen.
import {
  CanvasTexture,
  Group,
  Mesh,
  MeshBasicMaterial,
  SphereGeometry,
  Sprite,
  SpriteMaterial,
  SRGBColorSpace,
} from 'three';
import { keepOnScreen } from '../../../app/display/datums';
import { A } from '../../../app/state';
import type { Vec3 } from '../../../base/vec';

const HEIGHT = 64;
const FONT = 'bold 26px "IBM Plex Sans", sans-serif';
/** Pixels of the screen for each one of the picture. */
const SHOWN = 42.5 / HEIGHT;

function picture(text: string, colour: string): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  const pen = canvas.getContext('2d')!;
  pen.font = FONT;
  [canvas.width, canvas.height] = [Math.max(96, pen.measureText(text).width + 34), HEIGHT];
  pen.fillStyle = 'rgba(20,24,30,.85)';
  pen.fillRect(0, 0, canvas.width, HEIGHT);
  pen.fillStyle = colour;
  pen.fillRect(0, 0, 8, HEIGHT);
  [pen.font, pen.fillStyle] = [FONT, '#fff'];
  pen.fillText(text, 18, 42);
  return canvas;
}

export function simTag(point: Vec3, text: string, colour: string, size = 1): Group {
  const canvas = picture(text, colour);
  const map = new CanvasTexture(canvas);
  map.colorSpace = SRGBColorSpace;
  const label = new Sprite(new SpriteMaterial({ map, depthTest: false }));
  label.material.addEventListener('dispose', () => map.dispose());
  label.center.set(-0.06, -0.25);
  label.userData.sharedGeo = true;
  label.onBeforeRender = () => {
    const pixel = SHOWN * size * A.viewer.pixelSize();
    label.scale.set(canvas.width * pixel, HEIGHT * pixel, 1);
    label.updateMatrixWorld();
  };
  const dot = new Mesh(
    new SphereGeometry(1, 16, 12),
    new MeshBasicMaterial({ color: colour, depthTest: false, transparent: true }),
  );
  keepOnScreen(dot, 5);
  [dot.renderOrder, label.renderOrder] = [998, 999];
  const tag = new Group().add(dot, label);
  tag.position.set(...point);
  return tag;
}
