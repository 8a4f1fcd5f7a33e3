// Where a flat outline that is moved along its normal passes through a face, as edges on that face. The kernel's own
// crossing of two surfaces takes 10 to 50 ms for each side of the outline; here each takes a fraction of one.
import type {
  BRepAdaptor_Surface,
  Geom2d_Curve,
  Geom_Surface,
  TopLoc_Location,
} from 'replicad-opencascadejs';
import { cross, dot, sub, type Vec2, type Vec3 } from '../../../../../base/vec';
import { crs } from '../../../../../base/vec2';
import { toWorld } from '../../../planes';
import type { KernelShape, PlaneFrame } from '../../../types';
import { parameterRange, parametersAt, take, wrap } from '../../shape';
import { type Keep, KernelFailure, oc } from '../../runtime';

/** A point of a surface above a point of the plane, with the slopes of the surface there. */
export interface Spot {
  uv: Vec2;
  p: Vec3;
  du: Vec3;
  dv: Vec3;
}

/** Curves on a surface are true to a tenth of this, in millimetres. */
const EXACT = 1e-6;

export const isReversed = (shape: KernelShape): boolean =>
  shape.wrapped.Orientation() === oc().TopAbs_Orientation.TopAbs_REVERSED;

/** A point of a curve in the parameters of a surface, and how fast it moves there. */
export interface Node {
  t: number;
  uv: Vec2;
  way: Vec2;
}

/** On the smooth curve between two of them. */
export const halfway = (a: Node, b: Node): Vec2 =>
  [0, 1].map(i => (a.uv[i] + b.uv[i]) / 2 + ((b.t - a.t) * (a.way[i] - b.way[i])) / 8) as Vec2;

const within = (value: number, from: number, period: number): number =>
  from + ((((value - from) % period) + period) % period);

export class SpotFinder {
  private readonly surface: BRepAdaptor_Surface;
  private readonly y: Vec3;
  private readonly range: ReturnType<typeof parameterRange>;

  constructor(
    keep: Keep,
    private readonly face: KernelShape,
    private readonly frame: PlaneFrame,
  ) {
    this.surface = keep(new (oc().BRepAdaptor_Surface)(face.wrapped, false));
    this.y = cross(frame.n, frame.x);
    this.range = parameterRange(face);
  }

  /** On a surface that closes, those within the face. */
  parametersOf(p: Vec3): Vec2 {
    const at = parametersAt(this.face, p);
    const { surface, range } = this;
    if (surface.IsUPeriodic()) at[0] = within(at[0], range.u[0], surface.UPeriod());
    if (surface.IsVPeriodic()) at[1] = within(at[1], range.v[0], surface.VPeriod());
    return at;
  }

  spotAt(uv: Vec2): Spot {
    const { Point, D1U, D1V } = this.surface.EvalD1(...uv);
    return { uv, p: take(Point), du: take(D1U), dv: take(D1V) };
  }

  /** How a step along the plane moves the parameters. */
  private move({ du, dv }: Spot, [x, y]: Vec2): Vec2 {
    const [a, b]: Vec2[] = [du, dv].map(d => [dot(d, this.frame.x), dot(d, this.y)]);
    const turn = crs(a, b);
    return [crs([x, y], b) / turn, crs(a, [x, y]) / turn];
  }

  /** Newton steps from a spot nearby. */
  find(at: Vec2, near: Vec2): Spot {
    const target = toWorld(this.frame, at);
    let uv = near;
    for (let step = 0; step < 20; step++) {
      const spot = this.spotAt(uv);
      const off = sub(target, spot.p);
      const flat: Vec2 = [dot(off, this.frame.x), dot(off, this.y)];
      if (Math.hypot(...flat) < 1e-10 + 1e-14 * Math.hypot(...target)) return spot;
      const [u, v] = this.move(spot, flat);
      uv = [uv[0] + u, uv[1] + v];
      if (!uv.every(Number.isFinite)) break;
    }
    throw new KernelFailure('the outline grazes the face');
  }

