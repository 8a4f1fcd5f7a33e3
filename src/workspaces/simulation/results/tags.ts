// A dot on the result with a label beside it, both of one size on the screen. A label that would hide another one
// stands above it, and a line leads to its dot.
import {
  BufferGeometry,
  type Camera,
  CanvasTexture,
  Group,
  Line,
  LineBasicMaterial,
  Mesh,
  MeshBasicMaterial,
  SphereGeometry,
  Sprite,
  SpriteMaterial,
  SRGBColorSpace,
  Vector3,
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

/** Where a label begins beside and above its dot, as shares of its own size. */
const BESIDE = [0.06, 0.25];
const GAP = 2;

/** How far each label is raised, in its own heights: those lowest on the screen stay where they are. */
function raise(tags: Group[], camera: Camera): void {
  const pixel = A.viewer.pixelSize();
  const labels = tags.map(tag => {
    const dot = new Vector3().setFromMatrixPosition(tag.matrixWorld).applyMatrix4(camera.matrixWorldInverse);
    const { width, height }: { width: number; height: number } = tag.userData.label;
    const left = dot.x / pixel + BESIDE[0] * width;
    return { tag, left, right: left + width, low: dot.y / pixel + BESIDE[1] * height, height };
  });
  labels.sort((a, b) => a.low - b.low);
  for (const [i, label] of labels.entries()) {
    const from = label.low;
    const inTheWay = () =>
      labels
        .slice(0, i)
        .find(
          other =>
            other.left < label.right &&
            label.left < other.right &&
            other.low < label.low + label.height &&
            label.low < other.low + other.height,
        );
    for (let other = inTheWay(); other; other = inTheWay()) label.low = other.low + other.height + GAP;
    label.tag.userData.label.raised = (label.low - from) / label.height;
  }
}

/** Drawn before the labels, and so the first to know the camera of a frame. */
function leader(tag: Group, colour: string): Line {
  const ends = new BufferGeometry().setFromPoints([new Vector3(), new Vector3(0, 1, 0)]);
  const line = new Line(ends, new LineBasicMaterial({ color: colour, depthTest: false, transparent: true }));
  line.renderOrder = 997;
  line.frustumCulled = false;
  line.onBeforeRender = (_renderer, _scene, camera) => {
    const { label } = tag.userData;
    raise(tag.parent!.children.filter(({ userData }) => userData.label) as Group[], camera);
    const pixel = A.viewer.pixelSize();
    const [right, up] = [0, 1].map(column => new Vector3().setFromMatrixColumn(camera.matrixWorld, column));
    const reach = right
      .multiplyScalar(BESIDE[0] * label.width * pixel)
      .addScaledVector(up, (BESIDE[1] + label.raised) * label.height * pixel);
    const none = new Vector3();
    line.matrixWorld
      .makeBasis(none, label.raised ? reach : none, none)
      .setPosition(new Vector3().setFromMatrixPosition(tag.matrixWorld));
  };
  return line;
}

export function simTag(point: Vec3, text: string, colour: string, size = 1): Group {
  const canvas = picture(text, colour);
  const map = new CanvasTexture(canvas);
  map.colorSpace = SRGBColorSpace;
  const label = new Sprite(new SpriteMaterial({ map, depthTest: false }));
  label.material.addEventListener('dispose', () => map.dispose());
  label.userData.sharedGeo = true;
  label.onBeforeRender = () => {
    const pixel = SHOWN * size * A.viewer.pixelSize();
    label.center.set(-BESIDE[0], -BESIDE[1] - tag.userData.label.raised);
    label.scale.set(canvas.width * pixel, HEIGHT * pixel, 1);
    label.updateMatrixWorld();
  };
  const dot = new Mesh(
    new SphereGeometry(1, 16, 12),
    new MeshBasicMaterial({ color: colour, depthTest: false, transparent: true }),
  );
  keepOnScreen(dot, 5);
  [label.renderOrder, dot.renderOrder] = [998, 999];
  const tag = new Group();
  tag.userData.label = { width: canvas.width * SHOWN * size, height: HEIGHT * SHOWN * size, raised: 0 };
  tag.add(leader(tag, colour), dot, label);
  tag.position.set(...point);
  return tag;
}
