// For tests: trays, boxes, channels and skew plates at random, with flanges at several angles, hems and holes.
import { dice } from '../../../base/dice.test-kit';
import type { Vec2, Vec3 } from '../../../base/vec';
import { regenerate } from '../../kernel/regenerate';
import type { FeatureRecord } from '../../kernel/types';
import { frameAt, inFrame } from '../fold-maps';
import { flange, hole, lines, sketch } from '../sheets.test-kit';
import type { BendRecord } from '../types';

/**
 * Each call builds the whole list anew, since a further flange needs the bends of what stands
 * already.
 */
const bendsOf = (records: object[]) => regenerate(records as FeatureRecord[]).bends;

/** On the free edge at the end of a wall, or halfway up one beside it. */
function onWall(bend: BendRecord, edge: WallOn[0]): Vec3 {
  // Along the flat, a bend begins at xc and takes BA, and its straight leg follows, so this sum is
  // the free end.
  const end = bend.xc + bend.BA + bend.leg;
  const [x, s] = edge === 'end' ? [end, (bend.a + bend.b) / 2] : [end - bend.leg / 2, bend[edge]];
  return inFrame(frameAt(bend, bend.theta), [x, 0, s]);
}

/** Where a flange stands on the wall before it, and its fields. */
export type WallOn = [edge: 'end' | 'a' | 'b', fields: object];

/**
 * Each wall stands on the bend that was made last, so the records are built again before each one
 * is added. The first flange has to yield a bend, or there is nothing for the next to stand on.
 */
export function onEachOther(sheet: object[], first: object, ...walls: WallOn[]): object[] {
  const records = [...sheet, first];
  for (const [i, [edge, fields]] of walls.entries())
    records.push(flange(`w${i}`, [onWall(bendsOf(records).at(-1)!, edge)], fields));
  return records;
}

/**
 * Each choice is drawn from the seed in the order in which the code runs, so a draw that is added,
 * dropped or moved changes the sheets that the seeds stand for.
 */
