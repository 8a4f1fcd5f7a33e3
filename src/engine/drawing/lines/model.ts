// The one place where drawings ask the kernel: a shape becomes triangles and edges to project.
import { SAME_IN_DRAWINGS } from '../../../base/same-point';
import { addTo, groupBy } from '../../../base/maps';
import {
  add,
  angleAbout,
  cross,
  dist,
  dot,
  len,
  type Mat4,
  m4Dir,
  m4Move,
  m4Pt,
  mid,
  norm,
  scale,
  sub,
  type Vec3,
} from '../../../base/vec';
import { toRadians } from '../../../base/numbers';
import { normAng, TAU } from '../../../base/vec2';
import type { Arc, ModelEdge, ProjectionBody } from '../../hlr';
import { CREASE } from '../../hlr/silhouettes';
import { halfSpace } from '../../kernel/bodies/cutting-tools';
import {
  axisOfFace,
  bounds,
  circleOf,
  cut,
  edgesOf,
  facesByEdge,
  facesOf,
  freeEdgeIds,
  hashOf,
  isFlatFace,
  meshShape,
  namesOf,
  normalAt,
  pointsOnEdge,
  roughSize,
  segmentOf,
  surfaceKey,
  surfaceType,
  translated,
  usualTolerance,
} from '../../kernel/occt';
import { isRounding, namesOfEdges } from '../../kernel/picks';
import type { KernelShape } from '../../kernel/types';
import { cutMesh, type TriMesh, transformed } from '../../meshops';
import type { CuttingPlane } from '../types';

const models = () => new WeakMap<KernelShape, ProjectionBody>();
const known = { faces: models(), facets: models() };

/** `facets`: its faces are the triangles of a mesh. */
export function modelOf(shape: KernelShape, facets = false): ProjectionBody {
  const kept = known[facets ? 'facets' : 'faces'];
  if (!kept.has(shape)) kept.set(shape, shape.faceted ? ofMesh(shape.faceted.mesh) : ofFaces(shape, facets));
  return kept.get(shape)!;
}

const ofMesh = ({ pos, idx }: TriMesh): ProjectionBody => ({ meshData: { vertices: pos, triangles: idx } });

/** Millimetres. Triangles are in single precision, which leaves less of a part the farther it is from the origin. */
const FAR = 500;

function ofFaces(shape: KernelShape, facets: boolean): ProjectionBody {
  const at = mid(...bounds(shape));
  if (len(at) < FAR) return ofFacesHere(shape, facets);
  return posed(ofFacesHere(translated(shape, scale(at, -1)), facets), m4Move(at));
}

/** As fine as the 3D view has it, whose triangles are so used again. */
function ofFacesHere(shape: KernelShape, facets: boolean): ProjectionBody {
  const { meshData, edgeData } = meshShape(shape, usualTolerance(roughSize(shape)), 0.15);
  const faces = facesOf(shape);
  // Imported bodies have their cylinders in halves.
  const numbers = new Map<unknown, number>();
  const surfaceOf = (face: KernelShape) => {
    const key = surfaceType(face) === 'CYLINDRE' ? surfaceKey(face) : face;
    if (!numbers.has(key)) numbers.set(key, faces.indexOf(face));
    return numbers.get(key)!;
  };
  const around = facesByEdge(shape);
  const rims = freeEdgeIds(shape);
  const lines = new Map(edgeData.edgeGroups.map(group => [group.edgeId, group]));
  const names = namesOfEdges(shape);
  const onWalls: OnWall[] = [];
  const joined = new Map<number, number>();
  const rootOf = (surface: number): number => {
    let root = surface;
    for (let next = joined.get(root); next !== undefined && next !== root; next = joined.get(root))
      root = next;
    return root;
  };
  const edges = edgesOf(shape).flatMap(edge => {
    const line = lines.get(hashOf(edge));
    // A seam is where the kernel closes a round face: nothing of it can be seen on the part.
    const seam = !rims.has(hashOf(edge)) && new Set(around.get(edge)?.map(surfaceOf)).size === 1;
    if (!line?.count || seam) return [];
    const point = (i: number) => [0, 1, 2].map(k => edgeData.lines[3 * (line.start + i) + k]) as Vec3;
    const sampled = () => [point(0), ...Array.from({ length: line.count / 2 }, (_, i) => point(2 * i + 1))];
    const sides = around.get(edge) ?? [];
    const smooth = runsOn(edge, sides, facets);
    if (smooth) joined.set(rootOf(surfaceOf(sides[0])), rootOf(surfaceOf(sides[1])));
    const tangent = smooth ? undefined : tangentAlong(edge, sides);
    const made: ModelEdge = {
      ...edgeOf(edge, sampled),
      name: names.get(edge),
      ...(smooth && { smooth }),
      ...(tangent && { tangent }),
    };
    if (!made.arc && made.pts.length > 2)
      for (const wall of sides) if (surfaceType(wall) === 'CYLINDRE') onWalls.push({ edge: made, wall });
    return [made];
  });
  // Outlines are looked for within a surface, and may run along a border that is not drawn.
  const surfaces = new Uint32Array(meshData.triangles.length / 3);
  meshData.faceGroups.forEach(({ start, count }, i) => {
    surfaces.fill(rootOf(surfaceOf(faces[i])), start / 3, (start + count) / 3);
  });
  closeCircles(edges.flatMap(edge => edge.arc ?? []));
  giveRims(onWalls);
  const axes = faces.map(face => {
    const axis = axisOfFace(face);
    return axis && { o: axis.o, n: axis.d, cylinder: surfaceType(face) === 'CYLINDRE' };
  });
  // Facets that go on into each other are flat one by one.
  const grown = new Set(joined.values());
  const flat = faces.map((face, i) => !grown.has(i) && isFlatFace(face));
  return { meshData, edges, surfaces, axes, flat };
}

