// A filament print of the bodies as they stand: the settings are made sound, and the layers drawn.
import { type Progress, type Spread, shared } from '../../../base/job';
import { roundTo } from '../../../base/numbers';
import { mid } from '../../../base/vec';
import { printOf } from '../../additive';
import { drawSome, type PrintWork } from '../../additive/draw-layers.job';
import type { DrawnLayer } from '../../additive/layers';
import { inTheAir } from '../../additive/in-the-air';
import { tooThin } from '../../additive/thin-parts';
import { PRINT_DEFAULTS } from '../kinds';
import { positive, THINNEST } from '../path';
import { toolOf } from '../tools';
import type { CamOperation, CamTool, MachiningContext, PrintSettings, Toolpath } from '../types';
import { addStrategies, type Strategy } from './table';

const MOST_LAYERS = 4000;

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

/** What the layers are drawn from. */
function workOf(op: CamOperation, tool: CamTool, { bodies, modelBox }: MachiningContext): PrintWork {
  if (tool.type !== 'extruder')
    throw new Error('Printing needs a 3D printer nozzle. Pick one from the Tool Library.');
  const settings = settingsOf(op, tool.dia);
  const { layerHeight, firstLayer } = settings;
  const [bed, top] = [modelBox.min[2], modelBox.max[2]];
  const length = 1 + Math.max(0, Math.ceil((top - bed - firstLayer - THINNEST) / layerHeight));
  if (length > MOST_LAYERS) throw new Error(`That is ${length} layers. Use a thicker layer.`);
  const levels = Array.from({ length }, (_, k) => {
    const below = bed + firstLayer + (k - 1) * layerHeight;
    const h = k ? Math.min(layerHeight, top - below) : firstLayer;
    return { z: (k ? below : bed) + h, h };
  });
  return { meshes: bodies.map(({ mesh }) => mesh), levels, settings };
}

function printed(
  { settings }: PrintWork,
  drawn: DrawnLayer[],
  nozzle: number,
  { modelBox }: MachiningContext,
): Toolpath {
  const { moves, ...print } = printOf(drawn, settings);
  if (!print.cut) throw new Error('Nothing to print: the part is thinner than one wall');
  const { min, max } = modelBox;
  const [cx, cy] = mid(min, max);
  // The tip of a point may go missing, but not what has more standing on it.
  const printed = print.layers.map(({ from, to }) => to > from);
  const gap = printed.slice(0, printed.lastIndexOf(true)).indexOf(false);
  const warnings = [
    gap >= 0 && `Nothing is printed in layer ${gap + 1}, so what lies above it hangs in the air`,
    tooThin(drawn, settings.lineWidth),
    inTheAir(drawn, settings.lineWidth),
  ];
  return {
    moves,
    length: print.cut + print.travel,
    time: print.time,
    print: { ...print, nozzle, zBed: min[2], cx, cy },
    warning: warnings.filter(Boolean).join('. ') || undefined,
  };
}

const opAdditive: Strategy = (op, tool, ctx) => {
  const work = workOf(op, tool, ctx);
  return printed(work, drawSome(work), tool.dia, ctx);
};

addStrategies({ additive: opAdditive });

/** Shares out more than the workers, since some layers take longer than others. */
const SHARES = 24;
const FEWEST_LAYERS = 12;

/** The strategy of one print whose layers were drawn beside one another. What went wrong is heard when it is run. */
export const printedBeside = (
  op: CamOperation,
  ctx: MachiningContext,
  spread: Spread,
  progress: Progress,
): Promise<Strategy> =>
  drawBeside(op, ctx, spread, progress).then(
    path => () => path,
    (error: Error) => () => {
      throw error;
    },
  );

async function drawBeside(op: CamOperation, ctx: MachiningContext, spread: Spread, progress: Progress) {
  const begun = performance.now();
  const tool = toolOf(op, ctx.tools)!;
  const work = workOf(op, tool, ctx);
  const { length } = work.levels;
  const meshes = work.meshes.map(({ pos, idx }) => ({ pos: shared(pos), idx: shared(idx) }));
  const each = Math.max(FEWEST_LAYERS, Math.ceil(length / SHARES));
  const shares = Array.from({ length: Math.ceil(length / each) }, (_, i) => ({
    ...work,
    meshes,
    from: i * each,
    to: Math.min(length, (i + 1) * each),
  }));
  const drawn = await spread(drawSome, shares, progress);
  return { ...printed(work, drawn.flat(), tool.dia, ctx), ms: Math.round(performance.now() - begun) };
}
