// The rows that a ladder sheet has in the drawing properties.
import { ascending } from '../../../engine/controls/lists/tag-list';
import { devicesOn, type LadderSheet, lineNo } from '../../../engine/controls';
import { choice, field } from '../../../ui/form';
import { numberField, numberIn } from '../../../ui/number-field';
import type { SheetSettings } from '../core';

export function lineSettings(sheet: LadderSheet): SheetSettings {
  // An imported sheet may have any number of lines, and keeps it.
  const counts = ascending([10, 15, 20, 25, 30, 40, sheet.rows]).map(String);
  const chosen = () => numberIn('ct-rows');
  return {
    rows: [
      field('First line no.', numberField('ct-start', sheet.start, { whole: true, least: 1 })),
      field(
        'Lines',
        choice(
          'ct-rows',
          counts.map(n => [n, n]),
          String(sheet.rows),
        ),
      ),
    ],
    refuse: () =>
      devicesOn(sheet).some(({ r }) => r >= chosen())
        ? `Some devices sit below line ${lineNo(sheet, chosen() - 1)} — move them first`
        : undefined,
    apply() {
      sheet.start = numberIn('ct-start');
      sheet.rows = chosen();
      sheet.links = sheet.links.filter(({ r }) => r < sheet.rows - 1);
    },
  };
}
