// Ladder and text sheets as SVG text, the same for screen and print.
import type { LadderAnalysis } from '../analysis';
import { wiringOf } from '../ladder/wiring';
import type { PlcSimSession } from '../session';
import type { ControlProject, LadderSheet } from '../types';
import { ladderHeight, rowHeight } from './grid';
import { plcSVG } from './plc-sheet';
import { schematicSVG } from './schematic-sheet';
import { simView } from './sim-view';

export * from './grid';
export { rungNumbers } from './plc-sheet';
export { schematicColours } from './schematic-sheet';
export { LIGHTS, type SymbolStyle, symbol } from './schematic-symbols';
export * from './shapes';
export { detailText, type SimView, simView } from './sim-view';
export * from './text-sheet';

/** In pieces, one for each line, so that the screen need replace only those that changed. */
export function ladderSVG(
  project: ControlProject,
  sheet: LadderSheet,
  analysis: LadderAnalysis,
  { sim = null, print = false }: { sim?: PlcSimSession | null; print?: boolean } = {},
): string[] {
  const RH = rowHeight(project);
  const view = simView(sheet, print ? null : sim);
  const page = {
    project,
    sheet,
    spans: wiringOf(sheet).spans,
    RH,
    height: ladderHeight(sheet, RH),
    view,
    print,
  };
  return project.style === 'nema' ? schematicSVG(page, analysis) : plcSVG(page);
}
