// Ribs, pins and walls that one printed line is too wide for: the nozzle leaves them out.
import { roundTo } from '../../base/numbers';
import { polyLength } from '../../base/polygon';
import type { Vec2 } from '../../base/vec';
import { boxOf } from '../../base/box2';
import { crs, dot, sub } from '../../base/vec2';
import { counted } from '../../base/words';
import {
  closed,
  loopArea,
  offsetRegion,
  piecesOf,
  regionArea,
  regionCommon,
  regionMinus,
  regionSpan,
  widthOf,
} from '../cam/geometry/regions';
import type { Loop, Region } from '../cam/types';

export interface Place {
  at: Vec2;
  span: number;
}
export interface ThinPart extends Place {
  /** Seen from above. */
  shape: Region;
}

/** Corners lose less than this, as a part of the line's width. */
const CORNER = 3;
const ROUNDING = 0.02;
/** In mm²: less than a pin of half a line's width, and about what simplified outlines are off for each millimetre. */
const NOTHING = 0.03;
const OFF = 5e-5;

/** What a disc of that radius leaves in the corners of a loop. */
function cornersOf(loop: Loop, radius: number): number {
  let sum = 0;
  loop.forEach((b, i) => {
    const [before, after] = [sub(b, loop.at(i - 1)!), sub(loop[(i + 1) % loop.length], b)];
    const turn = Math.atan2(crs(before, after), dot(before, after));
    if (turn > 0) sum += Math.tan(turn / 2) - turn / 2;
  });
  return sum * radius * radius;
}

/** The area that a disc covers which is led round the walls and all over what they enclose (Steiner's formula). */
const coveredBy = (walls: Region, radius: number): number =>
  walls.reduce(
    (sum, wall) =>
      sum + radius * polyLength(closed(wall)) + Math.sign(loopArea(wall)) * Math.PI * radius * radius,
    regionArea(walls),
  );

/** The parts of a section that its outermost walls do not cover. */
export function thinParts(section: Region, walls: Region, lineWidth: number): ThinPart[] {
  const half = lineWidth / 2;
  // Most sections have none, which their areas tell a hundred times as fast as subtracting them.
  const [corners, around] = section.reduce(
    ([area, length], loop) => [area + cornersOf(loop, half), length + polyLength(loop)],
    [0, 0],
  );
  if (regionArea(section) - coveredBy(walls, half) - corners < NOTHING + OFF * around) return [];

  const printed = walls.length ? offsetRegion(walls, half + ROUNDING) : [];
  return piecesOf(regionMinus(section, printed)).flatMap(piece => {
    const span = regionSpan(piece);
    const isPinOrWall = () => !regionCommon(offsetRegion(piece, 2 * ROUNDING), printed).length;
    if (span < CORNER * lineWidth && !isPinOrWall()) return [];
    const [x0, y0, x1, y1] = boxOf(piece[0]);
    return [{ at: [(x0 + x1) / 2, (y0 + y1) / 2], span, shape: piece }];
  });
}

const MOST_TOLD = 3;

/** What goes on through several layers, with the height at which it begins. */
export function eachOnce<T extends Place>(layers: { z: number; parts: T[] }[], lineWidth: number) {
  const known: (T & { z: number })[] = [];
  for (const { z, parts } of layers)
    for (const part of parts) {
      const isKnown = known.some(
        ({ at, span }) =>
          Math.hypot(at[0] - part.at[0], at[1] - part.at[1]) < Math.max(span, part.span) / 2 + lineWidth,
      );
      if (!isKnown) known.push({ ...part, z });
    }
  return known;
}

/** A sentence for those of all layers. */
export function tooThin(layers: { z: number; thin: ThinPart[] }[], lineWidth: number): string | undefined {
  const known = eachOnce(
    layers.map(({ z, thin }) => ({ z, parts: thin })),
    lineWidth,
  );
  if (!known.length) return undefined;
  const told = known
    .slice(0, MOST_TOLD)
    .map(
      ({ at, z, shape }) =>
        `${roundTo(widthOf(shape, 1.1 * lineWidth), 2)} mm at X ${roundTo(at[0], 1)}, Y ${roundTo(at[1], 1)}, Z ${roundTo(z, 1)}`,
    );
  const more = known.length > MOST_TOLD ? `, and ${known.length - MOST_TOLD} more` : '';
  return `${counted(known.length, 'place')} no thicker than one line of ${lineWidth} mm ${known.length > 1 ? 'are' : 'is'} not printed: ${told.join('; ')}${more}. Make them thicker, or print a narrower line`;
}
