import { beforeAll, expect, test } from 'vitest';
import { cross, dot, scale, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import { regenerate } from '../..';
import type { FeatureRecord, KernelShape, MeshData } from '../../types';
import { cut } from '../boolean/booleans';
import { area as areaOf, volOf } from '../measure/sizes';
import { meshShape } from './display-mesh';
import { loadKernel } from '../node';
import { type Corner, refine } from './refine';
import { splitSolids } from '../boolean/run/operate';
import { boxBetween, cylinder, sphere } from '../build/solids';
import { isFlatFace } from '../shape/surfaces';
import { facesOf } from '../shape/topology';
import { rotated } from '../build/transform';
import { trianglesOf } from './triangles';

beforeAll(loadKernel);

/** Of the triangles; the volume is right only when they close, without gaps and all facing out. */
function measure({ vertices: v, triangles }: Pick<MeshData, 'vertices' | 'triangles'>) {
  let [area, volume] = [0, 0];
  for (let t = 0; t < triangles.length; t += 3) {
    const [a, b, c] = [0, 1, 2].map((i): Vec3 => {
      const at = 3 * triangles[t + i];
      return [v[at], v[at + 1], v[at + 2]];
    });
    const n = scale(cross(sub(b, a), sub(c, a)), 0.5);
    area += Math.sqrt(dot(n, n));
    volume += dot(a, n) / 3;
  }
  return { area, volume };
}

const box = { type: 'box', w: 60, d: 40, h: 20 };
const holes = {
  type: 'hole',
  points: [
    [9, 0, 20],
    [0, 9, 20],
    [-9, 0, 20],
  ],
  n: [0, 0, 1],
  diameter: 6,
};

test.each<[string, object[]]>([
  ['drilled through', [box, { ...holes, through: true }]],
  ['drilled to a tip', [box, { ...holes, depth: 9, drillpoint: 'angle', cbore: { d: 8, depth: 3 } }]],
  ['rounded', [box, { type: 'fillet', edges: { select: 'all' }, radius: 3 }]],
  ['dented', [box, { type: 'sphere', radius: 15, at: [10, 0, 20], op: 'cut' }]],
])('the triangles of a box, %s, close around its volume', (_, steps) => {
  const features = steps.map((step, i) => ({ id: `f${i}`, ...step }) as FeatureRecord);
  const [{ shape }] = regenerate(features, features.length, {}).bodies;
  for (const tolerance of [0.05, 0.01, 0.05]) {
    const { area, volume } = measure(meshShape(shape, tolerance, 0.1).meshData);
    expect(volume / volOf(shape)).toBeCloseTo(1, 3);
    expect(area / areaOf(shape)).toBeCloseTo(1, 3);
  }
});

test('a round flat sheet has no neighbour that lines its edge', () => {
  const [{ shape }] = regenerate([{ id: 'c', type: 'cylinder', radius: 5, height: 3 }], 1, {}).bodies;
  const disc = facesOf(shape).find(isFlatFace) as KernelShape;
  const { meshData, edgeData } = meshShape(disc, 0.01, 0.1);
  expect(measure(meshData).area).toBeCloseTo(25 * Math.PI, 0);
  expect(edgeData.edgeGroups).toHaveLength(1);
});

test('a round face that the kernel leaves out at one fineness is there', () => {
  const top = 20.020000457763672;
  const { bodies } = regenerate([
    { id: 'a', type: 'cylinder', radius: 4.77, height: 19.04, at: [-1.03, 5.1, 0.98] },
    { id: 'b', type: 'boss', p: [-0.5100837151209513, 3.7914556364218392, top], n: [0, 0, 1], height: 4.84, od: 5.71, hd: 2.1127 },
    { id: 'c', type: 'boss', p: [1.707480768362681, 3.479439894358317, top], n: [0, 0, -1], height: 11.92, od: 7.98, hd: 6.0648 },
  ] as FeatureRecord[]); // biome-ignore format: records
  const [{ shape }] = bodies;
  expect(measure(meshShape(shape, 0.02, 0.15).meshData).area / areaOf(shape)).toBeCloseTo(1, 2);
});

test('a ball of which the kernel leaves out half a face is whole', () => {
  const records = [
    { id: 'a', type: 'torus', R: 4, r: 2, at: [4, -8, -4], dir: [1, 0, 0] },
    { id: 'b', type: 'torus', R: 6, r: 4, at: [0, -4, -4], dir: [0, 1, 0], op: 'join' },
    { id: 'c', type: 'sphere', radius: 4, at: [-4, 0, -4], op: 'join' },
  ];
  const [{ shape }] = regenerate(records as FeatureRecord[]).bodies;
  expect(measure(meshShape(shape, 0.02, 0.15).meshData).area / areaOf(shape)).toBeCloseTo(1, 2);
});

test('a narrow piece of a ball with a corner where the ball closes does not run around all of it', () => {
  const [one, other] = [sphere(8, [4, 4, 4]), sphere(8, [-4, -4, 4])];
  const pieces = splitSolids(
    boxBetween([-20, -20, -20], [20, 20, 20]),
    one,
    other,
    cylinder(8, 4, [0, 4, 4], [1, 0, 0]),
  );
  const ratios = pieces.map(piece => measure(meshShape(piece, 0.02, 0.15).meshData).area / areaOf(piece));
  expect(ratios).toEqual(pieces.map(() => expect.closeTo(1, 2)));
});

test('of copper with many corners no piece is left open', () => {
  const top = [
    { a: [40.01, 17.24], b: [9.05, 6.97], w: 0.54 },
    { a: [9.24, 18.99], b: [43.49, 16.61], w: 0.41 },
    { a: [9.24, 18.99], b: [33.8, 5.64], w: 0.95 },
    { a: [43.49, 16.61], b: [9.85, 26.32], w: 0.31 },
  ];
  const pads = [
    { x: 40.01, y: 17.24, w: 3.56, h: 2.16, rot: 20 },
    { x: 17.57, y: 19.12, w: 3.48, h: 2.45, rot: 20 },
    { x: 34.44, y: 19.45, w: 2.89, h: 2.08, rot: 20 },
  ];
  const outline = [[0, 0], [50, 0], [50, 30], [0, 30]]; // biome-ignore format: points
  const { bodies } = regenerate([
    { id: 'p', type: 'pcb3d', data: { outline, copper: { top }, pads: { top: pads } } },
    { id: 'c', type: 'cylinder', radius: 2.42, height: 100, at: [30.29, 9.31, -50], op: 'cut' },
  ] as unknown as FeatureRecord[]);
  const { shape } = bodies.find(({ key }) => key === 'p:cu_top')!;
  const { pos, idx } = trianglesOf(shape);
  expect(measure({ vertices: pos, triangles: idx }).area / areaOf(shape)).toBeCloseTo(1, 3);
});

test('beside an outline that lies off its surface, triangles are not parted for ever', () => {
  const onTube = ([u, v]: Vec2): Corner => {
    const n: Vec3 = [Math.cos(u), Math.sin(u), 0];
    return { at: [u, v], p: [n[0], n[1], v], n };
  };
  const corners = [[0, 0], [1.5, 0], [1.5, 1], [0, 1]].map(at => onTube(at as Vec2)); // biome-ignore format: a square
  refine(corners, [0, 1, 2, 0, 2, 3], onTube, 0.01);
  expect(corners.length).toBeLessThan(500);
});

test('the rim of a tube thinner than triangles are exact is not set across its mouth', () => {
  const [outer, inner] = [cylinder(15.255, 5, [0, 0, 0], [0, 0, 1]), cylinder(15.2547, 9, [0, 0, 1], [0, 0, 1])]; // biome-ignore format: a pair
  const tube = cut(outer, [rotated(inner, 3, [0, 0, 0], [0, 0, 1])]);
  const { pos, idx } = trianglesOf(tube, 0.015, 0.3);
  expect(measure({ vertices: pos, triangles: idx }).area / areaOf(tube)).toBeCloseTo(1, 2);
});
