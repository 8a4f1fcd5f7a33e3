// Ladder and text sheets as SVG text, the same for screen and print.
import type { LadderAnalysis } from '../analysis';
import { wiringOf } from '../ladder/wiring';
import type { PlcSimSession } from '../session';
import type { ControlProject, LadderSheet } from '../types';
import type { PrintedPage } from './columns';
import { ladderHeight, rowHeight, SHEET_W } from './grid';
import type { LadderPage } from './ladder-lines';
import { plcPrinted, plcSVG } from './plc-sheet';
import { schematicSVG } from './schematic-sheet';
import { type SimView, STOPPED, simView } from './sim-view';

export type { PrintedPage } from './columns';
export * from './grid';
export { scanText } from './ladder-lines';
export { schematicColours, titleLine } from './schematic-sheet';
export { LIGHTS, symbol } from './schematic-symbols';
export * from './lettering';
export * from './text-sheet';

/**
 * Gathers what both looks draw from, so that spans, row height and sheet height agree throughout
 * one drawing.
 */
function pageOf(
  project: ControlProject,
  sheet: LadderSheet,
  { addresses }: LadderAnalysis,
  view: SimView,
  print: boolean,
): LadderPage {
  // The look decides the height: 20 rows come to 70 + 20 × 44 + 120 = 1070 units in the schematic,
  // and to 1790 with the 80-unit rows of the PLC look.
  const RH = rowHeight(project);
  return {
    project,
    sheet,
    spans: wiringOf(sheet).spans,
    RH,
    height: ladderHeight(sheet, RH),
    view,
    print,
    addresses,
  };
}

/** In pieces, one for each line, so that the screen need replace only those that changed. */
export function ladderSVG(
  project: ControlProject,
  sheet: LadderSheet,
  analysis: LadderAnalysis,
  sim: PlcSimSession | null = null,
): string[] {
  const page = pageOf(project, sheet, analysis, simView(sheet, sim), false);
  // The schematic also reads the analysis itself; the PLC look needs only the addresses already in
  // the page.
  return project.style === 'nema' ? schematicSVG(page, analysis) : plcSVG(page);
}

/**
 * Takes no session, since paper is drawn with the stopped view.
 */
export function printedLadder(
  project: ControlProject,
  sheet: LadderSheet,
  analysis: LadderAnalysis,
): PrintedPage {
  const page = pageOf(project, sheet, analysis, STOPPED, true);
  // The PLC look may split into columns and so works out its own page size; the schematic keeps
  // the size of the sheet, empty lines included.
  if (project.style !== 'nema') return plcPrinted(page);
  return { size: [SHEET_W, page.height], svg: schematicSVG(page, analysis).join('') };
}