export function randomSheet(seed: number): object[] {
  const { next, between, pick, below } = dice(seed);
  const num = (low: number, high: number) => between(low, high, 0.1);
  const [t, radius, w, d] = [
    pick([0.8, 1, 1.5, 2, 2.5, 3]),
    pick([0.5, 1, 2, 3]),
    num(50, 160),
    num(50, 120),
  ];
  const sized = { radius, ruleOverride: { reliefWidth: pick([t, 1.5, 3]) } };
  // The bend takes (radius + t) * tan(angle / 2) off an outer height, at 120° about 1.73 * (radius
  // + t). Adding three times that sum leaves a straight leg at the sharpest angle too.
  const wall = (angle = pick([90, 90, 90, 60, 45, 30, 105, 120])) => ({
    ...sized,
    angle,
    height: num(12, 25) + 3 * (radius + t),
    position: pick(['inside', 'inside', 'outside', 'adjacent', 'tangent']),
    flip: next() < 0.1,
    datum: pick(['outer', 'inner']),
    k: pick([0.33, 0.44, 0.5]),
    reliefDepth: pick([0.5, t, 4]),
  });
  const narrow = () =>
    pick([
      {},
      {},
      {},
      { width: 'offset', w1: num(0, 12), w2: num(0, 8) },
      { width: 'width', w1: num(15, 40) },
    ]);
  const hem = () => ({ type: 'hem', htype: pick(['open', 'closed']), gap: 1, length: num(3, 10) });

  function channel(): object[] {
    const up = num(20, 40);
    // The second profile has a last leg that leans out at 45°, and the third has lips of 12 mm
    // turned inwards.
    const profile = pick<Vec2[]>([
      [[0, up], [0, 0], [w, 0], [w, up]],
      [[0, up], [0, 0], [w, 0], [w + up, up]],
      [[12, up], [0, up], [0, 0], [w, 0], [w, up], [w - 12, up]],
    ]); // biome-ignore format: side views
    const fields = { sketch: 's', distance: d, thickness: t, radius, flip: next() < 0.5 };
    const made = [sketch('s', 'XZ', ...lines(...profile)), { id: 'c', type: 'contourflange', ...fields }];
    // The last bend gets no wall here: it is the one whose leg ends in a free edge, where a lip
    // may come later.
    const ends = bendsOf(made).slice(0, -1);
    const edges = ends.filter(() => next() < 0.5).map(bend => onWall(bend, pick(['a', 'b'])));
    return [...made, ...edges.map((mid, i) => flange(`e${i}`, [mid], wall()))];
  }

  function plateWithWalls(corners: Vec2[]): object[] {
    const base = { id: 'base', type: 'flange', sketch: 's', thickness: t };
    const edges = corners
      .map(([x, y], i): Vec3 => {
        // The remainder joins the last corner to the first, so the closing edge gets its middle
        // too.
        const [x1, y1] = corners[(i + 1) % corners.length];
        return [(x + x1) / 2, (y + y1) / 2, t];
      })
      .filter(() => next() < 0.8);
    // Walls made by one record share a single draw of angle, height and position; otherwise each
    // edge draws its own.
    const walls =
      next() < 0.3
        ? [flange('all', edges, wall(pick([90, 90, 60])))]
        : edges.map((mid, i) => flange(`f${i}`, [mid], next() < 0.15 ? hem() : { ...wall(), ...narrow() }));
    return [sketch('s', 'XY', ...lines(...corners, corners[0])), base, ...walls];
  }

  const rectangle: Vec2[] = [[0, 0], [w, 0], [w, d], [0, d]]; // biome-ignore format: outline
  const [x, y] = [num(0.3, 0.6) * w, num(0.3, 0.6) * d];
  // An L with an inner corner at (x, y), a trapezium, and a hexagon whose points stand out 20 mm
  // at half its depth.
  const skew = pick<Vec2[]>([
    [[0, 0], [w, 0], [w, y], [x, y], [x, d], [0, d]],
    [[0, 0], [w, 0], [w - x / 2, d], [x / 2, d]],
    [[0, 0], [w, 0], [w + 20, d / 2], [w, d], [0, d], [-20, d / 2]],
  ]); // biome-ignore format: outlines
  const records = pick([channel, () => plateWithWalls(rectangle), () => plateWithWalls(rectangle), () => plateWithWalls(skew)])(); // biome-ignore format: one choice

  // On the walls: a hem or another flange, and holes. Of a contour only the last leg ends in a free edge.
  const bends = bendsOf(records);
  const isInner = (bend: BendRecord, i: number) => bend.id === 'c' && bends[i + 1]?.id === 'c';
  // Theta is in radians: 3 is about 172°, so what is folded right back is left out, as are legs
  // too short for a hole or lip.
  const walls = bends.filter((bend, i) => bend.theta < 3 && bend.leg > 6 && !isInner(bend, i));
  // The draws may have kept no edge at all, and pick needs something to choose from.
  if (!walls.length) return records;
  let carrier: BendRecord | undefined;
  if (next() < 0.6) {
    const lip = { ...sized, height: 8 + 3 * (radius + t), position: pick(['inside', 'outside', 'adjacent']) };
    carrier = pick(walls);
    const mid = onWall(carrier, pick(['end', 'end', 'a', 'b']));
    records.push(flange('more', [mid], next() < 0.5 ? hem() : { ...lip, ...narrow() }));
  }
  for (let i = below(3); i > 0; i--) {
    const bend = pick(walls);
    const { xc, BA, leg, a, b } = bend;
    const frame = frameAt(bend, bend.theta);
    // Counted from behind the bend, at 0.6 of the leg, so the centre lies on the straight part.
    const p = inFrame(frame, [xc + BA + leg * 0.6, 0, a + (b - a) * num(0.3, 0.7)]);
    // It goes 0.5 mm deeper than the sheet is thick, which pierces this wall but does not run on
    // through the walls opposite.
    const made = { ...hole(`h${i}`, p, num(1, 4)), n: frame.n, through: false, depth: t + 0.5 };
    // Drilled straight into a bend it is not quite the hole that the blank has.
    if (bend !== carrier || leg > 20) records.push(made);
  }
  return records;
}
