// Solids between flat faces, put together from their corners alone, in a fraction of the time that sewing takes.
import type { TopoDS_Edge } from 'replicad-opencascadejs';
import { add, cross, scale, sub, type Vec3 } from '../../../../base/vec';
import { PointTable } from '../../../../base/weld';
import type { KernelShape } from '../../types';
import { dir, pnt, wrap } from '../shape';
import { oc, scoped } from '../runtime';
import { shellOf, solidOf } from './sewing';

const STEPS = 1e5; // to the millimetre, within each of which corners are one

/** The corners of a face in turn. */
export interface Outline {
  corners: readonly Vec3[];
  /** 1 where they run counter-clockwise, seen from outside, else -1. */
  way: number;
}

/** The solid inside flat faces. Undefined where these do not meet edge to edge. */
export function polyhedron(outlines: readonly Outline[]): KernelShape | undefined {
  const count = outlines.reduce((sum, { corners }) => sum + corners.length, 0);
  const table = new PointTable(count, STEPS);
  const points: Vec3[] = [];
  const idOf = (p: Vec3) => {
    const id = table.id(p, 0);
    points[id] ??= p;
    return id;
  };
  const rings = outlines.map(({ corners, way }) => {
    const ids = corners.map(idOf);
    const next = ids.map((_, i) => ids[(i + 1) % ids.length]);
    return ids.map((id, i) => (way > 0 ? [id, next[i]] : [next[i], id]));
  });
  const keyOf = (a: number, b: number) => a * count + b;
  const sides = rings.flat();
  const ways = new Set(sides.map(([a, b]) => keyOf(a, b)));
  if (ways.size < count || !sides.every(([a, b]) => ways.has(keyOf(b, a)))) return undefined;

  return scoped(keep => {
    const k = oc();
    const builder = keep(new k.TopoDS_Builder());
    const vertices = points.map(p => keep(keep(new k.BRepBuilderAPI_MakeVertex(keep(pnt(p)))).Vertex()));
    const edges = new Map<number, TopoDS_Edge>();
    const edgeAlong = ([a, b]: number[]) => {
      const back = edges.get(keyOf(b, a));
      if (back) return keep(back.Reversed());
      const edge = keep(keep(new k.BRepBuilderAPI_MakeEdge(vertices[a], vertices[b])).Edge());
      edges.set(keyOf(a, b), edge);
      return edge;
    };
    const faces = outlines.map(({ corners, way }, i) => {
      const wire = keep(new k.TopoDS_Wire());
      builder.MakeWire(wire);
      for (const side of rings[i]) builder.Add(wire, edgeAlong(side));
      wire.Closed(true);
      const out = scale(areaOf(corners), way);
      const plane = keep(new k.gp_Pln(keep(pnt(corners[0])), keep(dir(out))));
      return wrap(keep(new k.BRepBuilderAPI_MakeFace(plane, wire, false)).Face());
    });
    return solidOf([shellOf(faces)]);
  });
}

/** Twice the area of a polygon, along the way from which its corners run counter-clockwise. */
const areaOf = ([o, ...rest]: readonly Vec3[]): Vec3 =>
  rest
    .slice(1)
    .map((p, i) => cross(sub(rest[i], o), sub(p, o)))
    .reduce(add);
