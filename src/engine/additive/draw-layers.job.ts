// Some neighbouring layers of a print, so that several workers can share it out.
import { job } from '../../base/job';
import type { TriMesh } from '../meshops/mesh';
import type { PrintSettings } from '../cam/types';
import { type DrawnLayer, drawLayers, reachOf } from './layers';
import { type Level, slicesAt } from './sections';

export interface PrintWork {
  meshes: TriMesh[];
  /** From the bed up. */
  levels: Level[];
  settings: PrintSettings;
  /** The layers `from` up to, but without, `to`; all of them when left out. */
  from?: number;
  to?: number;
}

export const drawSome = job('draw-layers', (work: PrintWork): DrawnLayer[] => {
  const { meshes, levels, settings, from = 0, to = levels.length } = work;
  const reach = reachOf(settings);
  const first = Math.max(0, from - reach);
  const slices = slicesAt(levels.slice(first, to + reach), meshes, settings);
  return drawLayers(slices, settings, { first, from: from - first, to: to - first });
});
