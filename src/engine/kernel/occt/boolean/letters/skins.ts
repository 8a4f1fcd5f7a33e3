// The faces of a solid that a prism passes through, told by the triangles of the solid.
import { boxesMeet, boxOf } from '../../../../../base/box2';
import { cross, dot, sub, type Vec2, type Vec3 } from '../../../../../base/vec';
import { dist } from '../../../../../base/vec2';
import { toLocal3 } from '../../../planes';
import type { KernelShape, ShapeMesh } from '../../../types';
import { roughSize } from '../../measure';
import { meshShape, usualTolerance } from '../../meshing';
import { type Keep, KernelFailure } from '../../runtime';
import { areasMeet, runsThrough } from './areas';
import { areaOf, type Prism } from './prism';
import { EdgeMaker, isReversed, type Spot, SpotFinder } from './skin-curves';

/** A face, or one of several sheets of it, over the whole of a prism's area. */
export interface Skin {
  face: KernelShape;
  /** 1 where the face looks along the prism, else -1. */
  way: 1 | -1;
  /** 1 where its parameters turn as the plane does, else -1. */
  turn: 1 | -1;
  /** Over the corners of each outline. */
  spots: Spot[][];
  finder: SpotFinder;
  maker: EdgeMaker;
}

/** Fails where the prism runs across an edge of the solid. */
export function skinsOf(keep: Keep, solid: KernelShape, prism: Prism): Skin[] {
  const { frame, height } = prism;
  const mesh = meshShape(solid, usualTolerance(roughSize(solid)), 0.15);
  const area = areaOf(prism);
  const box = boxOf(area[0]);
  const isBeside = (corners: readonly Vec3[]) =>
    corners.every(([, , h]) => h < -ROOM) ||
    corners.every(([, , h]) => h > height + ROOM) ||
    !boxesMeet(boxOf(corners.map(flat)), box);
  for (const line of linesOf(mesh)) {
    const [a, b] = line.map(p => toLocal3(frame, p));
    if (!isBeside([a, b]) && runsThrough([flat(a), flat(b)], area))
      throw new KernelFailure('the outline runs across an edge');
  }

  const skins: Skin[] = [];
  for (const { face, corners } of trianglesOf(mesh)) {
    const local = corners.map(p => toLocal3(frame, p));
    if (isBeside(local) || !areasMeet([local.map(flat)], area)) continue;
    const [x, y, h] = local[0];
    const isOf = ({ face: other, finder, spots }: Skin) => {
      if (other !== face) return false;
      const spot = finder.walk(area[0][0], [x, y], spots[0][0].uv);
      return Math.abs(dot(sub(spot.p, frame.o), frame.n) - h) < 1e-3;
    };
    if (!skins.some(isOf)) skins.push(skinFrom(keep, face, prism, [x, y], corners[0]));
  }
  return skins;
}

/** Faces bulge out of their triangles by less. */
const ROOM = 0.3;

const flat = ([x, y]: Vec3): Vec2 => [x, y];

function skinFrom(keep: Keep, face: KernelShape, prism: Prism, at: Vec2, p: Vec3): Skin {
  const { frame } = prism;
  const finder = new SpotFinder(keep, face, frame);
  const area = areaOf(prism);
  const first = finder.walk(at, area[0][0], finder.parametersOf(p));
  const spots = area.map(ring => {
    const around = [finder.walk(area[0][0], ring[0], first.uv)];
    for (const corner of ring.slice(1)) around.push(finder.find(corner, around.at(-1)!.uv));
    if (!around.every(spot => finder.has(spot))) throw new KernelFailure('the outline leaves the face');
    const back = finder.find(ring[0], around.at(-1)!.uv);
    if (dist(back.uv, around[0].uv) > 1e-6) throw new KernelFailure('the outline runs around the face');
    return around;
  });
  const turn = dot(cross(first.du, first.dv), frame.n) > 0 ? 1 : -1;
  const way = isReversed(face) ? (-turn as 1 | -1) : turn;
  return { face, way, turn, spots, finder, maker: new EdgeMaker(keep, face) };
}

function* trianglesOf({ meshData, faces }: ShapeMesh): Generator<{ face: KernelShape; corners: Vec3[] }> {
  const { vertices, triangles, faceGroups } = meshData;
  for (const { start, count, faceId } of faceGroups)
    for (let t = start; t < start + count; t += 3)
      yield { face: faces.get(faceId!)!, corners: [0, 1, 2].map(i => pointAt(vertices, triangles[t + i])) };
}

function* linesOf({ edgeData: { lines } }: ShapeMesh): Generator<[Vec3, Vec3]> {
  for (let i = 0; 3 * i < lines.length; i += 2) yield [pointAt(lines, i), pointAt(lines, i + 1)];
}

const pointAt = (list: ArrayLike<number>, i: number): Vec3 => [list[3 * i], list[3 * i + 1], list[3 * i + 2]];
