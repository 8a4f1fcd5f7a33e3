// For tests: random turned parts with flats, keyways, slots and cross holes, and whether a wall leaves them hollow.
import type { Dice } from '../../../../base/dice.test-kit';
import { dot, type Vec3 } from '../../../../base/vec';
import { compound, distanceTo, facesOf, isFlatFace, planeOfFace, roughBounds, trianglesOf } from '../../occt';
import { Skin } from '../../occt/meshing/membership';
import type { KernelShape } from '../../types';
import { type Depth, without } from '../judges/depths.test-kit';
import { reachOf, type Wall } from '../judges/walls.test-kit';

interface Piece {
  records: object[];
  solid: Depth;
}

export interface Part {
  name: string;
  records: object[];
  solid: Depth;
  /** The smallest of its half sizes. */
  r: number;
}

const flatSide = (d: Dice, r: number, h: number, whole: boolean): Piece => {
  const at = d.between(0.35, 0.95) * r;
  const turn = d.pick([0, 1, 2, 3]);
  const [low, high] = whole ? [-5 * r, h + 5 * r] : [d.between(0, 0.5) * h, d.between(0.6, 1.2) * h];
  const way: Vec3 = [[1, 0, 0], [0, 1, 0], [-1, 0, 0], [0, -1, 0]][turn] as Vec3; // biome-ignore format: a table
  const middle = way.map(v => v * (at + 2 * r)) as Vec3;
  const size = turn % 2 ? { w: 8 * r, d: 4 * r } : { w: 4 * r, d: 8 * r };
  return {
    records: [{ type: 'box', ...size, h: high - low, at: [middle[0], middle[1], low], op: 'cut' }],
    solid: p => Math.min(dot(p, way) - at, p[2] - low, high - p[2]),
  };
};

const boxCut = (at: Vec3, [w, depth, h]: Vec3): Piece => ({
  records: [{ type: 'box', w, d: depth, h, at, op: 'cut' }],
  solid: ([x, y, z]) =>
    Math.min(w / 2 - Math.abs(x - at[0]), depth / 2 - Math.abs(y - at[1]), z - at[2], at[2] + h - z),
});

const keyway = (d: Dice, r: number, h: number): Piece =>
  boxCut([0, d.pick([1, -1]) * r, d.pick([-1, 0.3 * h, 0.6 * h])], [d.between(0.2, 0.6) * r, d.between(0.2, 0.7) * r, 0.5 * h]); // biome-ignore format: a list

const slot = (d: Dice, r: number, h: number): Piece =>
  boxCut([d.between(-0.3, 0.3) * r, 0, d.between(0.6, 0.9) * h], [d.between(0.2, 0.6) * r, 9 * r, 9 * h]);

const hole = (d: Dice, r: number, h: number): Piece => {
  const [radius, z, through] = [d.between(0.1, 0.35) * r, d.between(0.35, 0.65) * h, d.next() < 0.5];
  const from = through ? -9 * r : 0;
  return {
    records: [
      { type: 'cylinder', radius, height: 9 * r - from, at: [from, 0, z], dir: [1, 0, 0], op: 'cut' },
    ],
    solid: ([x, y, at]) => Math.min(x - from, radius - Math.hypot(y, at - z)),
  };
};

function turned(d: Dice): Piece & { name: string; r: number; h: number } {
  const [r, name] = [d.between(8, 60), d.pick(['cylinder', 'cylinder', 'cone', 'ball'])];
  if (name === 'ball')
    return { name, r, h: r, records: [{ type: 'sphere', radius: r }], solid: p => r - Math.hypot(...p) };
  const h = d.between(0.8, 4) * r;
  const top = name === 'cone' ? d.between(0.4, 0.9) * r : r;
  const corners = [[0, 0], [r, 0], [top, h], [0, h]]; // biome-ignore format: points
  const lines = corners.map((a, i) => ({ id: `l${i}`, t: 'line', a, b: corners[(i + 1) % 4] }));
  const sketch = { type: 'sketch', plane: 'XZ', entities: lines };
  const records =
    name === 'cone'
      ? [sketch, { type: 'revolve', sketch: 'f0', axis: 'z' }]
      : [{ type: 'cylinder', radius: r, height: h }];
  return {
    name,
    r: top,
    h,
    records,
    solid: ([x, y, z]) => Math.min(z, h - z, r + ((top - r) * z) / h - Math.hypot(x, y)),
  };
}

export function randomPart(d: Dice): Part {
  const { r, h, ...base } = turned(d);
  const whole = d.next() < 0.4;
  const cuts = Array.from({ length: d.whole(0, 3) }, () => flatSide(d, r, h, whole));
  const others = { keyway, slot, hole };
  const other = d.pick(['keyway', 'slot', 'hole', '', '', ''] as const);
  if (other) cuts.push(others[other](d, r, h));
  return {
    name: `${base.name}, ${cuts.length - (other ? 1 : 0)} flats${whole ? ' all along' : ''}, ${other || 'no more'}`,
    records: [...base.records, ...cuts.flatMap(cut => cut.records)].map((f, i) => ({ id: `f${i}`, ...f })),
    solid: cuts.map(cut => cut.solid).reduce(without, base.solid),
    r,
  };
}

export function randomWall(d: Dice, part: Part, solid: KernelShape): Wall {
  const flat = facesOf(solid).filter(isFlatFace);
  const top = flat.filter(face => planeOfFace(face).n[2] > 0.99);
  const side = flat.filter(face => Math.abs(planeOfFace(face).n[2]) < 0.01);
  const open = d.pick([top, top, top, side, flat, []] as KernelShape[][]);
  const thickness = d.between(0.6, 0.5 * part.r);
  return {
    thickness: d.next() < 0.7 ? Math.min(thickness, d.between(0.6, 4)) : thickness,
    direction: d.pick(['inside', 'inside', 'inside', 'outside', 'center']),
    open: open.length ? [d.pick(open)] : [],
  };
}

const mouthOf = ({ open }: Wall): Vec3[] =>
  open.length ? new Skin(trianglesOf(compound(open), 1, 0.3)).points(300).map(({ p }) => p) : [];

/** Whether some points lie farther from every wall than it is thick, and the opening is wide enough to get there. */
export function hasRoom(d: Dice, part: Part, solid: KernelShape, wall: Wall): boolean {
  const [inwards] = reachOf(wall);
  const kept = compound(facesOf(solid).filter(face => !wall.open.includes(face)));
  const isFree = (p: Vec3) => distanceTo(kept, p) > 1.05 * inwards + 0.01;
  const mouth = mouthOf(wall);
  if (mouth.length && !mouth.some(isFree)) return false;
  const [low, high] = roughBounds(solid);
  const points = Array.from({ length: 100 }, () => low.map((v, k) => d.between(v, high[k], 1e-5)) as Vec3);
  return points.some(p => part.solid(p) > 0 && isFree(p));
}

/** Whether nothing is open where it should be. */
export function staysShut(wall: Wall, result: KernelShape): boolean {
  const mouth = reachOf(wall)[0] ? mouthOf(wall) : [];
  return mouth.length > 0 && mouth.every(p => distanceTo(result, p) < 1e-3);
}
