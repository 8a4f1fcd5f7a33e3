// What of the shown bodies lies in an area of the screen. Places are page pixels.
import { inPoly } from '../../base/polygon';
import type { Vec2, Vec3 } from '../../base/vec';
import { projector } from '../../viewer';
import type { DisplayedBody, PickHit } from '../../viewer/types';
import { cornersOf, distinctFaces } from '../display/displayed-body';
import { A } from '../state';
import { edgeItem, faceItem, pickAt } from './items';
import type { SelectionItem } from './types';

export interface Area {
  holds(p: Vec2): boolean;
  /** The part of a line or a triangle in the area. Without it only whole things count. */
  cut?(part: Vec2[]): Vec2[];
  /** Also takes what lies behind other bodies. */
  through: boolean;
}

interface Thing {
  /** Its lines or triangles on the screen. */
  parts: Vec2[][];
  /** Whether this is what is seen where the view was hit. */
  is(hit: PickHit): boolean;
  item: () => SelectionItem;
}

export type AreaKind = 'body' | 'face' | 'edge';

export function itemsIn(area: Area, kind: AreaKind): SelectionItem[] {
  const things = A.viewer.bodies
    .filter(({ mesh, key }) => mesh.visible && !A.unselectable.has(key))
    .flatMap(KINDS[kind]);
  const flags = kind === 'edge' ? { edges: true } : { faces: true };
  const seen = (thing: Thing) => (part: Vec2[]) => {
    const hit = pickAt(...middle(part), flags);
    return !!hit && thing.is(hit);
  };
  const taken = things.filter(thing => {
    const parts = area.cut ? thing.parts.map(area.cut).filter(part => part.length) : thing.parts;
    if (!parts.length || (!area.cut && !parts.every(part => part.every(area.holds)))) return false;
    return area.through || spread(parts).some(seen(thing));
  });
  return taken.map(thing => thing.item());
}

const middle = (part: Vec2[]): Vec2 => [
  part.reduce((sum, p) => sum + p[0], 0) / part.length,
  part.reduce((sum, p) => sum + p[1], 0) / part.length,
];

/** So many looks tell whether something can be seen. */
const LOOKS = 24;
const spread = <T>(list: T[]): T[] => list.filter((_, i) => i % Math.ceil(list.length / LOOKS) === 0);

// ---------- things of a body

const KINDS: Record<AreaKind, (body: DisplayedBody) => Thing[]> = {
  body: body => [
    {
      parts: facesOf(body).flatMap(face => face.parts),
      is: hit => hit.body === body.key,
      item: () => ({ kind: 'body', body: body.key }),
    },
  ],
  face: facesOf,
  edge(body) {
    const place = placer();
    return body.edges.map(edge => {
      const places = edge.pts.map(p => place(p.x, p.y, p.z));
      return {
        parts: places.slice(1).map((p, i) => [places[i], p]),
        is: hit => hit.kind === 'edge' && hit.edge === edge,
        item: () => edgeItem(body.key, edge),
      };
    });
  },
};

/** What lies behind the eye has no place. */
function placer(matrix?: DisplayedBody['mesh']['matrixWorld']) {
  const { left, top } = A.viewer.renderer.domElement.getBoundingClientRect();
  const project = projector(A.viewer, matrix);
  return (x: number, y: number, z: number): Vec2 => {
    const [px, py, depth] = project(x, y, z);
    return depth < 1 ? [left + px, top + py] : [Number.NaN, Number.NaN];
  };
}

function facesOf(body: DisplayedBody): Thing[] {
  const { geometry, matrixWorld, position: origin } = body.mesh;
  const { index, attributes } = geometry;
  const { position } = attributes;
  if (!index) return [];
  const place = placer(matrixWorld);
  const places: Vec2[] = [];
  const corner = (i: number) => (places[i] ??= place(position.getX(i), position.getY(i), position.getZ(i)));
  return distinctFaces(body).map(group => {
    const { start, faceId, region } = group;
    const corners = cornersOf(body, group);
    const parts: Vec2[][] = [];
    for (let i = 0; i < corners.length; i += 3) parts.push([0, 1, 2].map(k => corner(corners[i + k])));
    /** A body without faces of the kernel has corners all the same. */
    const bare = (): SelectionItem => {
      const first = origin.clone().fromBufferAttribute(position, index.getX(start)).applyMatrix4(matrixWorld);
      const point = first.toArray() as Vec3;
      return { kind: 'face', body: body.key, faceId, point, center: point, normal: [0, 0, 1], planar: false };
    };
    return {
      parts,
      is: hit =>
        hit.kind === 'face' &&
        hit.bodyRef === body &&
        (region ? hit.group?.region === region : hit.faceId === faceId),
      item: () => faceItem(body, faceId) ?? bare(),
    };
  });
}

// ---------- areas

type Corners = { x: number; y: number };

/** Drawn to the right a box takes what lies inside, to the left also what it touches. */
export function boxArea(from: Corners, to: Corners, through = true): Area {
  const lo = [Math.min(from.x, to.x), Math.min(from.y, to.y)];
  const hi = [Math.max(from.x, to.x), Math.max(from.y, to.y)];
  return {
    holds: p => [0, 1].every(k => lo[k] <= p[k] && p[k] <= hi[k]),
    cut:
      to.x < from.x
        ? part => [0, 1].reduce((rest, k) => below(below(rest, k, -1, -lo[k]), k, 1, hi[k]), part)
        : undefined,
    through,
  };
}

/** Cuts off what lies beyond one side of the box. */
function below(part: Vec2[], k: number, sign: number, limit: number): Vec2[] {
  const room = (p: Vec2) => limit - sign * p[k];
  return part.flatMap((p, i) => {
    const last = part.at(i - 1)!;
    const [a, b] = [room(last), room(p)];
    const t = a / (a - b);
    const edge: Vec2[] = a * b < 0 ? [[last[0] + t * (p[0] - last[0]), last[1] + t * (p[1] - last[1])]] : [];
    return b >= 0 ? [...edge, p] : edge;
  });
}

export const outlineArea = (outline: Vec2[]): Area => ({ holds: p => inPoly(p, outline), through: true });
