// The surroundings that light the render look, painted by rule: a sky in three colours and soft lamps.
import {
  DataTexture,
  EquirectangularReflectionMapping,
  FloatType,
  LinearFilter,
  LinearSRGBColorSpace,
} from 'three';
import type { Vec3 } from '../../base/vec';
import { dot, norm } from '../../base/vec';

const WIDTH = 256;
const HEIGHT = 128;
const WHITE: Vec3 = [1, 1, 1];

interface Lamp {
  /** Direction in the picture's own frame, with Y up. */
  dir: Vec3;
  power: number;
  colour?: Vec3;
  width?: number;
}
interface Preset {
  top: Vec3;
  horizon: Vec3;
  ground: Vec3;
  lamps: Lamp[];
}

const lamp = (dir: Vec3, power: number, colour?: Vec3, width?: number): Lamp => ({
  dir,
  power,
  colour,
  width,
});

const PRESETS: Record<string, Preset> = {
  Photobooth: {
    top: [0.95, 0.96, 0.98],
    horizon: [0.85, 0.86, 0.9],
    ground: [0.55, 0.56, 0.6],
    lamps: [lamp([0.3, 0.9, 0.35], 3.5), lamp([-0.6, 0.5, 0.3], 2.2), lamp([0.1, 0.3, -0.9], 1.6)],
  },
  'Grey Room': {
    top: [0.5, 0.5, 0.52],
    horizon: [0.42, 0.42, 0.44],
    ground: [0.25, 0.25, 0.26],
    lamps: [lamp([0, 0.95, 0], 4), lamp([0.7, 0.4, 0.5], 1.5)],
  },
  'Soft Light': {
    top: [0.9, 0.9, 0.92],
    horizon: [0.75, 0.75, 0.78],
    ground: [0.4, 0.4, 0.42],
    lamps: [lamp([0, 0.8, 0.6], 1.8), lamp([0, 0.8, -0.6], 1.8)],
  },
  'Warm Light': {
    top: [0.85, 0.75, 0.6],
    horizon: [0.7, 0.55, 0.4],
    ground: [0.3, 0.22, 0.15],
    lamps: [lamp([0.5, 0.7, 0.5], 3.5, [1, 0.85, 0.6])],
  },
  'Cool Light': {
    top: [0.6, 0.7, 0.9],
    horizon: [0.45, 0.55, 0.75],
    ground: [0.2, 0.22, 0.3],
    lamps: [lamp([-0.5, 0.7, 0.5], 3.5, [0.7, 0.85, 1])],
  },
  'Rim Highlights': {
    top: [0.12, 0.12, 0.14],
    horizon: [0.08, 0.08, 0.1],
    ground: [0.03, 0.03, 0.04],
    lamps: [lamp([-0.8, 0.5, -0.3], 5), lamp([0.8, 0.5, -0.3], 5), lamp([0, 0.2, -1], 2)],
  },
  'Sharp Highlights': {
    top: [0.2, 0.2, 0.22],
    horizon: [0.14, 0.14, 0.16],
    ground: [0.06, 0.06, 0.07],
    lamps: [lamp([0.4, 0.9, 0.2], 9, WHITE, 0.04), lamp([-0.7, 0.3, 0.6], 3, WHITE, 0.08)],
  },
  'Tranquil Blue': {
    top: [0.25, 0.45, 0.8],
    horizon: [0.6, 0.75, 0.95],
    ground: [0.35, 0.3, 0.25],
    lamps: [lamp([0.4, 0.8, 0.4], 5)],
  },
  Plaza: {
    top: [0.3, 0.5, 0.85],
    horizon: [0.8, 0.85, 0.9],
    ground: [0.45, 0.42, 0.38],
    lamps: [lamp([0.5, 0.75, -0.4], 8, [1, 0.97, 0.9], 0.05)],
  },
  'Dry Lake Bed': {
    top: [0.45, 0.6, 0.85],
    horizon: [0.9, 0.85, 0.75],
    ground: [0.7, 0.6, 0.45],
    lamps: [lamp([-0.4, 0.7, 0.6], 9, [1, 0.95, 0.85], 0.05)],
  },
  Field: {
    top: [0.4, 0.6, 0.9],
    horizon: [0.75, 0.8, 0.85],
    ground: [0.3, 0.45, 0.2],
    lamps: [lamp([0.3, 0.8, 0.5], 7, [1, 0.98, 0.9], 0.05)],
  },
  Snowfield: {
    top: [0.7, 0.8, 0.95],
    horizon: [0.92, 0.94, 0.97],
    ground: [0.95, 0.96, 0.98],
    lamps: [lamp([0.2, 0.7, 0.7], 5, WHITE, 0.08)],
  },
  'Old Warehouse': {
    top: [0.35, 0.3, 0.25],
    horizon: [0.3, 0.26, 0.22],
    ground: [0.15, 0.13, 0.11],
    lamps: [lamp([0.6, 0.9, 0.2], 6, [1, 0.9, 0.75], 0.06), lamp([-0.5, 0.6, -0.6], 1.5)],
  },
  'Infinity Pool': {
    top: [0.2, 0.4, 0.75],
    horizon: [0.55, 0.75, 0.9],
    ground: [0.1, 0.35, 0.5],
    lamps: [lamp([0.3, 0.8, 0.5], 6)],
  },
  Nordic: {
    top: [0.35, 0.45, 0.6],
    horizon: [0.6, 0.66, 0.72],
    ground: [0.25, 0.28, 0.3],
    lamps: [lamp([0.8, 0.35, 0.4], 4, [0.95, 0.97, 1], 0.1)],
  },
  'Sunset Sky': {
    top: [0.2, 0.25, 0.5],
    horizon: [1, 0.55, 0.3],
    ground: [0.2, 0.15, 0.15],
    lamps: [lamp([0.9, 0.15, 0.3], 9, [1, 0.6, 0.3], 0.08)],
  },
};

