// Four textures painted by rule, and their place on bodies, which have no texture coordinates: the pattern is
// laid on by position in space.
import {
  CanvasTexture,
  type Material,
  type MeshStandardMaterial,
  RepeatWrapping,
  SRGBColorSpace,
  Vector2,
} from 'three';
import { clamp, toRadians } from '../../base/numbers';
import type { DisplayedBody } from '../types';

const SIZE = 512;
/** The pores of wood are finer than the other patterns. */
const sizeOf = (kind: string): number => (kind === 'wood' ? 2 * SIZE : SIZE);
const SEEDS: Record<string, number> = { wood: 7, concrete: 11, fabric: 13, grass: 17 };

export interface TexMap {
  proj?: string;
  scale?: number;
  rot?: number;
  ox?: number;
  oy?: number;
}

// ------------------------------------------------------------------ painting

export function randoms(seed: number): () => number {
  let a = seed;
  return () => (a = (Math.imul(a, 1664525) + 1013904223) >>> 0) / 2 ** 32;
}

type Noise = (x: number, y: number) => number;

/** Smooth noise that repeats after `cells` cells along x and `rows` along y; x and y run from 0 to 1. */
function lattice(cells: number, random: () => number, rows = cells): Noise {
  const grid = Float64Array.from({ length: cells * rows }, random);
  return (x, y) => {
    x *= cells;
    y *= rows;
    const x0 = Math.floor(x);
    const y0 = Math.floor(y);
    const fx = x - x0;
    const fy = y - y0;
    const at = (i: number, j: number) => grid[(j % rows) * cells + (i % cells)];
    const a = at(x0, y0);
    const b = at(x0 + 1, y0);
    const c = at(x0, y0 + 1);
    const e = at(x0 + 1, y0 + 1);
    const sx = fx * fx * (3 - 2 * fx);
    const sy = fy * fy * (3 - 2 * fy);
    return a + (b - a) * sx + (c - a) * sy + (a - b - c + e) * sx * sy;
  };
}

type Formula = (u: number, v: number, noise: Record<8 | 32 | 64 | 128, number>) => number;

const FORMULAS: Record<string, Formula> = {
  concrete: (_u, _v, n) => 0.78 + 0.12 * n[32] + 0.1 * n[128] - (n[64] > 0.86 ? 0.25 : 0),
  fabric: (u, v, n) => {
    const over = (Math.floor(64 * u) + Math.floor(64 * v)) % 2;
    return 0.72 + 0.22 * Math.sin(Math.PI * ((64 * (over ? u : v)) % 1)) + 0.06 * n[128];
  },
  grass: (_u, _v, n) => 0.6 + 0.3 * n[128] + 0.15 * n[32] - 0.12 * n[64],
};

/** A sawn board: growth rings of uneven width that run along it, each ending dark, with pores in short strokes. */
function paintWood(random: () => number): Float32Array {
  const size = sizeOf('wood');
  const [bend, spacing, fibres, pores] = [
    [3, 5],
    [1, 17],
    [5, 190],
    [44, 512],
  ].map(([along, across]) => lattice(along, random, across));
  return Float32Array.from({ length: size * size }, (_, i) => {
    const [u, v] = [(i % size) / size, Math.floor(i / size) / size];
    const ring = (34 * v + 3.4 * bend(u, v) + 1.3 * spacing(u, v)) % 1;
    const dark = ring < 0.85 ? (ring / 0.85) ** 3 : (1 - ring) / 0.15;
    const pore = Math.max(0, pores(u, v) - 0.62) * (0.3 + 0.6 * dark);
    return 0.86 - 0.17 * dark - 0.1 * fibres(u, v) + 0.07 * spacing(u, v) - pore;
  });
}

/** Grey values, 0 to 1, row by row. */
export function paint(kind: string): Float32Array {
  const random = randoms(Object.hasOwn(SEEDS, kind) ? SEEDS[kind] : 3);
  if (kind === 'wood') return paintWood(random);
  const formula = Object.hasOwn(FORMULAS, kind) ? FORMULAS[kind] : FORMULAS.grass;
  const noises = ([8, 32, 64, 128] as const).map(cells => [cells, lattice(cells, random)] as const);
  const grey = new Float32Array(SIZE * SIZE);
  const n = { 8: 0, 32: 0, 64: 0, 128: 0 };
  for (let y = 0; y < SIZE; y++) {
    for (let x = 0; x < SIZE; x++) {
      for (const [cells, noise] of noises) n[cells] = noise(x / SIZE, y / SIZE);
      grey[y * SIZE + x] = clamp(formula(x / SIZE, y / SIZE, n), 0, 1);
    }
  }
  return grey;
}

