// Floors, or parts of them, in which the tool has no room to go round: a slot that is just as wide as the tool takes
// one pass down its middle, and what is narrower is told with its width.
import { clamp, roundTo } from '../../../base/numbers';
import { hullOf, polyLength } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { add, dist, mul, sub, unit } from '../../../base/vec2';
import { listInWords } from '../../../base/words';
import { middleLines } from '../geometry/middle-lines';
import {
  closed,
  loopArea,
  offsetRegion,
  piecesOf,
  regionArea,
  regionCommon,
  regionMinus,
  sweptBy,
  unite,
} from '../geometry/regions';
import { Zone } from '../geometry/zone';
import type { Loop, Region } from '../types';

/** So far may a wall stand in the way of a tool of radius `r`: the chords of two round walls are off by about as much. */
export const slackOf = (r: number): number => clamp(r / 120, 0.006, 0.025);
/** Corners that a round tool leaves are narrower and shorter than this, as a part of its radius. */
const CORNER = { width: 0.6, length: 1.7 };
/** Half the width of the scraps that the chords of walls leave, as a part of the slack. */
const SCRAP = 0.25;
/** A round outline has at least this part of the square round it, also as twelve chords. */
const ROUND = 0.745;
/** Smaller than this is no place to cut, as a part of the square of the tool's radius. */
const NOTHING = 1e-3;

/** A line that ends short of what is free goes on to there, or to `most`. */
function extended(line: Vec2[], free: Zone, most: number, slack: number): Vec2[] {
  const [before, last] = line.slice(-2);
  const ahead = unit(sub(last, before));
  let [clear, blocked] = [0, most + slack];
  while (blocked - clear > 0.002) {
    const tried = (clear + blocked) / 2;
    if (free.holds(last, add(last, mul(ahead, tried)))) clear = tried;
    else blocked = tried;
  }
  return [...line.slice(0, -1), add(last, mul(ahead, Math.max(0, clear - slack)))];
}

const isRing = (line: Vec2[]) =>
  line.length > 2 && line[0][0] === line.at(-1)![0] && line[0][1] === line.at(-1)![1];

/** As a loop: out and back, or once round a ring. */
export function roundOf(line: Vec2[]): Loop {
  if (line.length < 2) return [line[0], add(line[0], [1e-3, 0])];
  return isRing(line) ? line.slice(0, -1) : [...line, ...line.slice(1, -1).reverse()];
}

export interface Floor {
  /** What lies open from above. */
  ground: Region;
  walls: Region;
  /** Where the centre of the tool may go; with the walls standing back by `slackOf(r)`. */
  free: Region;
  slack: Region;
  r: number;
  /** Between the tool and a wall. */
  leave: number;
}

/** The two points that lie furthest apart. */
function endsOf([outline]: Region): [Vec2, Vec2] {
  const hull = hullOf(outline);
  let ends: [Vec2, Vec2] = [hull[0], hull[0]];
  for (const a of hull) for (const b of hull) if (dist(a, b) > dist(...ends)) ends = [a, b];
  return ends;
}

const lengthOf = (region: Region) => dist(...endsOf(region));

/** The diameter of the largest disc that gets between the walls to a part of the ground, up to `most`. */
function widthAt(part: Region, walls: Region, most: number): number {
  const around = regionMinus(offsetRegion(part, most), walls);
  const enough = 0.3 * regionArea(part);
  let [fits, tooWide] = [0, most];
  while (tooWide - fits > 0.002) {
    const tried = (fits + tooWide) / 2;
    const covered = offsetRegion(offsetRegion(around, -tried / 2), tried / 2);
    if (regionArea(regionCommon(covered, part)) > enough) fits = tried;
    else tooWide = tried;
  }
  return fits;
}

const meanWidth = (piece: Region) =>
  (2 * regionArea(piece)) / piece.reduce((sum, loop) => sum + polyLength(closed(loop)), 0);

