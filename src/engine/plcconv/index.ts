// Control programs in other forms: Structured Text, L5X files, the tag CSV, the project file, and the
// program sheet of an easyE4. Whatever cannot be carried over is named, never dropped in silence.
import type { ControlProject, FbdSheet, LadderSheet, SfcSheet } from '../controls';
import { fbdToST, sfcToST } from './diagram-to-st';
import { type ConversionResult, ladderToST } from './ladder-to-st';
import { inTextForm, renamings } from './text-names';

export { rungGraph } from './conditions';
export * from './easy';
export * from './easy-sheet';
export * from './files';
export { exportL5X, writeL5X } from './l5x-export';
export * from './l5x-import';
export { layoutRung, treePaths } from './layout';
export { cellOf, parseRung } from './parse-rung';
export { rungText } from './rung-text';
export { type ConversionResult, fbdToST, ladderToST, sfcToST };

type Convertible = LadderSheet | FbdSheet | SfcSheet;

function converted(project: ControlProject, sheet: Convertible): ConversionResult {
  if (sheet.kind === 'fbd') return fbdToST(project, sheet);
  return sheet.kind === 'sfc' ? sfcToST(project, sheet) : ladderToST(project, sheet);
}

export function toST(project: ControlProject, sheet: Convertible): ConversionResult {
  const named = inTextForm(project);
  const { text, missed } = converted(
    named.project,
    (named.project.sheets[project.sheets.indexOf(sheet)] as Convertible | undefined) ?? sheet,
  );
  const [first, ...lines] = text.split('\n');
  const notes = renamings(named, text).map(note => `// ${note}`);
  return { text: [first, ...notes, ...lines].join('\n'), missed };
}
