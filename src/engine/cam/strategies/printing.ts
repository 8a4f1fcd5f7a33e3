// A filament print of the bodies as they stand: the settings are made sound, and the layers cut.
import { roundTo } from '../../../base/numbers';
import { mid } from '../../../base/vec';
import { buildPrint, type SliceLayer } from '../../additive';
import { cornersOf, type TriMesh } from '../../meshops/mesh';
import { PRINT_DEFAULTS } from '../kinds';
import { firstFrom, sectionsOf, triangleNormal } from '../geometry/outlines';
import { positive } from '../path';
import { simplifyLoop } from '../geometry/regions';
import type { CamOperation, MachiningContext, PrintSettings, Region } from '../types';
import { addStrategies, type Strategy } from './table';

const MOST_LAYERS = 4000;
/** Finer than a printer lays its lines. */
const RESOLUTION = 0.01;

function settingsOf(op: CamOperation, nozzle: number): PrintSettings {
  const thickest = 0.8 * nozzle;
  const layerHeight = Math.max(0.04, op.layerHeight || 0.2);
  if (layerHeight > thickest + 1e-9)
    throw new Error(
      `A ${nozzle} mm nozzle cannot lay a ${layerHeight} mm layer. Keep the layer height under ${roundTo(thickest, 2)} mm.`,
    );
  const settings = {
    ...PRINT_DEFAULTS,
    support: op.support ?? 'none',
    layerHeight,
    firstLayer: Math.max(layerHeight, Math.min(thickest, op.firstLayer || layerHeight)),
    lineWidth: Math.max(0.05, op.lineWidth || roundTo(1.125 * nozzle, 3)),
  };
  for (const key of ['filament', 'speed', 'firstSpeed', 'travel', 'supportSpacing'] as const)
    settings[key] = positive(op[key], settings[key]);
  for (const key of ['infill', 'supportAngle', 'supportGap', 'nozzleTemp', 'bedTemp', 'retract'] as const)
    settings[key] = Math.max(0, op[key] ?? settings[key]);
  for (const key of ['perimeters', 'solidLayers', 'brim'] as const)
    settings[key] = Math.max(0, Math.round(op[key] ?? settings[key]));
  return settings;
}

const sameRegion = (a: Region, b: Region) =>
  a.length === b.length &&
  a.every(
    (loop, i) =>
      loop.length === b[i].length && loop.every(([x, y], k) => x === b[i][k][0] && y === b[i][k][1]),
  );

/** For each height, whether a triangle with more run than `run` for a rise of 1 lies between it and the next. */
function ledgesOf(meshes: TriMesh[], heights: number[], run: number): boolean[] {
  const ledges = heights.map(() => false);
  const flattest = Math.sin(Math.atan(run));
  for (const mesh of meshes)
    for (let t = 0; t < mesh.idx.length / 3; t++) {
      if (Math.abs(triangleNormal(mesh, t)[2]) < flattest) continue;
      const zs = cornersOf(mesh, t).map(([, , z]) => z);
      const [low, high] = [Math.min(...zs), Math.max(...zs)];
      for (let k = Math.max(0, firstFrom(heights, low) - 1); heights[k] <= high; k++) ledges[k] = true;
    }
  return ledges;
}

function layersOf({ bodies, modelBox }: MachiningContext, settings: PrintSettings): SliceLayer[] {
  const { layerHeight, firstLayer, perimeters, lineWidth } = settings;
  const [bed, top] = [modelBox.min[2], modelBox.max[2]];
  const length = 1 + Math.max(0, Math.ceil((top - bed - firstLayer) / layerHeight - 1e-6));
  if (length > MOST_LAYERS) throw new Error(`That is ${length} layers. Use a thicker layer.`);
  const layers = Array.from({ length }, (_, k) => {
    const below = bed + firstLayer + (k - 1) * layerHeight;
    const h = k ? Math.min(layerHeight, top - below) : firstLayer;
    return { z: (k ? below : bed) + h, h };
  });
  const [meshes, middles] = [bodies.map(({ mesh }) => mesh), layers.map(({ z, h }) => z - h / 2)];
  const ledges = ledgesOf(meshes, middles, (Math.max(1, perimeters) * lineWidth) / layerHeight);
  let last: Region = [];
  return sectionsOf(meshes, middles).map((section, k) => {
    const loops = section.map(loop => simplifyLoop(loop, RESOLUTION));
    return { ...layers[k], ledge: ledges[k], loops: sameRegion(loops, last) ? last : (last = loops) };
  });
}

const opAdditive: Strategy = (op, tool, ctx) => {
  if (tool.type !== 'extruder')
    throw new Error('Printing needs a 3D printer nozzle. Pick one from the Tool Library.');
  const settings = settingsOf(op, tool.dia);
  const { moves, ...print } = buildPrint(layersOf(ctx, settings), settings);
  if (!print.cut) throw new Error('Nothing to print: the part is thinner than one wall');
  const { min, max } = ctx.modelBox;
  const [cx, cy] = mid(min, max);
  // The tip of a point may go missing, but not what has more standing on it.
  const printed = print.layers.map(({ from, to }) => to > from);
  const gap = printed.slice(0, printed.lastIndexOf(true)).indexOf(false);
  return {
    moves,
    length: print.cut + print.travel,
    time: print.time,
    print: { ...print, nozzle: tool.dia, zBed: min[2], cx, cy },
    warning:
      gap < 0 ? undefined : `Nothing is printed in layer ${gap + 1}, so what lies above it hangs in the air`,
  };
};

addStrategies({ additive: opAdditive });