/** Lines down the middle of what lets the tool through only where the walls give way a little. */
function middlesOf(thin: Region, { slack, r }: Floor): Vec2[][] {
  const [give, open] = [slackOf(r), new Zone(slack)];
  return piecesOf(thin)
    .filter(piece => meanWidth(piece) > 0.66 * give)
    .flatMap(piece => {
      const length = lengthOf(piece);
      if (length < 8 * give) return [length < 4 * give ? [piece[0][0]] : endsOf(piece)];
      const lines = middleLines(piece, [0.5 * give, 6 * give], Math.min(0.5, r / 6));
      return lines.filter(line => line.length > 1);
    })
    .map(line => {
      if (line.length < 2 || isRing(line)) return line;
      const on = (way: Vec2[]) => extended(way, open, 1.5 * r, give).reverse();
      return on(on(line));
    });
}

/**
 * What is left of `free`, the passes of slots, and the widths of what stays uncut. Slots are also those that are up to
 * `wider` wider than the tool: by how the part lies, rounding opens or shuts what is just as wide.
 */
export function narrowParts(floor: Floor, wider = 2 * SCRAP * slackOf(floor.r)) {
  const { ground, walls, free: given, slack, r, leave } = floor;
  const give = slackOf(r);
  const least = NOTHING * r ** 2;
  const isNarrowPart = (piece: Region) =>
    offsetRegion(piece, (-CORNER.width / 2) * r).length > 0 || lengthOf(piece) > CORNER.length * r;
  const uncut = (reached: Region) =>
    piecesOf(regionMinus(ground, offsetRegion(reached, 2 * give))).filter(isNarrowPart);
  const roomy = offsetRegion(offsetRegion(given, -wider / 2), wider / 2);
  const narrow = uncut(offsetRegion(roomy, r + leave));
  if (!narrow.length) return { free: given, slots: [], widths: [] };

  const thin = regionMinus(slack, offsetRegion(roomy, 2 * give));
  const slots = middlesOf(thin, floor).filter(
    line => regionArea(regionCommon(sweptBy(roundOf(line), r + leave), narrow.flat())) > least,
  );
  const free = piecesOf(given).filter(piece => offsetRegion(piece, -SCRAP * give).length);
  const milled = slots.flatMap(line => sweptBy(roundOf(line), r + leave + give));
  const left = uncut(unite(offsetRegion(free.flat(), r + leave), milled));
  const leftZone = unite(...left);
  const useful = free.filter(piece => {
    const own = regionCommon(offsetRegion(piece, r + leave), ground);
    if (milled.length && regionArea(regionMinus(own, unite(milled))) < least) return false;
    // Only the mouth of a slot that is too narrow would be cut.
    const isBeside = lengthOf(piece) <= 2 * r && regionArea(regionCommon(piece, ground)) < least;
    return !isBeside || !regionCommon(offsetRegion(own, 3 * give), leftZone).length;
  });
  const widths = left.map(piece => widthAt(piece, walls, 2 * (r + leave)));
  return { free: useful.flat(), slots, widths };
}

/** Round holes narrower than that are for drills. */
export function isDrilled(outline: Loop, dia: number): boolean {
  const length = lengthOf([outline]);
  return length < dia && Math.abs(loopArea(outline)) > ROUND * length ** 2;
}

/** A sentence for the floors or openings that are narrower than the tool. */
export function tooNarrow(
  widths: number[],
  dia: number,
  leave: number,
  [one, several] = ['A floor', 'Floors'],
): string | undefined {
  const sizes = [...new Set(widths.map(width => roundTo(width, 2)))].sort((a, b) => a - b);
  if (!sizes.length) return undefined;
  const [floors, are] = widths.length > 1 ? [several, 'are'] : [one, 'is'];
  const stock = leave > 0 ? ` and ${roundTo(leave, 2)} mm of stock are to stay on each wall` : '';
  return `${floors} ${listInWords(sizes.map(String))} mm wide ${are} left uncut: the tool has Ø${roundTo(dia, 3)} mm${stock}. Use a narrower one there`;
}
