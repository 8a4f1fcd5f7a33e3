// Slanted flat walls, cut with the side of a tool that leans as they do.
import { clamp, roundTo } from '../../../base/numbers';
import { add, cross, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../base/vec';
import { type TriMesh, vertexAt } from '../../meshops/mesh';
import { ToolGuard } from '../geometry/guard';
import { rimOf } from '../geometry/outlines';
import { heights, Path3 } from '../path';
import { type MillShape, millShape } from '../tools';
import type { CamFace, ToolpathMove } from '../types';
import { addStrategies, type Strategy } from './table';

type Line = [Vec3, Vec3];

/** Between the places at which the tool is tried. */
const SPACING = 0.05;
const MOST_PLACES = 20_000;

/** How far the rim of a tool lies below its tip when its axis is so upright. */
const hangOf = ({ radius, corner }: MillShape, k3: number) =>
  (radius - corner) * Math.sqrt(1 - k3 * k3) + corner * (1 - k3);

function lean(moves: ToolpathMove[], [i, j, k3]: Vec3): void {
  for (const move of moves) Object.assign(move, { i, j, k3 });
}

/** The lowest edge, with those in line with it: a notch may part them. */
function bottomEdge(mesh: TriMesh, face: CamFace): Line {
  const edges = rimOf(mesh, face.triangles).map(ends => ends.map(v => vertexAt(mesh.pos, v)));
  const [a, b] = edges.reduce((low, edge) =>
    edge[0][2] + edge[1][2] < low[0][2] + low[1][2] - 1e-9 ? edge : low,
  );
  const way = norm(sub(b, a));
  const inLine = edges.flat().filter(point => len(cross(sub(point, a), way)) < 1e-4);
  inLine.sort((p, q) => dot(sub(p, q), way));
  return [inLine[0], inLine.at(-1)!];
}

function pointsOn([a, b]: Line, spacing: number): Vec3[] {
  const n = clamp(Math.ceil(dist(a, b) / spacing), 1, MOST_PLACES);
  return Array.from({ length: n + 1 }, (_, i) => add(a, scale(sub(b, a), i / n)));
}

/** The stretches of a line along which the tool stays out of the part. */
function clearStretches(line: Line, axis: Vec3, guard: ToolGuard): Line[] {
  const stretches: Vec3[][] = [[]];
  for (const tip of pointsOn(line, SPACING))
    if (!guard.fouls(tip, axis)) stretches.at(-1)!.push(tip);
    else if (stretches.at(-1)!.length) stretches.push([]);
  return stretches.filter(({ length }) => length > 1).map(tips => [tips[0], tips.at(-1)!]);
}

const lengthOf = (lines: Line[]) => lines.reduce((sum, line) => sum + dist(...line), 0);

/** Answers how much of the tool's length lies on the wall; nothing where it cannot get at it. */
function cutWall(path: Path3, mesh: TriMesh, face: CamFace, guard: ToolGuard): number | null {
  const shape = millShape(path.tool);
  const { radius } = shape;
  const n = face.normal!;
  const up = norm([-n[0] * n[2], -n[1] * n[2], 1 - n[2] ** 2]);
  const stock = path.op.stockToLeave || 0;
  const k = radius + stock;
  const raised = (tip: Vec3, by: number) => add(tip, scale(up, by / up[2]));
  const edge = bottomEdge(mesh, face).map(point => raised(add(point, scale(n, k)), -k * n[2]));

  // Leaning, the tool's rim hangs below its tip: over a floor it is drawn back along its axis.
  const hang = hangOf(shape, up[2]);
  const fall =
    Math.abs(edge[1][2] - edge[0][2]) / Math.hypot(edge[1][0] - edge[0][0], edge[1][1] - edge[0][1]);
  const stretches = [0, hang, ...(fall > 1e-3 && fall < 1 ? [hang + 2 * k * fall] : [])]
    .map(lift => clearStretches(edge.map(tip => raised(tip, lift)) as Line, up, guard))
    .reduce((best, lines) => (lengthOf(lines) > lengthOf(best) + SPACING ? lines : best));

  const { feed, retract } = path.heights;
  const drawnOut = (tip: Vec3) => raised(tip, Math.max(0, feed + hang - tip[2]));
  for (const [a, b] of stretches) {
    // Under an overhang the only way in is along the axis. Out, that way is always cut free already.
    const above: Vec3 = [a[0], a[1], drawnOut(a)[2]];
    const overhung = pointsOn([a, above], radius / 4).some(tip => guard.fouls(tip, up));
    const [first, entry, exit] = [path.moves.length, overhung ? drawnOut(a) : above, drawnOut(b)];
    // It takes its tilt on the way over, not while it goes down beside the wall.
    path.rapidTo(entry[0], entry[1]);
    path.add('r', ...entry);
    path.add('p', ...a);
    path.cut(...b);
    path.link(...exit);
    path.add('r', exit[0], exit[1], Math.max(exit[2], retract + hang));
    lean(path.moves.slice(first), up);
  }
  return stretches.length
    ? (face.box.max[2] - Math.min(...stretches.flat().map(tip => tip[2]))) / up[2]
    : null;
}

const opSwarf: Strategy = (op, tool, ctx) => {
  const path = new Path3(op, tool, heights(op, ctx));
  const { radius, corner } = millShape(tool);
  // Less than no stock is meant to cut into the wall.
  const thinner = Math.max(0.05, radius + Math.min(0, op.stockToLeave || 0));
  const guard = new ToolGuard(ctx.bodies, { radius: thinner, corner: Math.min(corner, thinner) });
  const walls = ctx.bodies.flatMap(({ mesh, faces }) =>
    faces
      .filter(({ normal }) => normal && Math.abs(normal[2]) <= 0.97 && Math.abs(normal[2]) >= 0.001)
      .map(face => cutWall(path, mesh, face, guard)),
  );
  // Upright again while the control still follows the tip.
  const { at } = path;
  if (at) path.add('r', at.x, at.y, Math.max(at.z + 1, path.heights.clearance));
  lean(path.moves.slice(-1), [0, 0, 1]);

  const left = walls.filter(height => height === null).length;
  const lowest = Math.min(...path.moves.map(({ z, k3 }) => z - hangOf({ radius, corner }, k3!)));
  const below = roundTo(ctx.stock.min[2] - lowest, 2);
  const warnings = [
    !walls.length && 'No slanted flat walls found — Swarf cuts drafted walls with the side of the tool',
    left &&
      `The leaning tool would run into the part at ${left} of ${walls.length} walls, which are left uncut`,
    walls.some(height => height && height > (tool.fluteLength || Infinity)) &&
      `A wall is taller than the tool's ${tool.fluteLength} mm flutes`,
    below > 0 &&
      `The tool's rim reaches ${below} mm below the stock. Give the stock a bottom offset, so that it clears the table`,
  ];
  return { ...path.finish(), multiAxis: true, warning: warnings.filter(Boolean).join('. ') || undefined };
};

addStrategies({ swarf: opSwarf });
