// The slicer for filament printers: sections in, the nozzle's moves out. Lengths are millimetres, speeds mm/s.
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
import type { PrintLayer, PrintPart, PrintResult, PrintSettings, Region, ToolpathMove } from '../cam/types';
import { fillLines } from './scan';
import { supportLines } from './supports';

/** Layers with the same section may share its `loops`, which saves working it out again. */
export interface SliceLayer {
  /** Its top, and its thickness. */
  z: number;
  h: number;
  loops: Region;
  /** Between this section and the next lies a surface so flat that the walls do not cover it. */
  ledge: boolean;
}

/** Of PLA, in g/mm³. */
const DENSITY = 1.24e-3;
const MOST_MOVES = 5e6;

class Nozzle {
  readonly moves: ToolpathMove[] = [];
  filament = 0;
  cut = 0;
  travel = 0;
  supportLen = 0;
  z = 0;
  /** Filament for each millimetre of line. */
  flow = 0;

  lay(lines: Vec2[][], part: PrintPart): void {
    const { moves, z } = this;
    for (const line of lines)
      line.forEach(([x, y], i) => {
        const from = moves[moves.length - 1];
        const length = from ? Math.sqrt((x - from.x) ** 2 + (y - from.y) ** 2) : 0;
        if (!i) {
          this.travel += length;
          moves.push({ k: 'r', x, y, z });
        } else if (length >= 1e-6) {
          this.cut += length;
          if (part === 'support') this.supportLen += length;
          moves.push({ k: 'c', x, y, z, e: (this.filament += length * this.flow), part });
        }
      });
    if (moves.length > MOST_MOVES)
      throw new Error('That print has too many lines. Use a thicker layer or less infill.');
  }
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

/** For each layer, the fill that lies bare because the next layer up, or down, does not cover it. */
function bareFills(slices: SliceLayer[], fills: Region[], way: 1 | -1): (k: number) => Region {
  const known: Region[] = [];
  return k => {
    const next = slices[k + way];
    const bare = next && slices[k] && slices[Math.min(k, k + way)].ledge;
    return (known[k] ??= bare ? regionMinus(fills[k], next.loops) : []);
  };
}

export function buildPrint(
  slices: SliceLayer[],
  settings: PrintSettings,
): PrintResult & { moves: ToolpathMove[] } {
  const { lineWidth: w, solidLayers } = settings;
  const sections = slices.map(({ loops }) => loops);
  const shellFor = new Map([...new Set(sections)].map(loops => [loops, shellOf(loops, settings)]));
  const fills = sections.map(loops => shellFor.get(loops)!.fill);
  const areas = sections.map(regionArea);
  const supports = supportLines(sections, settings);
  const [roofs, floors] = [bareFills(slices, fills, 1), bareFills(slices, fills, -1)];
  const within = Array.from({ length: Math.min(solidLayers, slices.length) }, (_, j) => j);
  const strand = Math.PI * (settings.filament / 2) ** 2;
  const nozzle = new Nozzle();

  function fillLayer(k: number, solid: boolean): void {
    const angle = k % 2 ? 135 : 45;
    // A floor too small to make the whole layer solid still needs its skin, anchored in the infill round it.
    const bare = solid ? [] : within.flatMap(j => [...roofs(k + j), ...floors(k - j)]);
    const skin = solid
      ? fills[k]
      : bare.length
        ? regionCommon(offsetRegion(unite(bare), 2 * w), fills[k])
        : [];
    nozzle.lay(fillLines(skin, w, angle), 'skin');
    const density = solid ? 0 : clamp(settings.infill / 100, 0, 1);
    if (density)
      nozzle.lay(
        fillLines(skin.length ? regionMinus(fills[k], skin) : fills[k], w / density, angle, w / 2),
        'infill',
      );
  }

  const layers = slices.map(({ z, h, loops }, k): PrintLayer => {
    const from = nozzle.moves.length;
    if (!loops.length && !supports[k].length) return { z, from, to: from, empty: true };
    [nozzle.z, nozzle.flow] = [z, (w * h) / strand];
    for (let ring = k ? 0 : settings.brim; ring > 0; ring--)
      nozzle.lay(
        offsetRegion(loops, (ring - 0.5) * w)
          .filter(loop => loopArea(loop) > 0)
          .map(closed),
        'brim',
      );
    const { walls } = shellFor.get(loops)!;
    for (let i = walls.length - 1; i >= 0; i--) nozzle.lay(walls[i].map(closed), i ? 'inner' : 'outer');
    const solid = within.some(j => Math.min(areas[k - j - 1] ?? 0, areas[k + j + 1] ?? 0) < 0.97 * areas[k]);
    fillLayer(k, solid);
    nozzle.lay(supports[k], 'support');
    return { z, h, from, to: nozzle.moves.length, solid, walls: walls.length, area: areas[k] };
  });

  const { moves, filament, cut, travel, supportLen } = nozzle;
  const volume = filament * strand;
  const time = (cut / settings.speed + travel / settings.travel) / 60;
  return {
    moves,
    layers,
    filament,
    volume,
    grams: volume * DENSITY,
    cut,
    travel,
    supportLen,
    time,
    settings,
  };
}