/** Linear red, green, blue and alpha, row by row from straight up to straight down. */
export function paintEnvironment(name: string, lit = true): Float32Array {
  const { top, horizon, ground, lamps } = Object.hasOwn(PRESETS, name) ? PRESETS[name] : PRESETS.Photobooth;
  const lights = (lit ? lamps : []).map(l => ({
    ...l,
    dir: norm(l.dir),
    colour: l.colour ?? WHITE,
    width: l.width ?? 0.12,
  }));
  const data = new Float32Array(WIDTH * HEIGHT * 4).fill(1);
  for (let y = 0; y < HEIGHT; y++) {
    const e = (0.5 - y / (HEIGHT - 1)) * Math.PI;
    const up = Math.sin(e);
    const pole = up >= 0 ? top : ground;
    const k = up >= 0 ? up ** 0.6 : (-up) ** 0.5;
    for (let x = 0; x < WIDTH; x++) {
      const a = (x / WIDTH - 0.5) * 2 * Math.PI;
      const d: Vec3 = [Math.cos(e) * Math.sin(a), up, Math.cos(e) * Math.cos(a)];
      const glow = lights.map(l => Math.exp(-(1 - Math.max(0, dot(d, l.dir))) / l.width) * l.power);
      for (let i = 0; i < 3; i++) {
        const sky = horizon[i] + (pole[i] - horizon[i]) * k;
        data[4 * (y * WIDTH + x) + i] = lights.reduce((sum, l, j) => sum + glow[j] * l.colour[i], sky);
      }
    }
  }
  return data;
}

/**
 * Light and dark upright panels all round, as a photographer sets them up: a shiny part shows its shape only by
 * what it mirrors. They light the part and are not seen behind it.
 */
export function addPanels(picture: Float32Array): void {
  for (let y = 0; y < HEIGHT; y++) {
    const up = Math.sin((0.5 - y / (HEIGHT - 1)) * Math.PI);
    const depth = (1 - up ** 4) * (up > 0 ? 1 - 0.7 * Math.sqrt(up) : 1);
    for (let x = 0; x < WIDTH; x++) {
      const a = (x / WIDTH) * 2 * Math.PI;
      const panel = Math.tanh(2.5 * (Math.sin(3 * a + 0.4) + 0.6 * Math.sin(7 * a + 2)));
      const light = 0.8 * (1 + 0.9 * depth * panel);
      for (let i = 0; i < 3; i++) picture[4 * (y * WIDTH + x) + i] *= light;
    }
  }
}

/** `lit` is false for the sky alone, without its lamps. */
export function environmentPicture(name: string, lit = true): DataTexture {
  const picture = new DataTexture(paintEnvironment(name, lit) as Float32Array<ArrayBuffer>, WIDTH, HEIGHT);
  picture.type = FloatType;
  picture.flipY = true; // the first row is the sky
  picture.mapping = EquirectangularReflectionMapping;
  picture.colorSpace = LinearSRGBColorSpace;
  picture.minFilter = picture.magFilter = LinearFilter;
  picture.needsUpdate = true;
  return picture;
}
