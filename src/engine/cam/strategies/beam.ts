// Flat parts out of sheet with a laser, a waterjet or a plasma torch. The scrap lies to the right of every loop.
import { polyLength } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { add, crs, dist, mid, mul, perp, sub, unit } from '../../../base/vec2';
import { triNormal } from '../../meshops/mesh';
import { faceLoops } from '../context';
import { heights, Path3, positive } from '../path';
import { pickedFaces } from '../picked';
import { shadowOf } from '../geometry/outlines';
import { closed, loopArea, offsetRegion, pointInLoop, regionArea, unite } from '../geometry/regions';
import { BEAM_TOOLS } from '../tools';
import type { CamBody, CamFace, Loop, MachiningContext, Region } from '../types';
import { addStrategies, type Strategy } from './table';
import { sizeOf } from '../usual';

const TRAVEL = 10000;

/** How far a ray gets before it meets a loop. */
function freeWay(region: Region, from: Vec2, way: Vec2): number {
  let least = Infinity;
  for (const loop of region)
    loop.forEach((b, i) => {
      const a = loop.at(i - 1)!;
      const [side, to] = [sub(b, a), sub(a, from)];
      const [far, along] = [crs(to, side) / crs(way, side), crs(to, way) / crs(way, side)];
      if (far > 1e-6 && along >= -1e-9 && along <= 1 + 1e-9) least = Math.min(least, far);
    });
  return least;
}

/** Once round, from the middle of the longest side. */
function walkOf(loop: Loop): Vec2[] {
  const sides = loop.map((point, i) => dist(point, loop[(i + 1) % loop.length]));
  const longest = sides.reduce((best, side, i) => (side > sides[best] + 1e-9 ? i : best), 0);
  const rest = [...loop.slice(longest + 1), ...loop.slice(0, longest + 1)];
  return closed([mid(loop[longest], rest[0]), ...rest]);
}

/** What lies inside a loop is cut before it: it would drop out with it. */
function cuttingOrder(region: Region): Loop[] {
  const ranked = region.map(loop => ({
    loop,
    depth: region.filter(other => other !== loop && pointInLoop(loop[0], other)).length,
    size: Math.abs(loopArea(loop)),
  }));
  return ranked.sort((a, b) => b.depth - a.depth || a.size - b.size).map(({ loop }) => loop);
}

/** The point so far along a polyline. */
function pointAlong(line: Vec2[], way: number): Vec2 {
  let left = way;
  for (let i = 1; i < line.length; i++) {
    const length = dist(line[i - 1], line[i]);
    if (left <= length) return add(line[i - 1], mul(sub(line[i], line[i - 1]), left / (length || 1)));
    left -= length;
  }
  return line.at(-1)!;
}

/** Where the beam goes off and on round a place, so that both ends lie so far apart: round a corner that takes more. */
function gapRound(walk: Vec2[], at: number, width: number): [off: number, on: number] {
  const apart = (half: number) => dist(pointAlong(walk, at - half), pointAlong(walk, at + half));
  let half = width / 2;
  while (apart(half) < width - 1e-6 && half < width) half += width / 200;
  return [at - half, at + half];
}

/** Answers the length that was cut along the loop itself, and whether it got the tabs that were asked for. */
function cutLoopBeam(path: Path3, loop: Loop, region: Region, z: number, seconds: number) {
  const { op, tool } = path;
  const area = loopArea(loop);
  const walk = walkOf(loop);
  const [start, ahead] = [walk[0], unit(sub(walk[1], walk[0]))];
  const aside = mul(perp(ahead), -1);
  const pierce = () => path.moves.push({ ...path.at!, k: 'p', pierce: seconds });

  const leadIn = Math.min(
    Math.max(0, Number(op.leadIn ?? 3)),
    area < 0 ? 0.8 * Math.sqrt(-area / Math.PI) : Infinity,
    freeWay(region, start, aside) / 2,
  );
  path.add('r', ...add(start, mul(aside, leadIn)), z);
  pierce();
  path.cut(...start, z);

  const lap = polyLength(walk);
  // At either end the beam burns half its width off the tab.
  const gap = Math.max(0.2, sizeOf(op, tool, 'tabWidth')) + tool.dia;
  const wanted = area > 0 ? Math.max(0, Math.round(op.tabs || 0)) : 0;
  const tabs = lap > 3 * wanted * gap ? wanted : 0;
  // The beam goes off at the even marks along the loop, and on at the odd ones.
  const marks = Array.from({ length: tabs }, (_, m) => gapRound(walk, ((m + 0.5) * lap) / tabs, gap)).flat();
  let [gone, mark] = [0, 0];
  for (let i = 1; i < walk.length; i++) {
    const [from, length] = [walk[i - 1], dist(walk[i - 1], walk[i])];
    for (; mark < marks.length && marks[mark] < gone + length; mark++) {
      path.add(mark % 2 ? 'r' : 'c', ...add(from, mul(sub(walk[i], from), (marks[mark] - gone) / length)), z);
      if (mark % 2) pierce();
    }
    path.add(mark % 2 ? 'r' : 'c', ...walk[i], z);
    gone += length;
  }

  const away = unit(add(aside, ahead));
  const leadOut = Math.min(op.leadOut ?? 1, leadIn || Infinity) * Math.SQRT2;
  if (leadOut > 0)
    path.cut(...add(start, mul(away, Math.min(leadOut, 0.8 * freeWay(region, start, away)))), z);
  const uncut = marks.reduce((sum, at, m) => sum + (m % 2 ? at : -at), 0);
  return { length: lap - uncut, hasTabs: tabs === wanted };
}