const FREE_FORMS = new Set([
  'BSPLINE_SURFACE',
  'BEZIER_SURFACE',
  'EXTRUSION_SURFACE', // each span of a spline becomes a face of its own
  'REVOLUTION_SURFACE',
]);
/** The cosine of an angle that nobody sees between two patches. */
const SEEN = Math.cos(toRadians(2));

/** True where two free-form faces, or two facets of a mesh, go on as one surface. */
function runsOn(edge: KernelShape, [a, b]: readonly KernelShape[], facets: boolean): boolean {
  if (!a || !b || a === b) return false;
  const flat = facets && [a, b].every(isFlatFace);
  if (flat) return dot(normalAt(a), normalAt(b)) > CREASE;
  // What rounds an edge or a corner is drawn with its borders.
  const isPatch = (face: KernelShape) => FREE_FORMS.has(surfaceType(face)) && !namesOf(face).some(isRounding);
  return (
    isPatch(a) &&
    isPatch(b) &&
    pointsOnEdge(edge, [0.1, 0.5, 0.9]).every(p => dot(normalAt(a, p), normalAt(b, p)) > SEEN)
  );
}

/** What is square to both faces of an edge, where these run on into each other. */
function tangentAlong(edge: KernelShape, [a, b]: readonly KernelShape[]): Vec3[] | undefined {
  if (!a || !b || a === b || (isFlatFace(a) && isFlatFace(b))) return undefined;
  const normals: Vec3[] = [];
  // Most are sharp, and told so by their middle.
  for (const p of pointsOnEdge(edge, [0.5, 0.1, 0.9])) {
    const n = normalAt(a, p);
    if (dot(n, normalAt(b, p)) < SEEN) return undefined;
    normals.push(n);
  }
  return normals;
}

function edgeOf(edge: KernelShape, sampled: () => Vec3[]): ModelEdge {
  const ends = segmentOf(edge);
  const round = !ends && circleOf(edge);
  if (!round) return { pts: ends ?? sampled() };
  const { o, n, r } = round;
  const pts = pointsOnEdge(edge, [0, 0.5, 1]);
  const u = norm(sub(pts[0], o));
  const middle = sub(pts[1], o);
  const sweep = Math.min(TAU, 2 * normAng(Math.atan2(dot(middle, cross(n, u)), dot(middle, u))));
  return { pts, arc: { o, n, r, sweep, closed: dist(pts[0], pts[2]) < SAME_IN_DRAWINGS } };
}

