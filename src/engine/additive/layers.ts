// What the nozzle draws in each layer, but for supports. A layer asks only for its neighbours, so that
// ranges of layers can be worked out beside one another.
import { clamp } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import {
  closed,
  loopArea,
  offsetRegion,
  regionArea,
  regionCommon,
  regionMinus,
  unite,
} from '../cam/geometry/regions';
import type { PrintPart, PrintSettings, Region } from '../cam/types';
import { type Lines, packed } from './lines';
import { fillLines } from './scan';
import type { Level, SliceLayer } from './sections';
import { unheldParts } from './in-the-air';
import { overhang, overhangReach } from './supports';
import { type Place, type ThinPart, thinParts } from './thin-parts';

export interface DrawnLayer extends Level {
  /** In the order in which they are printed. */
  strokes: { part: PrintPart; lines: Lines }[];
  solid: boolean;
  walls: number;
  area: number;
  /** What is too thin to be printed. */
  thin: ThinPart[];
  /** What would need supports, where there are none. */
  unheld: Place[];
  /** Where there are to be supports: the section, and what of the next one hangs over it. */
  below?: { section: Lines; hangs: Lines };
}

/** The walls of a section from the outside in, and what is left for the fill. */
function shellOf(loops: Region, { perimeters, lineWidth: w }: PrintSettings) {
  const walls: Region[] = [];
  while (walls.length < perimeters) {
    const wall = offsetRegion(loops, -(walls.length + 0.5) * w);
    if (!wall.length) break;
    walls.push(wall);
  }
  // A section too thin for one wall is not filled either.
  const fill = walls.length ? offsetRegion(loops, -walls.length * w) : perimeters ? [] : loops;
  return { walls, fill };
}

const MOST_MOVES = 5e6;
export function checkMoves(count: number): void {
  if (count > MOST_MOVES)
    throw new Error('That print has too many lines. Use a thicker layer or less infill.');
}

/** A function that works each answer out once. */
function once<In, Out>(work: (of: In) => Out): (of: In) => Out {
  const known = new Map<In, Out>();
  return of => {
    if (!known.has(of)) known.set(of, work(of));
    return known.get(of)!;
  };
}

/** How many layers above and below a layer have a say in it. */
export const reachOf = ({ solidLayers }: PrintSettings): number => Math.max(1, solidLayers);

/**
 * The layers `from` up to, but without, `to`. The slices may be a part of the print, with as many more on
 * either side as `reachOf` says; `first` is the number of the lowest.
 */
export function drawLayers(
  slices: SliceLayer[],
  settings: PrintSettings,
  { first = 0, from = 0, to = slices.length } = {},
): DrawnLayer[] {
  const { lineWidth: w, solidLayers } = settings;
  const shell = once((loops: Region) => shellOf(loops, settings));
  const thin = once((loops: Region) => thinParts(loops, shell(loops).walls[0] ?? [], w));
  const fillOf = (k: number) => shell(slices[k].loops).fill;
  const area = once((k: number) => (slices[k] ? regionArea(slices[k].loops) : 0));
  const within = Array.from({ length: Math.min(solidLayers, slices.length) }, (_, j) => j);

  /** The fill that lies bare because the next layer up, or down, does not cover it. */
  const bare = (way: 1 | -1) =>
    once((k: number): Region => {
      const next = slices[k + way];
      return next && slices[k] && slices[Math.min(k, k + way)].ledge
        ? regionMinus(fillOf(k), next.loops)
        : [];
    });
  const [roof, floor] = [bare(1), bare(-1)];

  /** A floor too small to make the whole layer solid still needs its skin, anchored in the infill round it. */
  function skinOf(k: number): Region {
    const open = within.flatMap(j => [...roof(k + j), ...floor(k - j)]);
    return open.length ? regionCommon(offsetRegion(unite(open), 2 * w), fillOf(k)) : [];
  }

  let points = 0;
  function draw(k: number): DrawnLayer {
    const { z, h, loops } = slices[k];
    const layer: DrawnLayer = {
      z,
      h,
      strokes: [],
      solid: false,
      walls: 0,
      area: area(k),
      thin: settings.perimeters ? thin(loops) : [],
      unheld:
        settings.support === 'none' && slices[k - 1]?.ledge ? unheldParts(loops, slices[k - 1].loops) : [],
    };
    if (settings.support !== 'none') layer.below = belowNext(slices, k, settings);
    if (!loops.length) return layer;
    const lay = (part: PrintPart, polylines: Vec2[][]) => {
      const lines = packed(polylines);
      checkMoves((points += lines.at.length / 2));
      layer.strokes.push({ part, lines });
    };
    for (let ring = first + k ? 0 : settings.brim; ring > 0; ring--)
      lay(
        'brim',
        offsetRegion(loops, (ring - 0.5) * w)
          .filter(loop => loopArea(loop) > 0)
          .map(closed),
      );
    const { walls, fill } = shell(loops);
    for (let i = walls.length - 1; i >= 0; i--) lay(i ? 'inner' : 'outer', walls[i].map(closed));

    const solid = within.some(j => Math.min(area(k - j - 1), area(k + j + 1)) < 0.97 * area(k));
    const skin = solid ? fill : skinOf(k);
    const angle = (first + k) % 2 ? 135 : 45;
    lay('skin', fillLines(skin, w, angle));
    const density = solid ? 0 : clamp(settings.infill / 100, 0, 1);
    if (density)
      lay('infill', fillLines(skin.length ? regionMinus(fill, skin) : fill, w / density, angle, w / 2));
    return { ...layer, solid, walls: walls.length };
  }
  return Array.from({ length: to - from }, (_, i) => draw(from + i));
}

function belowNext(slices: SliceLayer[], k: number, settings: PrintSettings): DrawnLayer['below'] {
  const [{ loops }, next] = [slices[k], slices[k + 1]];
  const hangs = next && next.loops !== loops ? overhang(next.loops, loops, overhangReach(settings)) : [];
  return { section: packed(loops), hangs: packed(hangs) };
}
