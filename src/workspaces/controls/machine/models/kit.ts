// What the models of machine parts are put together from. Millimetres, Y up; a position is the centre.
import {
  BoxGeometry,
  type BufferGeometry,
  CanvasTexture,
  CylinderGeometry,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Object3D,
  Sprite,
  SpriteMaterial,
  SRGBColorSpace,
} from 'three';
import { clamp } from '../../../../base/numbers';
import type { Vec3 } from '../../../../base/vec';
import type { MachineSheet } from '../../../../engine/controls';
import type { MachinePartState, MachineState, PartOf, PartType } from '../../../../engine/machine';

export const PAINT = {
  steel: '#8a929c',
  dark: '#39424f',
  orange: '#d97c22',
  blue: '#4b78b8',
  slate: '#4b535d',
  motorBlue: '#3d6aa8',
  black: '#22272e',
  glass: '#bfd4e6',
  water: '#2f8be0',
  green: '#3aa757',
  red: '#e5484d',
  amber: '#f0a020',
  display: '#3ddc76',
  warm: '#ffd9a8',
};

/** Makes a model show the state of its part. */
export type Update = (s: MachinePartState, machine: MachineState) => void;
export type Model<K extends PartType> = (kit: Kit, part: PartOf<K>, sheet: MachineSheet) => Update | void;

export const paint = (color: string, more: MeshStandardMaterialParameters = {}) =>
  new MeshStandardMaterial({ color, roughness: 0.75, metalness: 0.1, ...more });
export const metal = (metalness: number, roughness = 0.75, color = PAINT.steel) =>
  paint(color, { metalness, roughness });
export const unlit = (color: string, opacity = 1) =>
  new MeshBasicMaterial({ color, opacity, transparent: opacity < 1 });

/** A switch or valve: dark until it is made. */
export const light = (mesh: Mesh<BufferGeometry, MeshStandardMaterial>, on: unknown, colour = PAINT.green) =>
  mesh.material.color.set(on ? colour : PAINT.dark);

/** Spans an element of height 1 between two heights. */
export function stretch(element: Object3D, bottom: number, top: number): void {
  element.scale.y = Math.max(1, top - bottom);
  element.position.y = (bottom + top) / 2;
}

export function canvasTexture(w: number, h: number, draw: (pen: CanvasRenderingContext2D) => void) {
  const canvas = Object.assign(document.createElement('canvas'), { width: w, height: h });
  draw(canvas.getContext('2d')!);
  return Object.assign(new CanvasTexture(canvas), { colorSpace: SRGBColorSpace });
}

export const READOUT = 'rgba(13,17,23,.9)';
/** Pixels. */
const SMALLEST_LETTERS = 9.5;
let ruler: CanvasRenderingContext2D | undefined;

/** Words that face the camera and are never hidden by a part. */
export class Label extends Sprite {
  text = '';
  private colour = '';
  private canvasSize = [0, 0];

  constructor(
    private readonly size: number,
    private readonly ground: string,
  ) {
    super(new SpriteMaterial({ transparent: true, depthTest: false }));
    this.renderOrder = 10;
  }

  say(text: string, colour = '#e6ebf2'): this {
    if (text === this.text && colour === this.colour) return this;
    [this.text, this.colour] = [text, colour];
    const font = `bold ${this.size}px Arial`;
    ruler ??= document.createElement('canvas').getContext('2d')!;
    ruler.font = font;
    const [w, h] = [Math.min(4096, Math.ceil(ruler.measureText(text).width) + 28), this.size + 22];
    this.material.map?.dispose();
    this.material.map = canvasTexture(w, h, pen => {
      pen.fillStyle = this.ground;
      pen.roundRect(0, 0, w, h, 12);
      pen.fill();
      Object.assign(pen, { font, fillStyle: colour, textBaseline: 'middle' });
      pen.fillText(text, 14, h / 2 + 2);
    });
    this.canvasSize = [w, h];
    this.keepLegible(0);
    return this;
  }

  /** Stands to one side of its place, so that it covers nothing there however it grows. */
  toThe(side: 'left' | 'right'): this {
    this.center.x = side === 'left' ? 1 : 0;
    return this;
  }

  /** Grows when it is seen from so far that its letters would run together. */
  keepLegible(perPixel: number): void {
    const [w, h] = this.canvasSize;
    const scale = clamp((SMALLEST_LETTERS * perPixel) / this.size, 1.5, 4);
    this.scale.set(scale * w, scale * h, 1);
  }
}

/** Adds elements to one group. */
export class Kit {
  constructor(readonly group: Object3D) {}

  put<T extends Object3D>(element: T, at: Vec3): T {
    element.position.set(...at);
    this.group.add(element);
    return element;
  }

  box<M extends Material = MeshStandardMaterial>(size: Vec3, at: Vec3, look: string | M = PAINT.dark) {
    return this.put(
      new Mesh(new BoxGeometry(...size), (typeof look === 'string' ? paint(look) : look) as M),
      at,
    );
  }

  cube(edge: number, at: Vec3) {
    return this.box([edge, edge, edge], at, paint(PAINT.dark));
  }

  /** The size is radius, length and number of segments. */
  cylinder<M extends Material>(axis: 'x' | 'y' | 'z', [radius, length, segments]: Vec3, at: Vec3, look: M) {
    const shape = new CylinderGeometry(radius, radius, length, segments);
    if (axis === 'x') shape.rotateZ(Math.PI / 2);
    if (axis === 'z') shape.rotateX(Math.PI / 2);
    return this.put(new Mesh(shape, look), at);
  }

  label(size: number, at: Vec3, ground = 'rgba(13,17,23,.78)'): Label {
    return this.put(new Label(size, ground), at);
  }
}

export const BOTH_SIDES = [-1, 1];

/** The four places (±x, y, ±z). */
export const corners = (x: number, y: number, z: number): Vec3[] =>
  BOTH_SIDES.flatMap(i => BOTH_SIDES.map((k): Vec3 => [i * x, y, k * z]));

/** Gives back what the graphics card holds for these elements. */
export function dispose(root: Object3D): void {
  root.traverse(element => {
    if (!(element instanceof Mesh || element instanceof Sprite)) return;
    // All sprites share one geometry.
    if (element instanceof Mesh) element.geometry.dispose();
    element.material.map?.dispose();
    element.material.dispose();
  });
}