const made = new Map<string, CanvasTexture>();

export function texture(kind: string): CanvasTexture {
  const known = made.get(kind);
  if (known) return known;
  const canvas = document.createElement('canvas');
  const size = (canvas.width = canvas.height = sizeOf(kind));
  const g = canvas.getContext('2d')!;
  const picture = g.createImageData(size, size);
  paint(kind).forEach((grey, i) => {
    picture.data.fill(grey * 255, 4 * i, 4 * i + 3);
    picture.data[4 * i + 3] = 255;
  });
  g.putImageData(picture, 0, 0);
  const map = new CanvasTexture(canvas);
  map.wrapS = map.wrapT = RepeatWrapping;
  map.colorSpace = SRGBColorSpace;
  map.anisotropy = 4;
  made.set(kind, map);
  return map;
}

// ------------------------------------------------------------------ laying on

export interface TexInputs {
  tpScale: { value: number };
  tpRot: { value: number };
  tpOff: { value: Vector2 };
  tpProj: { value: number };
}

function tpSet(inputs: TexInputs, map?: TexMap): void {
  inputs.tpScale.value = Math.max(1, Number(map?.scale) || 200);
  inputs.tpRot.value = toRadians(Number(map?.rot) || 0);
  inputs.tpOff.value.set(Number(map?.ox) || 0, Number(map?.oy) || 0);
  inputs.tpProj.value = map?.proj === 'planar' ? 1 : map?.proj === 'cyl' ? 2 : 0;
}

const VERTEX_HEAD = `
  varying vec3 vTpPos;
  varying vec3 vTpNormal;`;
const VERTEX_BODY = `
  vTpPos = position;
  vTpNormal = normal;`;
const FRAGMENT_HEAD = `
  varying vec3 vTpPos;
  varying vec3 vTpNormal;
  uniform float tpScale, tpRot, tpProj;
  uniform vec2 tpOff;
  vec4 tpSample(vec2 p) {
    p -= tpOff;
    float c = cos(tpRot), s = sin(tpRot);
    return texture2D(map, vec2(c * p.x + s * p.y, c * p.y - s * p.x) / tpScale);
  }
  vec4 tpColour() {
    if (tpProj > 1.5) return tpSample(vec2(atan(vTpPos.y, vTpPos.x) * tpScale / 6.283185307, vTpPos.z));
    if (tpProj > 0.5) return tpSample(vTpPos.xy);
    vec3 w = pow(abs(normalize(vTpNormal)), vec3(4.0));
    w /= w.x + w.y + w.z + 0.00001;
    return tpSample(vTpPos.yz) * w.x + tpSample(vTpPos.xz) * w.y + tpSample(vTpPos.xy) * w.z;
  }`;

export function texturize(material: MeshStandardMaterial, kind: string, map?: TexMap): void {
  const inputs: TexInputs = {
    tpScale: { value: 200 },
    tpRot: { value: 0 },
    tpOff: { value: new Vector2() },
    tpProj: { value: 0 },
  };
  tpSet(inputs, map);
  material.map = texture(kind);
  material.userData.tp = inputs;
  const before = material.onBeforeCompile;
  material.onBeforeCompile = (shader, renderer) => {
    before(shader, renderer);
    Object.assign(shader.uniforms, inputs);
    shader.vertexShader = shader.vertexShader
      .replace('#include <common>', `#include <common>${VERTEX_HEAD}`)
      .replace('#include <begin_vertex>', `#include <begin_vertex>${VERTEX_BODY}`);
    shader.fragmentShader = shader.fragmentShader
      .replace('#include <map_pars_fragment>', `#include <map_pars_fragment>${FRAGMENT_HEAD}`)
      .replace('#include <map_fragment>', 'diffuseColor *= tpColour();');
  };
  material.customProgramCacheKey = () => 'kn-triplanar';
  material.needsUpdate = true;
}

/** Changes a displayed body's mapping at once; false when it has no texture. */
export function setTexMap(body: DisplayedBody, map?: TexMap): boolean {
  const inputs = (body._mat as Material).userData.tp;
  if (inputs) tpSet(inputs, map);
  return !!inputs;
}