  /** Whether a spot lies on the face, and not only on its surface. */
  has({ uv }: Spot): boolean {
    const { u, v } = this.range;
    return [u, v].every(([from, to], i) => uv[i] > from && uv[i] < to);
  }

  /** The same from farther away, in steps. */
  walk(from: Vec2, to: Vec2, start: Vec2, steps = 4): Spot {
    let spot = this.find(from, start);
    for (let i = 1; i <= steps; i++)
      spot = this.find([0, 1].map(k => from[k] + ((to[k] - from[k]) * i) / steps) as Vec2, spot.uv);
    return spot;
  }

  /** As many nodes as it takes for a smooth curve through them to lie above the straight line in the plane. */
  between(a: Vec2, b: Vec2, from: Spot, to: Spot): Node[] {
    const line: Vec2 = [b[0] - a[0], b[1] - a[1]];
    const node = (t: number, spot: Spot): Node => ({ t, uv: spot.uv, way: this.move(spot, line) });
    const split = (start: Node, end: Node, depth: number): Node[] => {
      const t = (start.t + end.t) / 2;
      const middle = halfway(start, end);
      const at: Vec2 = [a[0] + line[0] * t, a[1] + line[1] * t];
      const off = sub(toWorld(this.frame, at), this.spotAt(middle).p);
      if (Math.hypot(dot(off, this.frame.x), dot(off, this.y)) < 0.1 * EXACT) return [end];
      if (depth > 8) throw new KernelFailure('the face is too rough');
      const half = node(t, this.find(at, middle));
      return [...split(start, half, depth + 1), ...split(half, end, depth + 1)];
    };
    const [start, end] = [node(0, from), node(1, to)];
    return [start, ...split(start, end, 0)];
  }
}

export class EdgeMaker {
  private readonly surface: Geom_Surface;
  private readonly place: TopLoc_Location;

  constructor(
    private readonly keep: Keep,
    face: KernelShape,
  ) {
    const k = oc();
    this.place = keep(new k.TopLoc_Location());
    this.surface = keep(k.BRep_Tool.Surface(face.wrapped, this.place));
  }

  /** The curve is kept in the parameters of the surface, so that it lies on it exactly. */
  edge(nodes: readonly Node[], from: KernelShape, to: KernelShape): KernelShape {
    const { keep, place } = this;
    const k = oc();
    const back = keep(place.Inverted());
    const [a, b] = [from, to].map(({ wrapped }) => keep(k.TopoDS.Vertex(keep(wrapped.Moved(back, false)))));
    const maker = keep(new k.BRepBuilderAPI_MakeEdge(this.curve(nodes), this.surface, a, b, 0, 1));
    if (!maker.IsDone()) throw new KernelFailure('no edge on the face');
    const edge = keep(maker.Edge());
    k.BRepLib.BuildCurve3d(edge, EXACT);
    return wrap(edge.Moved(place, false));
  }

  private curve(nodes: readonly Node[]): Geom2d_Curve {
    const { keep } = this;
    const k = oc();
    const poles = nodes.flatMap(({ t, uv, way }, i) => {
      const handle = (other?: Node): Vec2[] => {
        const third = other && (other.t - t) / 3;
        return third ? [[uv[0] + way[0] * third, uv[1] + way[1] * third]] : [uv];
      };
      return [...handle(nodes[i - 1]), ...handle(nodes[i + 1])];
    });
    const [points, knots, multiplicities] = [
      keep(new k.NCollection_Array1_gp_Pnt2d(1, poles.length)),
      keep(new k.NCollection_Array1_double(1, nodes.length)),
      keep(new k.NCollection_Array1_int(1, nodes.length)),
    ];
    poles.forEach((pole, i) => {
      points.SetValue(i + 1, keep(new k.gp_Pnt2d(...pole)));
    });
    nodes.forEach(({ t }, i) => {
      knots.SetValue(i + 1, t);
      multiplicities.SetValue(i + 1, i && i < nodes.length - 1 ? 2 : 4);
    });
    return keep(new k.Geom2d_BSplineCurve(points, knots, multiplicities, 3, false));
  }
}