/** Arcs of one centre, radius and plane that complete a turn are a circle. */
function closeCircles(arcs: Arc[]): void {
  const circles = new Map<string, Arc[]>();
  for (const arc of arcs) {
    const n = scale(arc.n, Math.sign(dot(arc.n, [1, 0.31, 0.073])));
    addTo(circles, [...arc.o, ...n, arc.r].map(value => Math.round(value * 1e3 + 0.271)).join(), arc);
  }
  for (const parts of circles.values())
    if (parts.reduce((sum, arc) => sum + arc.sweep, 0) > TAU - 1e-4)
      for (const arc of parts) arc.closed = true;
}

/** An edge that is neither straight nor an arc, beside a cylinder. */
interface OnWall {
  edge: ModelEdge;
  wall: KernelShape;
}

const endsOf = ({ pts }: ModelEdge) =>
  [pts[0], pts.at(-1)!].map(p => p.map(value => Math.round(value * 1e3 + 0.271)).join());

/** Those that hang together, each in one list. */
function chained(edges: ModelEdge[]): Set<ModelEdge[]> {
  const at = new Map<string, ModelEdge[]>();
  for (const edge of edges) {
    const [first, second] = endsOf(edge).map(end => at.get(end));
    const chain = first ?? second ?? [];
    const joined = second && second !== chain ? second : [];
    chain.push(edge, ...joined);
    for (const end of [edge, ...joined].flatMap(endsOf)) at.set(end, chain);
  }
  return new Set(at.values());
}

/** What runs once round a cylinder and closes is the rim of a hole, or the foot of a boss, on something round. */
function giveRims(onWalls: OnWall[]): void {
  for (const pieces of groupBy(onWalls, ({ wall }) => surfaceKey(wall)).values()) {
    const { o, d: n, r } = axisOfFace(pieces[0].wall)!;
    const turnOf = ({ pts }: ModelEdge) =>
      pts.slice(1).reduce((sum, p, i) => sum + angleAbout(n, sub(pts[i], o), sub(p, o)), 0);
    for (const ring of chained(pieces.map(({ edge }) => edge))) {
      const isClosed = new Set(ring.flatMap(endsOf)).size === ring.length;
      const turn = ring.reduce((sum, edge) => sum + Math.abs(turnOf(edge)), 0);
      if (!isClosed || Math.abs(turn - 360) > 0.1) continue;
      const heights = ring.flatMap(({ pts }) => pts.map(p => dot(sub(p, o), n)));
      const middle = add(o, scale(n, (Math.min(...heights) + Math.max(...heights)) / 2));
      for (const edge of ring) edge.rim = { o: middle, n, r, sweep: TAU, closed: true };
    }
  }
}

export function posed(body: ProjectionBody, m: Mat4): ProjectionBody {
  const { vertices, triangles } = body.meshData;
  const { pos } = transformed({ pos: Float64Array.from(vertices), idx: new Uint32Array() }, m);
  const move = <T extends { o: Vec3; n: Vec3 }>(round: T): T => ({
    ...round,
    o: m4Pt(m, round.o),
    n: m4Dir(m, round.n),
  });
  return {
    meshData: { vertices: pos, triangles },
    edges: body.edges?.map(edge => ({
      ...edge,
      pts: edge.pts.map(p => m4Pt(m, p)),
      arc: edge.arc && move(edge.arc),
      rim: edge.rim && move(edge.rim),
      tangent: edge.tangent?.map(n => m4Dir(m, n)),
    })),
    surfaces: body.surfaces,
    axes: body.axes?.map(axis => axis && move(axis)),
    flat: body.flat,
  };
}

/** What lies behind the plane; null when that is nothing. */
export function behind(shape: KernelShape, plane: CuttingPlane, facets = false): ProjectionBody | null {
  const whole = modelOf(shape, facets);
  const n = norm(plane.n);
  const { vertices: v } = whole.meshData;
  const level = dot(plane.o, n);
  let [low, high] = [Infinity, -Infinity];
  for (let i = 0; i < v.length; i += 3) {
    const height = v[i] * n[0] + v[i + 1] * n[1] + v[i + 2] * n[2] - level;
    [low, high] = [Math.min(low, height), Math.max(high, height)];
  }
  if (low > -1e-4) return null;
  if (high < 1e-4) return whole;
  if (shape.faceted) return ofMesh(cutMesh(shape.faceted.mesh, { o: plane.o, n: scale(n, -1) }));
  return ofFaces(cut(shape, [halfSpace({ ...plane, n }, shape)]), facets);
}