/** A sheet that stands on its edge is level there alone. A block may be taller than it is wide. */
function liesFlat({ mesh: { pos, idx }, faces }: CamBody): boolean {
  let [level, steep] = [0, 0];
  for (const { normal, triangles } of faces) {
    if (!normal) continue;
    const area = triangles.reduce((sum, t) => sum + triNormal(pos, idx, t)[3], 0);
    if (Math.abs(normal[2]) > 1 - 1e-6) level = Math.max(level, area);
    else steep = Math.max(steep, area);
  }
  return level > steep / 2;
}

/** The beam is upright, and so is every edge that it cuts. */
function leanWarning({ bodies }: MachiningContext): string | undefined {
  if (!bodies.every(liesFlat))
    return 'A part does not lie flat, and is cut as it looks from above. Turn it in Design first';
  const leans = ({ surface, axis }: CamFace) => {
    const slope = surface === 'cylinder' ? Math.hypot(axis!.d[0], axis!.d[1]) : 0;
    return slope > 0.01 && slope < 0.99;
  };
  return bodies.some(({ faces }) => faces.some(leans))
    ? 'A round wall leans, and is cut as it looks from above: a hole comes out narrower, or not at all'
    : undefined;
}

const opProfile2d: Strategy = (op, tool, ctx) => {
  if (!BEAM_TOOLS.includes(tool.type))
    throw new Error('2D Profile is for a laser, waterjet or plasma cutter. Pick one from the Tool Library.');
  const picked = pickedFaces(op);
  const bent = !picked && ctx.bodies.find(body => body.bent)?.bent;
  if (bent)
    throw new Error(
      `${bent} is bent, and what is cut is its blank: press Create Flat Pattern, and generate again while it is shown`,
    );
  const { max } = ctx.modelBox;
  // A countersink is wider than its hole, and a recess is none.
  const outlines = picked?.map(faceLoops) ?? ctx.bodies.map(({ mesh }) => shadowOf(mesh)(-Infinity));
  const part = unite(...outlines);
  if (!part.length) throw new Error('Nothing to cut: no face of the part looks up');
  const covered = picked ? 0 : regionArea(outlines.flat()) - regionArea(part);
  const kerf = positive(tool.dia, 0);
  const shift = op.compensation === 'none' ? 0 : kerf / 2 + positive(op.stockToLeave, 0);
  const region = shift > 0 ? offsetRegion(part, shift) : part;
  if (!region.length) throw new Error('The kerf is too wide for this part');

  const path = new Path3(op, tool, heights(op, ctx));
  const [z, seconds] = [max[2] + (op.standoff ?? 1), Math.max(0, op.pierce ?? tool.pierce ?? 0.3)];
  const cuts = cuttingOrder(region).map(loop => cutLoopBeam(path, loop, region, z, seconds));
  const cutLength = cuts.reduce((sum, { length }) => sum + length, 0);
  const { moves, rapidLength } = path;
  const pierces = moves.filter(({ k }) => k === 'p').length;
  const holes = region.filter(loop => loopArea(loop) < 0).length;
  const warnings = [
    !picked && leanWarning(ctx),
    covered > 1 &&
      'Parts lie over each other, as a screw over its hole, and are cut as one. Under Model in the setup, pick only what is to be cut',
    region.length < part.length && 'Holes and gaps narrower than the kerf are left uncut',
    cuts.some(({ hasTabs }) => !hasTabs) &&
      'An outline is too short for its tabs, and is cut without: it may drop or tip up',
  ];
  return {
    moves,
    length: path.cutLength + rapidLength,
    time: path.cutLength / (op.feed || tool.feed || 1000) + rapidLength / TRAVEL + (pierces * seconds) / 60,
    beam: tool.type,
    pierces,
    cutLength,
    kerf,
    holes,
    outlines: region.length - holes,
    warning: warnings.filter(Boolean).join('. ') || undefined,
  };
};

addStrategies({ profile2d: opProfile2d });
